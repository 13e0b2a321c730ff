import { createServer } from "node:net";

const DEFAULT_BASE = 2580;

/** Every port of the practice network, counted from one base. */
export interface Ports {
  dataServer: number;
  appView: number;
  directory: number;
  labeler: number;
  database: number;
  feedGenerator: number;
  services: number;
  appViewData: number;
  appViewSync: number;
}

export function choosePorts(): Ports {
  const base = Number(process.env.PRACTICE_PORT_BASE ?? DEFAULT_BASE);
  if (!Number.isInteger(base) || base < 1024 || base > 65_000) {
    throw new Error(`PRACTICE_PORT_BASE is no usable port number: ${process.env.PRACTICE_PORT_BASE}`);
  }
  return {
    dataServer: base,
    appView: base + 1,
    directory: base + 2,
    labeler: base + 3,
    database: base + 4,
    feedGenerator: base + 5,
    services: base + 6,
    appViewData: base + 7,
    appViewSync: base + 8,
  };
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = createServer();
    probe.once("error", () => resolve(false));
    probe.listen(port, () => probe.close(() => resolve(true)));
  });
}

export async function requireFreePorts(ports: Ports): Promise<void> {
  for (const [name, port] of Object.entries(ports)) {
    if (await isFree(port)) continue;
    throw new Error(
      `Port ${port} (${name} of the practice network) is taken. Set PRACTICE_PORT_BASE to another number: ` +
        `it and the ${Object.keys(ports).length - 1} ports after it are used.`,
    );
  }
}

/** The name of the services beside the reference servers, as the network's documents write it. */
export const getServicesDid = ({ services }: Ports) => `did:web:localhost%3A${services}`;
