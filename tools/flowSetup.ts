import { rm } from "node:fs/promises";
import { createServer } from "node:net";
import { resolve } from "node:path";
import { chromium } from "playwright-core";
import type { TestProject } from "vitest/node";
import { startPractice } from "../practice/index.ts";
import { findChromium } from "./chromium.ts";
import { findRunning, type RunningClient, serveClient } from "./client.ts";

declare module "vitest" {
  export interface ProvidedContext {
    client: RunningClient;
    browserUrl: string;
  }
}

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

/** A client and a network of the tests' own, beside those that `npm start` may run. */
async function startOwn(isFresh: boolean): Promise<{ running: RunningClient; stop: () => Promise<void> }> {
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

/**
 * One client, one practice network and one browser for all flows of a run. While `npm start` runs, flows started
 * by hand use its client and network; `npm test` always starts a network with nothing in it but the seed.
 */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const isFresh = process.env.FLOW_FRESH === "1";
  const found = isFresh ? undefined : await findRunning();
  const own = found ? undefined : await startOwn(isFresh);
  const running = found ?? own?.running;
  if (!running) throw new Error("No client to test");
  const browser = await chromium.launchServer({ executablePath: await findChromium() });
  project.provide("client", running);
  project.provide("browserUrl", browser.wsEndpoint());
  return async () => {
    await browser.close();
    await own?.stop();
  };
}
