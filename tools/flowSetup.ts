import { chromium } from "playwright-core";
import type { TestProject } from "vitest/node";
import { findChromium, LAUNCH_OPTIONS } from "./chromium.ts";
import { getClient, hasPage } from "./clients.ts";
import { startOwnClient } from "./ownClient.ts";
import { findRunning } from "./runningClients.ts";

declare module "vitest" {
  export interface ProvidedContext {
    /** The name of the client that the flows of a project go through. */
    clientName: string;
    /** The running client and its practice network, in JSON. */
    running: string;
    browserUrl: string;
  }
}

/** Names under it lead to this machine too, but the browser doesn't take them for safe. */
const PLAIN_DOMAIN = "home.arpa";

/**
 * One client, one practice network and one browser for all flows of a run. While `npm start` runs, flows started
 * by hand use its client and network; `npm test` always starts a network with nothing in it but the seed.
 */
export async function setup(project: TestProject): Promise<() => Promise<void>> {
  const client = getClient(project.getProvidedContext().clientName);
  if (!hasPage(client)) throw new Error(`${client.title} has no page yet that a flow could open.`);
  const isFresh = process.env.FLOW_FRESH === "1";
  const found = isFresh ? undefined : await findRunning(client.name);
  const own = found ? undefined : await startOwnClient(client, { isFresh });
  const browser = await chromium.launchServer({
    ...LAUNCH_OPTIONS,
    executablePath: await findChromium(),
    args: [...LAUNCH_OPTIONS.args, `--host-resolver-rules=MAP *.${PLAIN_DOMAIN} localhost`],
  });
  project.provide("running", JSON.stringify(found ?? own?.running));
  project.provide("browserUrl", browser.wsEndpoint());
  return async () => {
    await browser.close();
    await own?.stop();
  };
}
