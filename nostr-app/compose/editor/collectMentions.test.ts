/*
 * Checks whom a post would notify, using real encoded codes and a plain map in place of fetched
 * authors. No network is needed, since `collectMentions` only reports codes it can't resolve.
 */
import { naddrEncode, noteEncode, nprofileEncode, npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { collectMentions } from "./collectMentions.ts";

const edda = "a".repeat(64);
const teo = "b".repeat(64);
const kiri = "c".repeat(64);
const note = noteEncode("d".repeat(64));

test("who is named, quoted and answered is notified, each once, as far as it is known", () => {
  // Kiri is tagged as "p" and "P" but must come out once. The two values that are no keys, and the
  // parent's own author, must drop out.
  const parent = createFakeEvent({
    pubkey: edda,
    tags: [
      ["p", teo],
      ["p", kiri],
      ["P", kiri],
      ["p", "no key"],
      ["p", ""],
      ["p", edda],
    ],
  });
  // Teo is named by two kinds of code and counts once. Edda wrote the parent, so naming her adds
  // nothing to `pubkeys`.
  const text = `nostr:${nprofileEncode({ pubkey: teo })} nostr:${npubEncode(teo)} nostr:${npubEncode(edda)} nostr:${note}`;
  expect(collectMentions(text, parent, new Map())).toEqual({
    pubkeys: [teo],
    relatedPubkeys: [kiri],
    parentEventPubkey: edda,
    unknownCodes: [note],
  });
  // Once the quoted note's author is known, Kiri moves from the related people to those named.
  expect(collectMentions(text, parent, new Map([[note, kiri]]))).toMatchObject({
    pubkeys: [teo, kiri],
    relatedPubkeys: [],
    unknownCodes: [],
  });
});

test("a code behind an @ names somebody, and one before it is a Lightning address", () => {
  const text = `@${npubEncode(teo)} pays to ${npubEncode(kiri)}@pay.example`;
  expect(collectMentions(text, undefined, new Map()).pubkeys).toEqual([teo]);
});

test("who wrote a quoted article is notified", () => {
  const article = naddrEncode({ kind: 30023, pubkey: edda, identifier: "lamps" });
  expect(collectMentions(`nostr:${article}`, undefined, new Map()).pubkeys).toEqual([edda]);
});

test("a code that can't be read, or a false receipt, notifies nobody", () => {
  // Both cases give null, not undefined: the first code can't be decoded, and the map says null
  // for the second. Neither may stay in `unknownCodes`.
  const text = `nostr:npub1${"q".repeat(58)} nostr:${note}`;
  expect(collectMentions(text, undefined, new Map([[note, null]]))).toMatchObject({
    pubkeys: [],
    unknownCodes: [],
  });
});
