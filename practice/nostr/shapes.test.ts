import type { Event } from "nostr-tools/core";
import { expect, it } from "vitest";
import { Addresses } from "./addresses.ts";
import { createSeed } from "./seed.ts";
import { findClientMessageFaults, findEventFaults } from "./shapes.ts";
import { createKey, finalizeEvent } from "./signing.ts";

const sign = (kind: number, tags: string[][], content = ""): Event =>
  finalizeEvent({ kind, tags, content, created_at: 1_700_000_000 }, createKey("shapes"));
const id = "a".repeat(64);

it("allows every event of the seed", async () => {
  const { eventsByRelay } = await createSeed(new Addresses(4870), ".practice/nostr");
  const events = new Set([...eventsByRelay.values()].flat());
  const faults = [...events].flatMap((event) => findEventFaults({ ...event }));
  expect(faults).toEqual([]);
  expect(events.size).toBeGreaterThan(3000);
});

it.each<[name: string, message: unknown[], isRight: boolean]>([
  ["a live subscription", ["REQ", "live", { kinds: [1], limit: 0 }], true],
  ["a search", ["REQ", "search", { search: "lamp", limit: 20 }], true],
  ["an author by code", ["REQ", "notes", { authors: ["npub1"] }], false],
  [
    "a reaction without a hint",
    [
      "EVENT",
      sign(
        7,
        [
          ["e", id, ""],
          ["p", id],
        ],
        "+",
      ),
    ],
    true,
  ],
  ["a reaction to nothing", ["EVENT", sign(7, [], "+")], false],
  ["an emptied relay list", ["EVENT", sign(10002, [])], true],
  ["a relay list with a web page", ["EVENT", sign(10002, [["r", "https://relay.example"]])], false],
  ["a profile that is no JSON", ["EVENT", sign(0, [], "Juno")], false],
  ["a changed event", ["EVENT", { ...sign(1, [], "a"), content: "b" }], false],
  ["a kind of our own", ["EVENT", sign(4454, [["P", id]])], true],
])("knows what clients may send: %s", (_name, message, isRight) => {
  expect(findClientMessageFaults(message).length === 0).toBe(isRight);
});
