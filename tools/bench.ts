import { chromium } from "playwright-core";
import type { Measure } from "./bench/bench.ts";
import { findChromium } from "./chromium.ts";
import type { ClientDescription } from "./clientDescription.ts";
import { hasPage, readChosenClients } from "./clients.ts";
import { startOwnClient } from "./ownClient.ts";
import { createSignedInState } from "./signIn.ts";

async function measure(client: ClientDescription): Promise<Measure[]> {
  const { running, stop } = await startOwnClient(client);
  const browser = await chromium.launch({ executablePath: await findChromium() });
  const [account] = running.accounts.map((each) => client.describeAccount(each).name);
  const openContext = async () => {
    const context = await browser.newContext({
      baseURL: running.clientUrl,
      viewport: { width: 1280, height: 900 },
      ...(account && { storageState: await createSignedInState(client, running, account) }),
    });
    // Functions go to the page as this process runs them, with calls that keep their names.
    await context.addInitScript("globalThis.__name = (target) => target");
    return context;
  };
  try {
    return (await client.measure?.({ running, browser, openContext })) ?? [];
  } finally {
    await browser.close();
    await stop();
  }
}

function print(title: string, measures: Measure[]): void {
  const cell = (value: number, unit: string) => `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`.padStart(12);
  console.log(
    `\n${title.padEnd(30)}${"client".padStart(12)}${"bare page".padStart(12)}${"ratio".padStart(8)}`,
  );
  for (const { name, client, bare, unit } of measures) {
    console.log(
      name.padEnd(30) + cell(client, unit) + cell(bare, unit) + (client / bare).toFixed(2).padStart(8),
    );
  }
}

// One after the other: they would slow each other down.
for (const client of readChosenClients()) {
  if (client.measure && hasPage(client)) print(client.title, await measure(client));
  else console.log(`\n${client.title} has nothing to measure yet.`);
}
