import { rm } from "node:fs/promises";
import { createServer } from "node:net";
import { resolve } from "node:path";
import { startPractice } from "../practice/index.ts";
import { type RunningClient, serveClient } from "./client.ts";

const FIRST_PORT_BASE = 2680;
const PORTS_A_NETWORK = 20;

function isFree(port: number): Promise<boolean> {
  return new Promise((answer) => {
    const probe = createServer();
    probe.once("error", () => answer(false));
    probe.listen(port, () => probe.close(() => answer(true)));
  });
}

async function findPortBase(): Promise<number> {
  let base = FIRST_PORT_BASE;
  while (!(await isFree(base))) base += PORTS_A_NETWORK;
  return base;
}

export interface OwnClient {
  running: RunningClient;
  stop(): Promise<void>;
}

/** A client and a practice network beside those that `npm start` may run; a fresh one holds only the seed. */
export async function startOwnClient({ isFresh = false } = {}): Promise<OwnClient> {
  const base = await findPortBase();
  process.env.PRACTICE_PORT_BASE = String(base);
  const folder = resolve(import.meta.dirname, `../.practice/flow-${base}`);
  if (isFresh) await rm(folder, { recursive: true, force: true });
  const [client, practice] = await Promise.all([serveClient(0), startPractice({ folder })]);
  await client.connect(practice);
  const { accounts, dataServerUrl, appViewUrl } = practice;
  return {
    running: { clientUrl: client.url, dataServerUrl, appViewUrl, accounts },
    async stop() {
      client.server.close();
      client.server.closeAllConnections();
      await practice.stop();
    },
  };
}
