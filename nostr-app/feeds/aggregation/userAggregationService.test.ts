/*
 * Checks the service that groups a feed's events by author, with a new instance for each test so
 * that no saved rows, viewed times or listeners carry over. Covered are the feed ids, the grouping
 * and its order, the end of a subscription, and viewed times with notes dated ahead of the clock.
 */
import { expect, test, vi } from "vitest";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createUserAggregationService } from "./userAggregationService.ts";

/**
 * The same author and time give the same id, which is how a test makes a duplicate.
 */
const create = (pubkey: string, created_at: number) =>
  createFakeEvent({ pubkey, created_at, id: `${pubkey}${created_at}` });

test("a feed has the same id however its parts are ordered, and another one for another question", () => {
  const { getFeedId } = createUserAggregationService();
  // The hashed text is `#::` here: no relays, no fields, no kinds.
  expect(getFeedId([{ urls: [], filter: {} }])).toBe("rdv");
  expect(getFeedId([{ urls: [], filter: {} }], [6, 1])).toBe("hhiwvs");
  const id = getFeedId([{ urls: ["a", "b"], filter: { authors: ["x"], "#t": ["y"], limit: 5 } }]);
  // Neither `limit` nor `since` counts, and relays and fields are sorted first; leaving out `#t`
  // below does change the id.
  expect(getFeedId([{ urls: ["b", "a"], filter: { "#t": ["y"], authors: ["x"], since: 9 } }])).toBe(id);
  expect(getFeedId([{ urls: ["a", "b"], filter: { authors: ["x"] } }])).not.toBe(id);
});

test("notes are gathered by person, each once; who has posted last comes first", () => {
  const { aggregateByUser } = createUserAggregationService();
  // Ann's second note at 7 is dropped, so she has 2. Ben and Cid tie at 8 and stay in the order in
  // which they first appear.
  const events = [create("ann", 9), create("ben", 8), create("ann", 7), create("ann", 7), create("cid", 8)];
  const rows = aggregateByUser(events).map(({ pubkey, count, lastEventTime }) => [
    pubkey,
    count,
    lastEventTime,
  ]);
  expect(rows).toEqual([
    ["ann", 2, 9],
    ["ben", 1, 8],
    ["cid", 1, 8],
  ]);
});

test("pages of one person hear of changes until they close", () => {
  const service = createUserAggregationService();
  const listener = vi.fn();
  const stop = service.subscribeAggregationChange("feed", "ann", listener);
  const aggregations = service.aggregateByUser([create("ann", 9), create("ben", 8)]);
  service.saveAggregations("feed", aggregations);
  expect(listener).toHaveBeenCalledTimes(1);
  expect(service.getAggregation("feed", "ann")).toHaveLength(1);
  stop();
  service.saveAggregations("feed", []);
  expect(listener).toHaveBeenCalledTimes(1);
  expect(service.getAggregation("feed", "ann")).toEqual([]);
});

test("who was looked at stays so on a device whose clock is slow", () => {
  const service = createUserAggregationService();
  // In seconds, like `created_at`. The viewed time must be this one and not the present.
  const tomorrow = Math.floor(Date.now() / 1000) + 24 * 60 * 60;
  service.saveAggregations("feed", service.aggregateByUser([create("ann", tomorrow)]));
  service.markAsViewed("feed", "ann");
  expect(service.getLastViewedTime("feed", "ann")).toBe(tomorrow);
});
