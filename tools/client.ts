import { watch } from "node:fs";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import type { Server } from "node:http";
import { dirname, resolve } from "node:path";
import type { PracticeAccount, PracticeNetwork } from "../practice/index.ts";
import { writeLocalPlugins } from "./build/localPlugins.ts";
import { isImmutable, type SiteFiles } from "./build/site.ts";
import { buildSite } from "./build.ts";
import { serveSite } from "./serve.ts";

const clientFolder = resolve(import.meta.dirname, "../bluesky-app");
const runningPath = resolve(import.meta.dirname, "../.practice/running.json");

/** Where the client and the practice network answer, and who can sign in. */
export interface RunningClient {
  clientUrl: string;
  dataServerUrl: string;
  appViewUrl: string;
  accounts: PracticeAccount[];
}

export interface ServedClient {
  server: Server;
  url: string;
  /** Builds the client for this network; until then its pages wait. */
  connect(practice: PracticeNetwork): Promise<void>;
}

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
function keepBuilt(build: () => Promise<SiteFiles>, server: Server): () => Promise<SiteFiles> {
  let current = build();
  let isOutdated = false;
  const watcher = watch(clientFolder, { recursive: true }, (_event, name) => {
    if (name && !/^(dist|flows)\b|\.test\.ts$/.test(name)) isOutdated = true;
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
export async function serveClient(port: number): Promise<ServedClient> {
  let start: (getFiles: () => Promise<SiteFiles>) => void = () => {};
  const started = new Promise<() => Promise<SiteFiles>>((resolveStarted) => {
    start = resolveStarted;
  });
  const server = await serveSite({ port, getFiles: async () => (await started)() });
  const address = server.address();
  const host = `localhost:${typeof address === "object" && address ? address.port : port}`;
  return {
    server,
    url: `http://${host}`,
    async connect({ settings }) {
      const getFiles = keepBuilt(async () => {
        const { files, problems } = await buildSite({ settings, hostName: host });
        for (const problem of problems) console.error(problem);
        await writeLocalPlugins(files);
        return files;
      }, server);
      await getFiles();
      start(getFiles);
    },
  };
}

/** Lets other tools of this folder find the client that `npm start` runs. */
export async function announceRunning(running: RunningClient): Promise<void> {
  await mkdir(dirname(runningPath), { recursive: true });
  await writeFile(runningPath, JSON.stringify(running, null, 2));
}

async function readRunning(): Promise<RunningClient | undefined> {
  try {
    return JSON.parse(await readFile(runningPath, "utf8"));
  } catch {
    return undefined;
  }
}

/** Another client may have been announced meanwhile; that one stays. */
export async function withdrawRunning(clientUrl: string): Promise<void> {
  if ((await readRunning())?.clientUrl === clientUrl) await rm(runningPath, { force: true });
}

export async function findRunning(): Promise<RunningClient | undefined> {
  const running = await readRunning();
  if (!running) return undefined;
  const response = await fetch(`${running.clientUrl}/version.json`, {
    signal: AbortSignal.timeout(5000),
  }).catch(() => undefined);
  return response?.ok ? running : undefined;
}
