import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import type { PracticeFacts } from "../practice/network.ts";

/** A practice network and the address of the client that was built for it. */
export type RunningClient<Network extends PracticeFacts = PracticeFacts> = Omit<Network, "stop"> & {
  /** Empty for a client that has no page yet. */
  clientUrl: string;
};

const getPath = (name: string) => resolve(import.meta.dirname, `../.practice/running/${name}.json`);

/** Lets other tools of this folder find a client that `npm start` runs. */
export async function announceRunning(name: string, running: RunningClient): Promise<void> {
  await mkdir(dirname(getPath(name)), { recursive: true });
  await writeFile(getPath(name), JSON.stringify(running, null, 2));
}

async function readRunning(name: string): Promise<RunningClient | undefined> {
  try {
    return JSON.parse(await readFile(getPath(name), "utf8"));
  } catch {
    return undefined;
  }
}

/** Another start may have announced its own meanwhile; that one stays. */
export async function withdrawRunning(name: string, clientUrl: string): Promise<void> {
  if ((await readRunning(name))?.clientUrl === clientUrl) await rm(getPath(name), { force: true });
}

export async function findRunning(name: string): Promise<RunningClient | undefined> {
  const running = await readRunning(name);
  if (!running) return undefined;
  const response = await fetch(`${running.clientUrl}/version.json`, {
    signal: AbortSignal.timeout(5000),
  }).catch(() => undefined);
  return response?.ok ? running : undefined;
}
