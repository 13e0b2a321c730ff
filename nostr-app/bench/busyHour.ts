/*
 * Measures what the client keeps in memory and in the document after thousands of notes have
 * streamed into an open feed. A first batch warms the page up, then its settled memory is read
 * before and after the main batch. The yardstick for memory is a page without the client that
 * holds the same notes as parsed JSON; for elements it is the client's own count before the main
 * batch.
 */
import type { Event } from "nostr-tools/core";
import type { Page } from "playwright-core";
import { RelayControl } from "../../practice/nostr/control.ts";
import type { NostrNetwork } from "../../practice/nostr/index.ts";
import { createKey, finalizeEvent } from "../../practice/nostr/signing.ts";
import type { Bench, Measure } from "../../tools/bench/bench.ts";

const NOTE_COUNT = 3600;
/** The browser compiles what runs often, which is no memory for notes: that is over by then. */
const WARM_UP_COUNT = 600;
const NOTES_AT_ONCE = 20;
/**
 * At most 20 notes go out per 50 ms, so the 3600 notes take 180 batches and at least 9 seconds.
 */
const PAUSE_MS = 50;
const SETTLING_MS = 4000;
const NOTE = ".note-list .list-entry";

/**
 * Writes the notes oldest first, a second apart. The batches follow each other without overlap:
 * 600 notes from 4200 seconds ago reach to 3601 seconds ago, and the 3600 after them go from 3600
 * seconds ago to the last second.
 */
function writeNotes(count: number, ageSeconds: number): Event[] {
  const keys = Array.from({ length: 50 }, (_, index) => createKey(`hour ${index}`));
  const start = Math.floor(Date.now() / 1000) - ageSeconds;
  return Array.from({ length: count }, (_, index) => {
    const content = `Note ${index}. ${"The wind turns, and so do we. ".repeat(index % 9)}`;
    const draft = { kind: 1, created_at: start + index, content, tags: [] };
    return finalizeEvent(draft, keys[index % keys.length] ?? createKey("hour"));
  });
}

interface Memory {
  megabytes: number;
  elementCount: number;
}

async function readMemory(page: Page): Promise<Memory> {
  const session = await page.context().newCDPSession(page);
  // Without a collection first, the heap would also count objects that nothing uses any more, and
  // two readings could not be compared.
  await session.send("HeapProfiler.collectGarbage");
  const { usedSize } = await session.send("Runtime.getHeapUsage");
  await session.detach();
  const elementCount = await page.evaluate(() => document.querySelectorAll("*").length);
  return { megabytes: usedSize / 1024 / 1024, elementCount };
}

/** What is left once the questions about the notes have been answered. */
async function readSettledMemory(page: Page): Promise<Memory> {
  // Ends after two readings in a row that are not at least 3% below the least so far. From 100 MB,
  // a reading of 98 counts as a rest, while 96 becomes the new least and starts the count again.
  // It takes at least 8 seconds.
  let least = await readMemory(page);
  for (let rests = 0; rests < 2; rests++) {
    await page.waitForTimeout(SETTLING_MS);
    const now = await readMemory(page);
    if (now.megabytes > least.megabytes * 0.97) continue;
    least = now;
    // The loop adds one before its next round, so the count goes on from 0.
    rests = -1;
  }
  return least;
}

/** An hour of a feed with a note each second, in fast motion: what the page draws, and what it keeps of it all. */
export async function measureBusyHour({ running, openContext }: Bench<NostrNetwork>): Promise<Measure[]> {
  const url = (running.urls.relays.ordinary ?? "").replace("//harbour.", "//busy-hour.");
  const relay = new RelayControl(url);
  // Notes of an earlier run have the same texts, and would fill the list or end the wait for the
  // last note too soon.
  await relay.forgetAll();
  await relay.publish(...writeNotes(100, NOTE_COUNT + WARM_UP_COUNT + 200));
  const context = await openContext();
  const page = await context.newPage();
  // A plain file of the same site: the choice of feed can be stored here before the client runs
  // for the first time.
  await page.goto("/version.json");
  const choices = JSON.stringify({ [running.accounts[0]?.pubkey ?? ""]: { feedType: "relay", id: url } });
  await page.evaluate((text) => localStorage.setItem("accountFeedInfoMap", text), choices);
  await page.goto("/");
  await page.waitForSelector(NOTE);
  async function send(notes: Event[]): Promise<void> {
    for (let start = 0; start < notes.length; start += NOTES_AT_ONCE) {
      await relay.publish(...notes.slice(start, start + NOTES_AT_ONCE));
      await page.waitForTimeout(PAUSE_MS);
    }
    // The last note has the latest time of its batch. Once it is on the screen, the batch has come
    // through.
    await page.getByText(`Note ${notes.length - 1}.`).waitFor();
  }
  await send(writeNotes(WARM_UP_COUNT, NOTE_COUNT + WARM_UP_COUNT));
  const before = await readSettledMemory(page);
  const notes = writeNotes(NOTE_COUNT, NOTE_COUNT);
  await send(notes);
  const after = await readSettledMemory(page);

  const bare = await context.newPage();
  await bare.goto("/version.json");
  const empty = await readMemory(bare);
  // Kept on `globalThis`, so that the collection in `readMemory` cannot clear the notes away
  // before they are counted.
  await bare.evaluate(
    (text) => Object.assign(globalThis, { notes: JSON.parse(text) }),
    JSON.stringify(notes),
  );
  const full = await readMemory(bare);
  await context.close();
  return [
    {
      name: "elements after a busy hour",
      client: after.elementCount,
      bare: before.elementCount,
      unit: "",
    },
    {
      name: `memory for ${NOTE_COUNT} notes`,
      client: after.megabytes - before.megabytes,
      bare: full.megabytes - empty.megabytes,
      unit: "MB",
    },
  ];
}
