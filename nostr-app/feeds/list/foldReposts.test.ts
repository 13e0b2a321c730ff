/*
 * Folds a hand-built list with foldReposts and compares the remaining event ids with their
 * reposters.
 */
import type { NostrEvent } from "nostr-tools/core";
import { expect, test } from "vitest";
import { foldReposts } from "./foldReposts.ts";

const create = (id: string, pubkey: string, reposted?: string) =>
  ({
    id,
    pubkey,
    kind: reposted ? 6 : 1,
    tags: reposted ? [["e", reposted]] : [],
    content: "",
  }) as unknown as NostrEvent;

test("a note that was reposted twice and then comes itself stands there once", () => {
  const events = [create("r1", "ann", "n"), create("x", "ben"), create("r2", "cid", "n"), create("n", "dan")];
  // The entry that r1 opens gains cid from r2, while n itself adds nobody.
  expect(foldReposts(events).map(({ event, reposters }) => [event.id, reposters])).toEqual([
    ["r1", ["ann", "cid"]],
    ["x", []],
  ]);
});
