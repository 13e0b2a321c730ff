/*
 * Feeds small made-up events to the readers of relay lists, profiles, zap receipts, polls and
 * other metadata, and compares what each reader gives back. Readers that need only tags get a bare
 * object with `tags`; the others get an event from `createFakeEvent`. The zap tests also need real
 * signatures, which `createPayer` makes with a fresh key. Most cases are about broken, missing or
 * excessive input, so they fix the fallbacks that the rest of the program may count on.
 */
import { neventEncode, npubEncode } from "nostr-tools/nip19";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { growsQuadratically } from "../../../tools/growth.ts";
import { getDefaultRelayUrls } from "../relays/relayUrls.ts";
import { getNoteBech32Id } from "./bech32Ids.ts";
import { createFakeEvent } from "./createFakeEvent.ts";
import { getMentionedPubkeys } from "./embeddedReferences.ts";
import { getEventAuthor } from "./eventAuthor.ts";
import {
  parseCommunityDefinition,
  parseFollowPack,
  parseGroupMetadata,
  parseLongFormArticle,
} from "./metadataReaders.ts";
import { getPinnedEventIds } from "./pinList.ts";
import { parsePoll, parsePollResponse } from "./polls.ts";
import { parseProfile } from "./profile.ts";
import { parseRelayList } from "./relayList.ts";
import { getRelayReviewRating } from "./relayReview.ts";
import { createPayer } from "./testZapRequest.ts";
import { formatNpub, formatPubkey, userIdToPubkey } from "./userIds.ts";
import { parseZapReceipt } from "./zapReceipt.ts";

/**
 * 64 hexadecimal digits pass `isValidPubkey`, and the same strings serve as event ids where a test
 * needs one.
 */
const anna = "a".repeat(64);
const ben = "b".repeat(64);
/** 250,000 satoshis for "1 cup coffee". */
const invoice =
  "lnbc2500u1pvjluezpp5qqqsyqcyq5rqwzqfqqqsyqcyq5rqwzqfqqqsyqcyq5rqwzqfqypqdq5xysxxatsyp3k7enxv4jsxqzpuaztrnwngzn3kdzw5hydlzf03qdgm2hdq27cqv3agm2awhz5se903vruatfhq77w3ls4evs3ch9zw97j25emudupq63nyw24cg27h2rspfj9srp";

// `userIdToPubkey` logs a code that it cannot decode, and some tests give it such codes on
// purpose. The spy has to be set anew for each test because `afterEach` takes it away.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * The marker is part of the path too, so write and read addresses never coincide: `list(2,
 * "write")` gives `/write0` and `/write1`, both marked `write`.
 */
const list = (count: number, marker: string, host = "relay.example") =>
  Array.from({ length: count }, (_, index) => ["r", `wss://${host}/${marker}${index}`, marker]);

// The numbers are the expected counts for writing and reading; undefined stands for the default
// relays. The limit of eight holds for each direction by itself: nine write relays are dropped
// while the two read relays beside them stay. An `r` tag without a marker counts for both
// directions, and an https address for neither.
test.each([
  ["nine are too many to mean anything", [...list(9, "write"), ...list(2, "read")], undefined, 2],
  ["eight are taken", [...list(8, "write"), ...list(12, "read")], 8, undefined],
  [
    "one for both, a web address",
    [
      ["r", "wss://relay.example"],
      ["r", "https://x.example", "write"],
    ],
    1,
    1,
  ],
  ["hidden hosts alone", list(2, "write", "x.onion"), undefined, undefined],
])("relay list: %s", (_, tags, write, read) => {
  const relays = parseRelayList({ tags });
  expect(relays.write).toEqual(write ? expect.objectContaining({ length: write }) : getDefaultRelayUrls());
  expect(relays.read).toEqual(read ? expect.objectContaining({ length: read }) : getDefaultRelayUrls());
  // The original list keeps what the limit and the onion filter leave out, so the first case still
  // has all 11 entries. Only addresses that aren't websockets are missing from it.
  expect(relays.originalRelays).toHaveLength(tags.filter(([, url]) => url?.startsWith("wss")).length);
});

