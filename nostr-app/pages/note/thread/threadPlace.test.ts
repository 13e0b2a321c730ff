/*
 * Checks how the tags of a note turn into the chain above it: root first, known notes between,
 * parent last, none twice. The table runs `getThreadPlace` and `createThreadChain` together; the
 * other tests cover tags without values and the check for a direct answer.
 */
import { naddrEncode, neventEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { createThreadChain, getThreadPlace, isDirectReplyToRoot } from "./threadPlace.ts";

/**
 * Event ids and public keys are 64 hex digits, and the encoders need valid hex, hence letters from
 * a to d.
 */
const [root, middle, parent, author] = ["a", "b", "c", "d"].map((letter) => letter.repeat(64));
const codeOf = (id = "") => neventEncode({ id, relays: [] });

const address = `30023:${author}:a/b`;
const articleCode = naddrEncode({ kind: 30023, pubkey: author ?? "", identifier: "a/b", relays: [] });
/**
 * In comments, upper-case tags name the root of the thread and lower-case ones the parent.
 */
const articleTags = [
  ["A", address],
  ["K", "30023"],
];

// The last column expects codes for root and parent but the bare key for `middle`, because a place
// holds codes for those two alone.
test.for<[name: string, kind: number, tags: (string | undefined)[][], chain: (string | undefined)[]]>([
  ["a note by itself", 1, [], []],
  ["an answer to the root, which is there once", 1, [["e", root, "", "root"]], [codeOf(root)]],
  [
    "a deep answer",
    1,
    [
      ["e", root, "", "root"],
      ["e", parent, "", "reply"],
    ],
    [codeOf(root), middle, codeOf(parent)],
  ],
  ["a comment on an article", 1111, [...articleTags, ["a", address], ["k", "30023"]], [articleCode]],
  [
    "an answer to a comment on an article",
    1111,
    [...articleTags, ["e", parent], ["k", "1111"]],
    [articleCode, middle, codeOf(parent)],
  ],
])("above %s", ([, kind, tags, chain]) => {
  const event = createFakeEvent({ kind, tags: tags.map((tag) => tag.map((value) => value ?? "")) });
  // More than two expected entries mean that a note stands between, so just those cases hand in
  // `middle` as a known ancestor.
  const between = chain.length > 2 ? [middle ?? ""] : [];
  expect(createThreadChain(getThreadPlace(event), between).map(({ id }) => id)).toEqual(chain);
});

test("a comment without the address of what it is about still opens", () => {
  const comment = createFakeEvent({ kind: 1111, tags: [["I"], ["K", "web"], ["i"], ["k", "web"]] });
  expect(getThreadPlace(comment)).toMatchObject({ externalRoot: undefined, parentCode: undefined });
});

test("a gap shows only where notes stand between root and parent", () => {
  const first = createFakeEvent({});
  // Names `first` as root and has no reply tag, so the root is its parent too.
  const second = createFakeEvent({ tags: [["e", first.id, "", "root"]] });
  expect(isDirectReplyToRoot(first, second)).toBe(true);
  expect(isDirectReplyToRoot(createFakeEvent({}), second)).toBe(false);
  expect(isDirectReplyToRoot(undefined, second)).toBe(false);
});
