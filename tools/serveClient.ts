import { watch } from "node:fs";
import type { Server } from "node:http";
import type { PracticeFacts } from "../practice/network.ts";
import { isImmutable, type SiteFiles } from "./build/site.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { getFolder } from "./clients.ts";
import { serveSite } from "./serve.ts";

export interface ServedClient {
  server: Server;
  url: string;
  /** Builds the client for this network; until then its pages wait. */
  connect(practice: PracticeFacts): Promise<void>;
}

/** Changes there touch nothing that a browser gets. */
const NOT_SERVED = /^(dist|flows|node_modules)\b|\.test\.tsx?$/;

async function rebuild(build: () => Promise<SiteFiles>, current: Promise<SiteFiles>): Promise<SiteFiles> {
  const previous = await current;
  try {
    const files = await build();
    // A page that is just loading still asks for the modules it was built with.
    for (const [path, content] of previous)
      if (isImmutable(path) && !files.has(path)) files.set(path, content);
    return files;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    return previous;
  }
}

/** Builds again when a page is asked for after a change of the client's source. */
function keepBuilt(build: () => Promise<SiteFiles>, folder: string, server: Server) {
  let current = build();
  let isOutdated = false;
  const watcher = watch(folder, { recursive: true }, (_event, name) => {
    if (name && !NOT_SERVED.test(name)) isOutdated = true;
  });
  server.on("close", () => watcher.close());
  return () => {
    if (isOutdated) {
      isOutdated = false;
      current = rebuild(build, current);
    }
    return current;
  };
}

/** Takes the port at once, so that a taken one is known before anything slow begins. */
export async function serveClient(client: ClientDescription, port: number): Promise<ServedClient> {
  let start: (getFiles: () => Promise<SiteFiles>) => void = () => {};
  const started = new Promise<() => Promise<SiteFiles>>((resolveStarted) => {
    start = resolveStarted;
  });
  const server = await serveSite({
    port,
    getFiles: async () => (await started)(),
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
      const getFiles = keepBuilt(build, getFolder(client), server);
      await getFiles();
      start(getFiles);
    },
  };
}
