import { rm } from "node:fs/promises";
import { resolve } from "node:path";
import { claimPorts } from "../practice/ports.ts";
import { runPractice } from "../practice/run.ts";
import type { ClientDescription } from "./clientDescription.ts";
import type { RunningClient } from "./runningClients.ts";
import { serveClient } from "./serveClient.ts";

export interface OwnClient {
  running: RunningClient;
  stop(): Promise<void>;
}

/** A client and a practice network beside those that `npm start` may run; a fresh one holds only the seed. */
export async function startOwnClient(
  client: ClientDescription,
  { isFresh = false } = {},
): Promise<OwnClient> {
  const ports = await claimPorts();
  const folder = resolve(import.meta.dirname, `../.practice/${client.name}-${ports.base}`);
  if (isFresh) await rm(folder, { recursive: true, force: true });
  const served = await serveClient(client, 0);
  const practice = runPractice(client.name, { folder, portBase: ports.base });
  const stop = async () => {
    served.server.close();
    served.server.closeAllConnections();
    await practice.stop();
    await ports.release();
  };
  try {
    const facts = await practice.ready;
    await served.connect(facts);
    return { running: { ...facts, clientUrl: served.url }, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
