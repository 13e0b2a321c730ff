/*
 * Lists what the bench measures of the client, and holds one of these measurements itself: how
 * smoothly a long list of notes scrolls. For that it fills a relay, points the client's feed at
 * it, and times the same scrolling twice in one page, once with the list as it opens and once
 * after all notes have been loaded. The other measurements come from modules of their own.
 */
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import type { Page } from "playwright-core";
import { RelayControl } from "../practice/nostr/control.ts";
import type { NostrNetwork } from "../practice/nostr/index.ts";
import { type Bench, type Measure, type Measurement, scrollThrough } from "../tools/bench/bench.ts";
import { measureBusyHour } from "./bench/busyHour.ts";
import { measureBusyRelays } from "./bench/busyRelays.ts";
import { measureFirstNotes } from "./bench/firstNotes.ts";
import { measureLongConversation } from "./bench/longConversation.ts";
import { measureManyEvents } from "./bench/manyEvents.ts";
import { measureSlowestPress } from "./bench/slowestPress.ts";

const NOTE_COUNT = 1000;
const ENTRY = ".note-list .list-entry";
const RELAY_NAME = "long-feed";

/** A relay of its own with many notes of a few people. */
async function fillRelay(url: string): Promise<void> {
  const keys = Array.from({ length: 10 }, generateSecretKey);
  const now = Math.floor(Date.now() / 1000);
  // Note 0 is the newest, a minute old, and note 999 is 1000 minutes old, which is under 17 hours.
  // The text repeats its sentence 0 to 8 times, so entries differ in height: note 10 has it once,
  // note 17 eight times.
  const notes = Array.from({ length: NOTE_COUNT }, (_, index) => {
    const content = `Note ${index}. ${"The wind turns, and so do we. ".repeat(index % 9)}`;
    const draft = { kind: 1, created_at: now - 60 * (index + 1), content, tags: [] };
    return finalizeEvent(draft, keys[index % keys.length] ?? generateSecretKey());
  });
  await new RelayControl(url).publish(...notes);
}

/** Reads on until the list has all notes. */
function readToEnd(page: Page): Promise<void> {
  return page.evaluate(
    async ([selector, count]) => {
      // Ends only when the document holds all entries at once. The relay must therefore have at
      // least `NOTE_COUNT` notes, and the list must keep the entries it has scrolled past.
      while (document.querySelectorAll(selector).length < count) {
        window.scrollTo(0, document.body.scrollHeight);
        // Gives the page a frame to load and draw more before the next look; a loop without a
        // pause would block it.
        await new Promise(requestAnimationFrame);
      }
    },
    [ENTRY, NOTE_COUNT] as const,
  );
}

/** How smooth a long list is, beside the same list as one begins to read it. */
async function measureScrolling({ running, openContext }: Bench<NostrNetwork>): Promise<Measure> {
  // Changes only the start of the host name, so `//harbour.` becomes `//long-feed.` and the port
  // and path stay.
  const url = (running.urls.relays.ordinary ?? "").replace("//harbour.", `//${RELAY_NAME}.`);
  await fillRelay(url);
  const context = await openContext();
  const page = await context.newPage();
  await page.goto("/");
  const choices = JSON.stringify({ [running.accounts[0]?.pubkey ?? ""]: { feedType: "relay", id: url } });
  // Local storage belongs to the site, so a page of it has to be open first. The reload then lets
  // the client start with this choice of feed.
  await page.evaluate((text) => localStorage.setItem("accountFeedInfoMap", text), choices);
  await page.reload();
  await page.waitForSelector(ENTRY);

  const firstFrameMs = await scrollThrough(page);
  await readToEnd(page);
  // Both runs start at the top, and the pause keeps work left over from the loading out of the
  // second one.
  await page.evaluate(() => window.scrollTo(0, 0));
  await page.waitForTimeout(1000);
  const lastFrameMs = await scrollThrough(page);
  await context.close();
  return { name: `frames after ${NOTE_COUNT} notes`, client: lastFrameMs, bare: firstFrameMs, unit: "ms" };
}

export const measurements: Measurement<NostrNetwork>[] = [
  { name: "the first notes", take: measureFirstNotes },
  { name: "visits on a slow line", take: (bench) => measureFirstNotes(bench, { isSlow: true }) },
  { name: "frames of a long list", take: measureScrolling },
  { name: "frames beside busy relays", take: measureBusyRelays },
  { name: "a busy hour", take: measureBusyHour },
  { name: "a long memory", take: measureManyEvents },
  { name: "a long conversation", take: measureLongConversation },
  { name: "the slowest press", take: measureSlowestPress },
];
