import { createHash } from "node:crypto";
import type { BrowserContext, Page } from "playwright-core";
import type { NostrNetwork, PracticeAccount } from "../../practice/nostr/index.ts";
import { type Bench, type Measure, median, timeUntil } from "../../tools/bench/bench.ts";
import { createStoredEvent, type StoredEvent } from "../services/database/eventIndexes.ts";
import { StoreName } from "../services/database/stores.ts";
import { fillStore, withLongMemory } from "./longMemory.ts";

const EVENT_COUNT = 200_000;
const REPLY_COUNT = 50;
const ROUNDS = 5;
const NOTE = ".note-list .list-entry";
const SIGNATURE = "0".repeat(128);

const createId = (name: string): string => createHash("sha256").update(name).digest("hex");

/** `ageSeconds` counts from now. */
function createNote(pubkey: string, ageSeconds: number, content: string, tags: string[][] = []): StoredEvent {
  const created_at = Math.floor(Date.now() / 1000) - ageSeconds;
  const event = { id: createId(content), pubkey, kind: 1, created_at, content, tags, sig: SIGNATURE };
  return createStoredEvent({ event, relays: [] });
}

/** Notes and reactions of many people over four days. */
function writeEvents(authors: string[]): StoredEvent[] {
  return Array.from({ length: EVENT_COUNT }, (_, index) => {
    const pubkey = authors[index % authors.length] ?? createId(`author ${index % 1000}`);
    const tags =
      index % 2
        ? [
            ["e", createId(`Event ${index - 1}`)],
            ["p", createId(`author ${index}`)],
          ]
        : [];
    return createNote(pubkey, 3600 + Math.floor(index * 1.7), `Event ${index}`, tags);
  });
}

function writeThread({ pubkey }: PracticeAccount, authors: string[]): StoredEvent[] {
  const root = createNote(pubkey, 5, "Who has seen the ladder?");
  const replies = Array.from({ length: REPLY_COUNT }, (_, index) =>
    createNote(authors[index % authors.length] ?? pubkey, 4, `Not me, says number ${index}`, [
      ["e", root.event.id, "", "root", pubkey],
      ["p", pubkey],
    ]),
  );
  return [root, ...replies];
}

async function measureStarts(context: BrowserContext): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const page = await context.newPage();
    times.push(await timeUntil(page, "/", NOTE));
    await page.close();
  }
  return median(times);
}

/** Milliseconds from the press on the first note until the page shows an answer. */
async function openThread(page: Page): Promise<number> {
  await page.goto("/");
  const note = page.getByText("Who has seen the ladder?").first();
  await note.waitFor();
  await page.waitForTimeout(1500);
  return note.evaluate(async (element) => {
    const start = performance.now();
    if (element instanceof HTMLElement) element.click();
    while (!document.body.innerText.includes("Not me, says number")) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
}

/** A start, and a thread, from a database of several days of a busy account. */
export async function measureManyEvents(bench: Bench<NostrNetwork>): Promise<Measure[]> {
  const [own, ...others] = bench.running.accounts;
  if (!own) throw new Error("Nobody to read as");
  const authors = others.map(({ pubkey }) => pubkey);
  return withLongMemory(bench, {}, async (context) => {
    const few = await measureStarts(context);
    const page = await context.newPage();
    await fillStore(page, StoreName.EVENTS, writeEvents(authors));
    await fillStore(page, StoreName.EVENTS, writeThread(own, authors));
    const many = await measureStarts(context);
    const threads: number[] = [];
    for (let round = 0; round < ROUNDS; round++) threads.push(await openThread(page));
    return [
      { name: `start with ${EVENT_COUNT} events`, client: many, bare: few, unit: "ms" },
      { name: "thread out of them, goal 100 ms", client: median(threads), bare: 100, unit: "ms" },
    ];
  });
}
