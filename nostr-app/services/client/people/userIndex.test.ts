import { npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { createUserIndex } from "./userIndex.ts";

test.each([
  ["al", true],
  ["stone ÁLI", true],
  ["alıce", true],
  ["alice@exam", true],
  ["alice@other", false],
  ["example.com", true],
])("somebody is found by %s: %s", async (query, isFound) => {
  const pubkey = "a".repeat(64);
  const content = JSON.stringify({ name: "Alice Stone", nip05: "alice@example.com" });
  const { addUsernameToIndex, searchNpubsFromLocal } = createUserIndex();
  addUsernameToIndex(createFakeEvent({ kind: 0, pubkey, content }));
  expect(await searchNpubsFromLocal(query)).toEqual(isFound ? [npubEncode(pubkey)] : []);
});
