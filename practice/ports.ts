import { createServer, type Server } from "node:net";

/** Each network has so many ports from its base on. */
const PORTS_A_NETWORK = 20;
/** Below it lie the ports of the networks that `npm start` runs. */
const FIRST_FREE_BASE = 2680;

function take(port: number): Promise<Server | undefined> {
  return new Promise((answer) => {
    const server = createServer();
    server.once("error", () => answer(undefined));
    server.listen(port, () => answer(server));
  });
}

const letGo = (server: Server) => new Promise<void>((done) => server.close(() => done()));

/** Fails in words when one of a network's ports is taken. */
export async function requireFreePorts(ports: Readonly<Record<string, number>>): Promise<void> {
  for (const [name, port] of Object.entries(ports)) {
    const probe = await take(port);
    if (!probe) {
      throw new Error(
        `Port ${port} (${name} of the practice network) is taken. Set PRACTICE_PORT_BASE to another number: ` +
          "it and the ports after it are used.",
      );
    }
    await letGo(probe);
  }
}

export interface PortClaim {
  base: number;
  release(): Promise<void>;
}

/** Finds ports for one more network. Its last one stays taken, so that nobody else chooses the same. */
export async function claimPorts(): Promise<PortClaim> {
  for (let base = FIRST_FREE_BASE; base < 32_000; base += PORTS_A_NETWORK) {
    const claim = await take(base + PORTS_A_NETWORK - 1);
    if (!claim) continue;
    const first = await take(base);
    if (first) {
      await letGo(first);
      return { base, release: () => letGo(claim) };
    }
    await letGo(claim);
  }
  throw new Error("No free ports for a practice network");
}
