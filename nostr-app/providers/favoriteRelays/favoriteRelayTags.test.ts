/*
 * Pins down how the tags of a list are taken apart and how changes are merged into a newer
 * version.
 */
import { expect, test } from "vitest";
import { applyDifference, parseFavoriteTags, reorder } from "./favoriteRelayTags.ts";

const [ME, OTHER] = ["a".repeat(64), "b".repeat(64)];

test("a list keeps all that it holds", () => {
  const others = [
    ["a", `30002:${OTHER}:theirs`],
    ["a", `30002:${ME}:`],
    ["relay", "no address "],
    ["alt", "My relays"],
  ];
  // The id may hold colons itself. This first tag wins over its later copy without a hint.
  const mine = ["a", `30002:${ME}:with:colon`, "wss://hint.example"];
  const tags = [
    ["relay", "wss://One.example"],
    mine,
    ...others,
    ["relay", "wss://one.example/"],
    mine.slice(0, 2),
  ];
  expect(parseFavoriteTags({ tags, pubkey: ME })).toEqual({
    urls: ["wss://one.example/"],
    setTags: [mine],
    otherTags: others,
  });
});

// Letters stand for relays. In the third row B was removed here, D was added elsewhere, and the
// wanted order puts C before A: CAD.
test.each([
  // newest, shown, wanted, result
  ["BC", "ABC", "AC", "C"],
  ["ABC", "ABC", "CAB", "CAB"],
  ["ABCD", "ABC", "CA", "CAD"],
  ["AB", "ABC", "ABCE", "ABE"],
  ["", "AB", "ABC", "C"],
])("%j, shown as %j and wanted as %j, becomes %j", (newest, shown, wanted, result) => {
  expect(applyDifference([...newest], [...shown], [...wanted])).toEqual([...result]);
});

test("a new order neither drops nor brings back anything", () => {
  // c is gone from the list and stays away; d isn't named and goes last.
  expect(reorder([..."abd"], [..."cba"], (item) => item)).toEqual([..."bad"]);
});
