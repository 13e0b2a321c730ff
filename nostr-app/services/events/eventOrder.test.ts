/*
 * Checks the ordering rules of eventOrder.ts on small hand-made events whose ids carry their
 * dates. Input lists stand newest first by `created_at`, as the timeline sort requires, and `toBe`
 * demands that an ordered list comes back as the same array, not a copy.
 */
import { expect, test } from "vitest";
import { createFakeEvent } from "./createFakeEvent.ts";
import {
  countItemsSince,
  sortEventsByTimestamp,
  sortEventsNewestFirst,
  splitEventsBySince,
} from "./eventOrder.ts";

const note = (created_at: number, id = `note${created_at}`) => createFakeEvent({ id, created_at });
const article = (created_at: number, publishedAt: string) =>
  createFakeEvent({
    id: `article${created_at}`,
    kind: 30023,
    created_at,
    tags: [["published_at", publishedAt]],
  });

test("of one second the smaller id is the newer", () => {
  const sorted = sortEventsNewestFirst([note(1, "b"), note(2, "c"), note(1, "a")]);
  expect(sorted.map(({ id }) => id)).toEqual(["c", "a", "b"]);
});

test("an article stands where it was first published, everything else where it was", () => {
  const ordered = [note(300), note(200), note(100)];
  expect(sortEventsByTimestamp(ordered)).toBe(ordered);

  const events = [note(300), article(250, "50"), article(240, "150"), note(200), note(100)];
  expect(sortEventsByTimestamp(events).map(({ id }) => id)).toEqual([
    "note300",
    "note200",
    "article240",
    "note100",
    "article250",
  ]);
});

// "260" lies after the article's own 250, and the others are not digits alone, so the article
// stays at 250 and nothing moves.
test.each(["260", "1e2", "-5", ""])("a publication date of %j is not believed", (publishedAt) => {
  const events = [note(300), article(250, publishedAt), note(200)];
  expect(sortEventsByTimestamp(events)).toBe(events);
});

test("a list is cut where the user has read before", () => {
  // The split wants dates above `since`, so 200 itself is historical; the count takes equal dates
  // in, so the article at 150 makes it 3.
  const events = [note(300), note(200), article(250, "150"), note(100)];
  expect(splitEventsBySince(events, 200).recentEvents).toEqual([events[0]]);
  expect(countItemsSince(events, 150, (event) => event)).toBe(3);
  expect(countItemsSince(events, 400, (event) => event)).toBe(0);
  expect(countItemsSince(events, undefined, (event) => event)).toBe(4);
});
