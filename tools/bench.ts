import { type Browser, type BrowserContextOptions, chromium } from "playwright-core";
import { type Bench, type Measure, STEP_PATIENCE_MS } from "./bench/bench.ts";
import { findChromium } from "./chromium.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { hasPage, readChosenClients } from "./clients.ts";
import { moveMouseOn } from "./moveMouseOn.ts";
import { startOwnClient } from "./ownClient.ts";
import type { RunningClient } from "./runningClients.ts";
import { createSignedInState } from "./signIn.ts";

/** A measurement that takes longer than this hangs. */
const LIMIT_MS = 4 * STEP_PATIENCE_MS;

function createBench(client: ClientDescription, running: RunningClient, browser: Browser): Bench {
  const [account] = running.accounts.map((each) => client.describeAccount(each).name);
  return {
    running,
    browser,
    async openContext(options?: BrowserContextOptions) {
      const context = await browser.newContext({
        baseURL: running.clientUrl,
        viewport: { width: 1280, height: 900 },
        ...(account && { storageState: await createSignedInState(client, running, account) }),
        ...options,
      });
      context.setDefaultTimeout(STEP_PATIENCE_MS);
      // Functions go to the page as this process runs them, with calls that keep their names.
      await context.addInitScript("globalThis.__name = (target) => target");
      await context.addInitScript(moveMouseOn);
      return context;
    },
  };
}

async function withinLimit<T>(work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`no end after ${LIMIT_MS / 60_000} minutes`)), LIMIT_MS);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}

function print({ name, client, bare, unit }: Measure): void {
  const cell = (value: number) => `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`.padStart(12);
  console.log(name.padEnd(30) + cell(client) + cell(bare) + (client / bare).toFixed(2).padStart(8));
}

/** Prints each figure as soon as it is taken, and names those that could not be. */
async function measure(client: ClientDescription): Promise<void> {
  const measurements = (await client.loadMeasurements?.()) ?? [];
  const { running, stop } = await startOwnClient(client);
  const heads = ["client", "bare page"].map((head) => head.padStart(12)).join("");
  console.log(`\n${client.title.padEnd(30)}${heads}${"ratio".padStart(8)}`);
  try {
    // One after the other: they would slow each other down. Nothing of one that failed stays in the next one's browser.
    for (const { name, take } of measurements) {
      const browser = await chromium.launch({ executablePath: await findChromium() });
      try {
        for (const each of [await withinLimit(take(createBench(client, running, browser)))].flat())
          print(each);
      } catch (error) {
        const cause = error instanceof Error && error.cause ? `, ${error.cause}` : "";
        const [reason] = String(error).split("\n");
        console.log(`${name.padEnd(30)}could not be taken: ${reason}${cause}`);
        process.exitCode = 1;
      } finally {
        await browser.close();
      }
    }
  } finally {
    await stop();
  }
}

// Playwright only closes its browser then. The practice network ends once this process has.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => process.exit(130));

for (const client of readChosenClients()) {
  if (client.loadMeasurements && hasPage(client)) await measure(client);
  else console.log(`\n${client.title} has nothing to measure yet.`);
}
// What hangs must not keep the process.
process.exit();
