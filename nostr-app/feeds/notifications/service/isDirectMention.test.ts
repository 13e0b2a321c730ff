import { npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { isShortReaction } from "../../../services/events/isShortReaction.ts";
import { isDirectMention } from "./isDirectMention.ts";

const [ME, OTHER] = ["a".repeat(64), "b".repeat(64)] as const;
const [MINE, THEIRS] = ["1".repeat(64), "2".repeat(64)] as const;
const fetchEvent = async () => createFakeEvent({ pubkey: ME });

test.each([
  ["an answer to the user", 1, "", [["e", MINE, "", "reply", ME]], true],
  [
    "an answer to somebody else in the thread",
    1,
    "",
    [
      ["e", THEIRS, "", "reply", OTHER],
      ["p", ME],
    ],
    false,
  ],
  ["an answer to the user's article", 1, "", [["a", `30023:${ME}:x`, "", "reply"]], true],
  [
    "a comment that names the user last",
    1111,
    "",
    [
      ["p", OTHER],
      ["p", ME],
    ],
    true,
  ],
  [
    "a comment that names somebody else last",
    1111,
    "",
    [
      ["p", ME],
      ["p", OTHER],
    ],
    false,
  ],
  ["a note that names the user", 1, `nostr:${npubEncode(ME)}`, [], true],
  ["a note that only tags the user", 1, "", [["p", ME]], false],
  ["a poll", 1068, "", [], true],
])("%s", async (_, kind, content, tags, isDirect) => {
  expect(await isDirectMention(createFakeEvent({ kind, content, tags }), ME, fetchEvent)).toBe(isDirect);
});

test.each([
  ["-", true],
  ["🤙", true],
  ["🤷‍♂️", true],
  ["👩‍👩‍👧‍👦", true],
  [":party:", false],
  [`a${"\u0301".repeat(30)}`, false],
])("the reaction %s", (content, isShort) => {
  expect(isShortReaction(content)).toBe(isShort);
});
