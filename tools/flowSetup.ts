import { chromium } from "playwright-core";
import type { TestProject } from "vitest/node";
import { findChromium } from "./chromium.ts";
import { findRunning, type RunningClient } from "./client.ts";
import { startOwnClient } from "./ownClient.ts";

declare module "vitest" {
  export interface ProvidedContext {
    client: RunningClient;
    browserUrl: string;
  }
}

/**
 * One client, one practice network and one browser for all flows of a run. While `npm start` runs, flows started
 * by hand use its client and network; `npm test` always starts a network with nothing in it but the seed.
 */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const isFresh = process.env.FLOW_FRESH === "1";
  const found = isFresh ? undefined : await findRunning();
  const own = found ? undefined : await startOwnClient({ isFresh });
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
