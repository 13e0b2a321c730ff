/*
 * Checks which relay sets findRelaySets offers, in what order and under what names. Seven made-up
 * events cover an older version, a known set, one without a usable relay, one without an id, and
 * the ways a name is chosen.
 */
import { Relaysets } from "nostr-tools/kinds";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { findRelaySets } from "./findRelaySets.ts";

/**
 * An empty title leaves the tag out altogether, which brings the fallback names into play.
 */
const create = (created_at: number, id: string, urls: string[], title = "") =>
  createFakeEvent({
    kind: Relaysets,
    created_at,
    tags: [["d", id], ...(title ? [["title", title]] : []), ...urls.map((url) => ["relay", url])],
  });

test("each set is offered once, in its newest version, unless it is known or empty", () => {
  const events = [
    create(1, "old", ["wss://a.example/"], "Former name"),
    create(2, "old", ["wss://a.example/"], "Name"),
    create(3, "known", ["wss://a.example/"]),
    create(4, "empty", ["https://a.example/"]),
    create(5, "one", ["wss://a.example/"]),
    create(6, "two", ["wss://a.example/", "wss://b.example/"]),
    create(7, "", ["wss://a.example/"]),
  ];
  const names = findRelaySets(events, ["known"]).map(({ relaySet }) => relaySet.name);
  // Newest first: "two" has several relays and no title, so its id serves. The set "one" goes by
  // its single relay, and "old" by the title from time 2, not time 1.
  expect(names).toEqual(["two", "a.example", "Name"]);
});
