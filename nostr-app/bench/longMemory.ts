import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserContext, Page } from "playwright-core";
import { type Bench, STEP_PATIENCE_MS } from "../../tools/bench/bench.ts";
import { findChromium } from "../../tools/chromium.ts";
import type { StoreName } from "../services/database/stores.ts";

/** Records that one transaction writes. */
const CHUNK_SIZE = 10_000;

/** A browser whose databases lie on the disk, as people's do; those of other contexts grow slow with many records. */
export async function withLongMemory<T>(
  { browser, openContext, running }: Bench,
  storage: Record<string, string>,
  work: (context: BrowserContext) => Promise<T>,
): Promise<T> {
  const signedIn = await openContext();
  const { origins } = await signedIn.storageState();
  await signedIn.close();
  const folder = await mkdtemp(join(tmpdir(), "bench-"));
  const context = await browser.browserType().launchPersistentContext(folder, {
    executablePath: await findChromium(),
    baseURL: running.clientUrl,
    viewport: { width: 1280, height: 900 },
  });
  context.setDefaultTimeout(STEP_PATIENCE_MS);
  try {
    await context.addInitScript("globalThis.__name = (target) => target");
    const page = await context.newPage();
    // Nothing of the client runs there yet.
    await page.goto("/version.json");
    const entries = origins.flatMap(({ localStorage }) =>
      localStorage.map(({ name, value }) => [name, value]),
    );
    await page.evaluate(
      (items) => {
        for (const [name = "", value = ""] of items) localStorage.setItem(name, value);
      },
      [...entries, ...Object.entries(storage)],
    );
    // The client makes its database, and stores what it wants to know of people.
    await page.goto("/");
    await page.waitForSelector(".note-list .list-entry");
    await page.waitForTimeout(1000);
    await page.close();
    return await work(context);
  } finally {
    await context.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** Writes records into the client's database. */
export async function fillStore(page: Page, storeName: StoreName, records: object[]): Promise<void> {
  await page.goto("/version.json");
  for (let start = 0; start < records.length; start += CHUNK_SIZE) {
    await page.evaluate(
      async ([name, text]) => {
        const opening = indexedDB.open("corvane");
        await new Promise((resolve) => {
          opening.onsuccess = resolve;
        });
        const transaction = opening.result.transaction(name, "readwrite", { durability: "relaxed" });
        const store = transaction.objectStore(name);
        for (const record of JSON.parse(text)) store.put(record);
        await new Promise((resolve, reject) => {
          transaction.oncomplete = resolve;
          transaction.onabort = reject;
        });
        opening.result.close();
      },
      // As one text it is there much sooner.
      [storeName, JSON.stringify(records.slice(start, start + CHUNK_SIZE))] as const,
    );
  }
}
