import type { Server } from "node:http";
import type { PracticeFacts } from "../practice/network.ts";
import { keepBuilt } from "./build/keepBuilt.ts";
import type { SiteFiles } from "./build/site.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { getFolder } from "./clients.ts";
import { serveSite } from "./serve.ts";

export interface ServedClient {
  server: Server;
  url: string;
  /** Builds the client for this network; until then its pages wait. */
  connect(practice: PracticeFacts): Promise<void>;
}

export interface ServeClientOptions {
  /** Builds the client again when its source has changed. Otherwise it stays as it was at the start. */
  followsChanges?: boolean;
}

type GetFiles = (address: string) => SiteFiles | Promise<SiteFiles>;

/** Takes the port at once, so that a taken one is known before anything slow begins. */
export async function serveClient(
  client: ClientDescription,
  port: number,
  { followsChanges = false }: ServeClientOptions = {},
): Promise<ServedClient> {
  let start: (getFiles: GetFiles) => void = () => {};
  const started = new Promise<GetFiles>((resolveStarted) => {
    start = resolveStarted;
  });
  const server = await serveSite({
    port,
    getFiles: async (address) => (await started)(address),
    ...(client.framedPages && { framedPages: client.framedPages }),
  });
  const address = server.address();
  const host = `localhost:${typeof address === "object" && address ? address.port : port}`;
  return {
    server,
    url: `http://${host}`,
    async connect({ settings }) {
      const build = async () => {
        const { files, problems } = await client.build({ settings, hostName: host });
        for (const problem of problems) console.error(problem);
        await client.addPracticeFiles?.(files);
        return files;
      };
      if (followsChanges) return start(await keepBuilt(build, getFolder(client)));
      const files = await build();
      start(() => files);
    },
  };
}
