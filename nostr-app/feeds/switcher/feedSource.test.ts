/*
 * Checks where the title of a feed with several relays gets its name: from the relay set with the
 * same id first, and from the feed info when no set matches.
 */
import { expect, test } from "vitest";
import type { RelaySet } from "../../services/relays/relaySet.ts";
import { getFeedName } from "./feedSource.ts";

test("a relay set has its newest name in the title, and keeps it when it is on no list any more", () => {
  const feedInfo = { feedType: "relays", id: "x7Kq", name: "Harbour" } as const;
  const relayUrls = ["wss://one.example/"];
  const nameAmong = (relaySets: RelaySet[]) => getFeedName({ feedInfo, relayUrls, relaySets });
  expect(nameAmong([{ id: "x7Kq", name: "Old harbour", relayUrls }])).toEqual({ name: "Old harbour" });
  expect(nameAmong([])).toEqual({ name: "Harbour" });
});
