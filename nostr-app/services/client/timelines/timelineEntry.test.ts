import { expect, test } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { type Outcome, TimelineEntry } from "./timelineEntry.ts";

const ANSWERED: Outcome = { isSilent: false, lateUrls: new Set(["wss://late.example/"]), isCut: false };
const SILENT: Outcome = { ...ANSWERED, isSilent: true };
const FULL: Outcome = { ...ANSWERED, isCut: true };

const createNotes = (...times: number[]) =>
  times.map((created_at) => createFakeEvent({ created_at, id: String(created_at) }));
const createEntry = (...times: number[]) =>
  new TimelineEntry({ urls: [], filter: {} }, createNotes(...times), { ...ANSWERED, lateUrls: new Set() });
const getTimes = (entry: TimelineEntry) => entry.listNewestIds(undefined).map(Number);

test.each([
  ["a few newer ones join", [50, 40], ANSWERED, [50, 40, 30, 10], false],
  ["as many as were asked for may leave some out, and what was known goes", [50, 40], FULL, [50, 40], true],
  ["as many that are known or lie between leave none out", [30, 20], FULL, [30, 20, 10], false],
  ["what came before the answer broke off is asked for again", [50], SILENT, [30, 10], false],
])("of newer events %s", (_, answer, outcome, times, isCut) => {
  const entry = createEntry(30, 10);
  expect(entry.joinNewer(createNotes(...answer), outcome)).toBe(!isCut);
  expect(getTimes(entry)).toEqual(times);
  const { isSilent, lateUrls } = outcome;
  expect(entry).toMatchObject({ isCut, isSilent, lateUrls });
});

test("a page also brings what a late relay has between the known ones, and a silent one tells nothing of the end", () => {
  const entry = createEntry(60, 20);
  entry.joinOlder(createNotes(50, 20, 10), 59, FULL);
  expect(getTimes(entry)).toEqual([60, 50, 20, 10]);
  entry.joinOlder([], 9, SILENT);
  expect(entry).toMatchObject({ isCut: true, isSilent: true });
  entry.joinOlder([], 9, ANSWERED);
  expect(entry).toMatchObject({ isCut: false, isSilent: false });
  entry.forgetBefore(50);
  expect(getTimes(entry)).toEqual([60, 50]);
  expect(entry.isCut).toBe(true);
});

test("an event that is dated ahead of the clock doesn't hide what follows", () => {
  const entry = createEntry(30);
  for (const event of createNotes(Math.floor(Date.now() / 1000) + 60, 40)) entry.add(event);
  expect(getTimes(entry)).toEqual([40, 30]);
});

test("the next one who opens the list asks from the earliest loss on, until relays have answered", () => {
  const entry = createEntry(30);
  const times = [30, 20, 25].map((time) => {
    entry.noteLoss(time);
    return entry.completeUntil;
  });
  expect(times).toEqual([undefined, 20, 20]);
  entry.joinNewer([], ANSWERED);
  expect(entry.completeUntil).toBeUndefined();
});

test("the list waits for two pages of relays that stay away, and not at all for the network", () => {
  const entry = createEntry(30);
  const pages = [false, true, true, true].map((isNetworkThere) => entry.waitsForPage(false, isNetworkThere));
  expect(pages).toEqual([true, true, true, false]);
  expect([entry.waitsForPage(true, true), entry.waitsForPage(false, true)]).toEqual([false, true]);
});