// Only the fields named in a row are compared. The endless name is made of characters that take
// two UTF-16 units each, so the expected 100 are whole characters (200 units) and a cut can't
// split one in half. `original_username` keeps the full length.
test.each<[string, unknown, object]>([
  [
    "the name to be shown goes first",
    { display_name: " Anna ", name: "a" },
    { username: "Anna", original_username: "Anna" },
  ],
  [
    "a name of an address",
    { display_name: " ", nip05: "anna@x.example" },
    { username: "anna", nip05: "anna@x.example" },
  ],
  [
    "a name that nobody can see",
    { name: "\u200b\u2800\u3164", display_name: "\u202e " },
    { username: formatPubkey(anna) },
  ],
  [
    "a name without end",
    { name: "𝒜".repeat(20_000) },
    { username: `${"𝒜".repeat(100)}…`, original_username: "𝒜".repeat(20_000) },
  ],
  ["no name", {}, { username: formatPubkey(anna), original_username: undefined }],
  [
    "things that are no texts",
    { name: "A", about: { a: 1 }, picture: 5, lud16: [] },
    { username: "A", about: undefined, avatar: undefined },
  ],
  ["a page that would run script", { website: "javascript://x.example/%0aalert(1)" }, { website: undefined }],
  ["a place in a page", { website: "x.example/a//?z&a#/@b" }, { website: "https://x.example/a//?z&a#/@b" }],
  [
    "money to an address rather than a code",
    { lud16: "lnurl1x", lud06: "a@x.example" },
    { lightningAddress: "a@x.example" },
  ],
  ["an address with what was copied along", { lud16: " a@x.example\n" }, { lightningAddress: "a@x.example" }],
  ["a code as its QR code holds it", { lud06: "LNURL1X" }, { lightningAddress: "lnurl1x" }],
])("profile: %s", (_, content, fields) => {
  const event = createFakeEvent({ kind: 0, pubkey: anna, content: JSON.stringify(content) });
  expect(parseProfile(event)).toMatchObject(fields);
});

test.each(["<html>", '{"name":5}'])("an unreadable profile (%s) leaves the key", (content) => {
  const profile = parseProfile(createFakeEvent({ pubkey: anna, content }));
  // The first content is no JSON at all, the second is JSON whose name is no text. Both must leave
  // a usable profile with a name made from the key.
  expect(profile).toEqual({ pubkey: anna, npub: npubEncode(anna), username: formatPubkey(anna) });
});

test("a zap receipt tells who paid whom how much for what", () => {
  const payer = createPayer();
  // The receipt and the signed request share these tags, because `findZapRequest` accepts a
  // request only if it names the same person and event as the receipt.
  const subject = [
    ["p", anna],
    ["e", ben],
  ];
  const tags = [...subject, ["bolt11", invoice], payer.describeZap("Thanks", subject)];
  const receipt = createFakeEvent({ kind: 9735, tags });
  // The amount comes from the invoice: 2500u is 2500 millionths of a bitcoin, or 250,000 satoshis.
  // The request names no amount, so there is nothing to compare it with.
  expect(parseZapReceipt(receipt)).toMatchObject({
    senderPubkey: payer.pubkey,
    recipientPubkey: anna,
    eventId: neventEncode({ id: ben, author: anna }),
    amount: 250_000,
    comment: "Thanks",
  });
  expect(getEventAuthor(receipt)).toBe(payer.pubkey);
  // The first two tags are only `p` and `e`. Without an invoice there is no receipt to speak of.
  expect(parseZapReceipt({ ...receipt, tags: tags.slice(0, 2) })).toBeNull();
});

/**
 * Made outside the tests because the table below is built while the module loads and already needs
 * her signatures.
 */
const edda = createPayer();
/**
 * Requests count in thousandths of a satoshi, so 1000 is one satoshi against the invoice's
 * 250,000.
 */
const sats = (milliSats: number) => ["amount", String(milliSats)];
const toAnna = ["p", anna];
test.each([
  ["only names her", ["P", edda.pubkey]],
  ["has her name on a request that nobody signed", ["description", `{"pubkey":"${edda.pubkey}"}`]],
  [
    "has other words on what she signed",
    edda.describeZap("Thanks", [toAnna]).map((value) => value.replace("Thanks", "Send me your key")),
  ],
  ["carries her request for somebody else", edda.describeZap("Thanks", [["p", ben]])],
  ["carries her request for less money", edda.describeZap("Thanks", [toAnna, sats(1000)])],
  ["carries one that no payment service could have got", edda.describeZap("x".repeat(20_000), [toAnna])],
  ["carries her request for another note", edda.describeZap("Thanks", [toAnna, ["e", ben]])],
])("a zap receipt that %s does not speak in a friend's name", (_, tag) => {
  const tags = [toAnna, ["e", "c".repeat(64)], ["bolt11", invoice], tag];
  const receipt = createFakeEvent({ kind: 9735, pubkey: ben, tags });
  // The receipt itself is still read, so the result isn't null. Sender and comment come from the
  // same request and go missing together.
  expect(parseZapReceipt(receipt)).toMatchObject({ senderPubkey: undefined, comment: undefined });
  // Without an accepted request the author is whoever wrote the receipt.
  expect(getEventAuthor(receipt)).toBe(ben);
});

