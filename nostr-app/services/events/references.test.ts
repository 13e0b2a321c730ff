/*
 * Checks which tag counts as the parent of an event and which as the root of its thread, and what
 * link is made from the parent. The table goes through notes with and without markers, comments
 * with capital and small tag names, and a kind that has neither parent nor root. The later tests
 * follow the parent's tag into its code, with the relay and author that the code should carry.
 */
import type { NostrEvent } from "nostr-tools/core";
import { naddrEncode, neventEncode } from "nostr-tools/nip19";
import { describe, expect, test } from "vitest";
import { createFakeEvent } from "./createFakeEvent.ts";
import { getParentStuff, getParentTag, getRootTag, isReplyNoteEvent } from "./references.ts";

const a = "a".repeat(64);
const b = "b".repeat(64);
const author = "c".repeat(64);
/**
 * The identifier contains a colon itself, so only the first two colons may separate the parts of
 * the coordinate.
 */
const article = `30023:${author}:on:time`;
/**
 * With this text `b` is quoted, so an `e` tag for it no longer counts by its place.
 */
const quoteB = `look: nostr:${neventEncode({ id: b })}`;

/**
 * Parent and root are written as type and value, such as `e` and an id; undefined means there is
 * none.
 */
type Case = [name: string, event: Partial<NostrEvent>, parent: string | undefined, root: string | undefined];

describe("parent and root", () => {
  // In the quote case `b` is put aside, which leaves `a` as first and last tag at once. The
  // comment on an article also has an `e` tag, but its `k` of 30023 makes the coordinate win.
  // Where `K` says 30023 and no `A` tag follows, the root stays unknown although there is an `E`
  // tag. An empty kind must not be turned into a number, as that would be 0, a replaceable kind.
  test.each<Case>([
    [
      "marked",
      {
        tags: [
          ["e", a, "", "root"],
          ["e", b, "", "reply"],
        ],
      },
      `e ${b}`,
      `e ${a}`,
    ],
    [
      "unmarked, by their places",
      {
        tags: [
          ["e", a],
          ["e", b],
        ],
      },
      `e ${b}`,
      `e ${a}`,
    ],
    [
      "a quote is neither",
      {
        tags: [
          ["e", a],
          ["e", b],
        ],
        content: quoteB,
      },
      `e ${a}`,
      `e ${a}`,
    ],
    ["a mention is neither", { tags: [["e", a, "", "mention"]] }, undefined, undefined],
    ["a note about an article", { tags: [["a", article, "", "root"]] }, `a ${article}`, `a ${article}`],
    [
      "a comment",
      {
        kind: 1111,
        tags: [
          ["E", a],
          ["K", "20"],
          ["e", b],
          ["k", "1111"],
        ],
      },
      `e ${b}`,
      `e ${a}`,
    ],
    ["a comment on top", { kind: 1111, tags: [["E", a]] }, `e ${a}`, `e ${a}`],
    [
      "a comment on an article",
      {
        kind: 1111,
        tags: [
          ["A", article],
          ["K", "30023"],
          ["a", article],
          ["e", b],
          ["k", "30023"],
        ],
      },
      `a ${article}`,
      `a ${article}`,
    ],
    [
      "an article without its name",
      {
        kind: 1111,
        tags: [
          ["K", "30023"],
          ["E", a],
        ],
      },
      `e ${a}`,
      undefined,
    ],
    [
      "an empty kind is none",
      {
        kind: 1111,
        tags: [
          ["K", ""],
          ["k", ""],
          ["E", a],
          ["e", b],
        ],
      },
      `e ${b}`,
      `e ${a}`,
    ],
    [
      "a comment on a page",
      {
        kind: 1244,
        tags: [
          ["I", "https://x.example"],
          ["K", "web"],
          ["i", "https://x.example"],
          ["k", "web"],
        ],
      },
      "i https://x.example",
      "i https://x.example",
    ],
    [
      "a reaction",
      {
        kind: 7,
        tags: [
          ["e", a],
          ["k", "30023"],
          ["a", article],
        ],
      },
      undefined,
      undefined,
    ],
  ])("%s", (_, fields, parent, root) => {
    const event = createFakeEvent(fields);
    // Uses the type rather than the tag's own name, so an `E` tag is described with a small `e`
    // too.
    const describeTag = (reference: ReturnType<typeof getRootTag>) =>
      reference && `${reference.type} ${reference.tag[1]}`;
    expect([describeTag(getParentTag(event)), describeTag(getRootTag(event))]).toEqual([parent, root]);
    // Comments are replies whatever their tags say; a note is one only if it has a parent. Answers
    // for notes are remembered by id, so rows with different tags need different ids.
    expect(isReplyNoteEvent(event)).toBe(event.kind === 1111 || event.kind === 1244 || parent !== undefined);
  });
});

// One addressee is taken for the author of the parent. With nobody addressed it is `b`, who wrote
// the answer, and with two there is no telling.
test.each([
  [[author], author],
  [[], b],
  [[author, b], undefined],
])("an answer to %j whose tag names no author leads to a note by %s", (addressees, likelyAuthor) => {
  const tags = [["e", a], ...addressees.map((pubkey) => ["p", pubkey])];
  // Spreading undefined adds nothing, so the last row expects a code without an author.
  const code = neventEncode({ id: a, ...(likelyAuthor && { author: likelyAuthor }) });
  expect(getParentStuff(createFakeEvent({ pubkey: b, tags })).parentEventId).toBe(code);
});

test("links lead to the parent, with what its tag knows of it", () => {
  const relay = "wss://relay.example/";
  const parentOf = (...tag: string[]) => getParentStuff(createFakeEvent({ tags: [tag] })).parentEventId;
  // Behind a marker the author is the fifth element; in the next case, without one, it is the
  // fourth.
  expect(parentOf("e", a, relay, "reply", author)).toBe(neventEncode({ id: a, relays: [relay], author }));
  expect(parentOf("e", a, "", author)).toBe(neventEncode({ id: a, author }));
  expect(parentOf("a", article, relay, "reply")).toBe(
    naddrEncode({ kind: 30023, pubkey: author, identifier: "on:time", relays: [relay] }),
  );
  // The kind in this coordinate is no number, so no link can be made, and there is no `i` tag to
  // fall back on.
  expect(parentOf("a", "x:y:z", relay, "reply")).toBeUndefined();
  const comment = createFakeEvent({ kind: 1111, tags: [["i", "isbn:1"]] });
  // Something outside the network has no code; its id is handed on as it stands.
  expect(getParentStuff(comment)).toEqual({ parentExternalContent: "isbn:1" });
});