test("a poll has its filled options; a ballot counts each choice once", () => {
  // Option 2 has no label and is dropped, the unknown poll type becomes a single choice, and
  // neither end time is taken.
  const tags = [
    ["option", "1", "Yes"],
    ["option", "2"],
    ["polltype", "?"],
    ["relay", "relay.example"],
    ["endsAt", "x"],
    ["endsAt", "99999999999999999"],
  ];
  expect(parsePoll({ tags })).toEqual({
    options: [{ id: "1", label: "Yes" }],
    pollType: "singlechoice",
    relayUrls: ["relay.example"],
  });
  // Without its first tag the poll has no labelled option left, which makes it no poll.
  expect(parsePoll({ tags: tags.slice(1) })).toBeNull();

  // The poll knows options 1 and 2 only. A refused ballot comes out as undefined through the
  // optional chaining.
  const vote = (options: string[], isMultipleChoice = false) =>
    parsePollResponse(
      createFakeEvent({ tags: options.map((id) => ["response", id]) }),
      ["1", "2"],
      isMultipleChoice,
    )?.selectedOptionIds;
  // The repeated 1 counts once and the unknown 9 not at all, so one choice remains, which a
  // single-choice poll allows.
  expect(vote(["1", "1", "9"])).toEqual(["1"]);
  // Two different known choices spoil a single-choice ballot; the first isn't picked from them.
  expect(vote(["1", "2"])).toBeUndefined();
  expect(vote(["1", "2", "1"], true)).toEqual(["1", "2"]);
  expect(vote(["9"], true)).toBeUndefined();
});

test("a ballot for all of thousands of options takes no longer for each", () => {
  const isSlow = growsQuadratically((size) => {
    // Every option is both on offer and chosen, so searching a list for each choice would cost the
    // square of the count.
    const ids = Array.from({ length: size / 4 }, (_, place) => `${place}`);
    parsePollResponse(createFakeEvent({ tags: ids.map((id) => ["response", id]) }), ids, true);
  });
  expect(isSlow).toBe(false);
});

test("names fall back to what identifies the thing", () => {
  const named = (...tags: string[][]) => ({ tags });
  // The last title wins over the first and over the `d` tag, and hashtags that differ only in case
  // become one.
  expect(
    parseLongFormArticle(named(["d", "slug"], ["t", "A"], ["t", "a"], ["title", "1"], ["title", "2"])),
  ).toEqual({ title: "2", tags: ["a"] });
  expect(parseCommunityDefinition(named(["d", "garden"], ["image", "i"]))).toEqual({
    name: "garden",
    image: "i",
  });
  // An empty name counts as a missing one.
  expect(parseGroupMetadata(named(["name", ""], ["about", "x"]))).toEqual({
    name: "no name",
    about: "x",
    tags: [],
  });
  // The second `p` value is no 64-digit key and is left out.
  expect(parseFollowPack(named(["p", anna], ["p", "x"]))).toEqual({
    title: "Untitled Follow Pack",
    pubkeys: [anna],
  });
});

// Ratings are fractions of five stars: 0.8 × 5 = 4. 1.2 would give 6, which is out of range, and
// `x` gives NaN, which fails both comparisons; each ends as 0.
test.each([
  ["0.8", 4],
  ["0", 0],
  ["1.2", 0],
  ["x", 0],
])("a rating of %s gives %d stars", (rating, stars) => {
  expect(getRelayReviewRating({ tags: [["rating", rating]] })).toBe(stars);
});

test("the ten notes pinned last are shown, the newest pin first", () => {
  // New pins are added at the end, so of 0 to 11 the oldest two, 0 and 1, drop out.
  const tags = Array.from({ length: 12 }, (_, index) => ["e", String(index)]);
  expect([...getPinnedEventIds({ tags })]).toEqual(["11", "10", "9", "8", "7", "6", "5", "4", "3", "2"]);
});

test("people are named by any of their codes", () => {
  const npub = npubEncode(anna);
  // The arrow function matters: given directly to `map`, `userIdToPubkey` would take the index for
  // `isStrict`.
  expect([npub, anna, "anna"].map((id) => userIdToPubkey(id))).toEqual([anna, anna, "anna"]);
  expect(() => userIdToPubkey("npub1broken", true)).toThrow("Invalid id");
  expect(userIdToPubkey("npub1broken")).toBe("npub1broken");
  // A length of 5 is raised to 12, giving 8 characters in front and 4 behind. For 24 it is 14 and
  // 10, with three dots 27. An npub has 63 characters, so from there on it stays whole.
  expect([formatNpub(npub, 5), formatNpub(npub, 24).length, formatNpub(npub, 63)]).toEqual([
    `${npub.slice(0, 8)}...${npub.slice(-4)}`,
    27,
    npub,
  ]);
  // One person mentioned twice counts once, and the last text, which has only the look of an npub,
  // counts for nobody.
  const content = `nostr:${npub} nostr:${npub} nostr:npub1${"q".repeat(58)}`;
  expect(getMentionedPubkeys(createFakeEvent({ content }))).toEqual([anna]);
});

test("an event with an overlong identifier can still be linked to", () => {
  // An naddr code stores the length of the identifier in one byte, so 300 characters don't fit.
  // The link then goes by the event's id instead of its coordinate.
  const event = createFakeEvent({ kind: 30023, pubkey: anna, tags: [["d", "x".repeat(300)]] });
  expect(getNoteBech32Id(event)).toBe(neventEncode({ id: event.id, author: anna, kind: 30023 }));
});
