import type { NostrEvent } from "nostr-tools/core";
import { naddrEncode, neventEncode, noteEncode } from "nostr-tools/nip19";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { findEventFaults } from "../../../practice/nostr/shapes.ts";
import * as actions from "./actionDrafts.ts";
import { createCommentDraftEvent } from "./commentDraft.ts";
import { createFakeEvent } from "./createFakeEvent.ts";
import { clearDraftEventCache, type DraftEvent } from "./draftEvent.ts";
import { eventServices, provideEventServices } from "./eventServices.ts";
import * as lists from "./listDrafts.ts";
import {
  createHighlightDraftEvent,
  createPollDraftEvent,
  createShortTextNoteDraftEvent,
} from "./noteDrafts.ts";
import { createPayer } from "./testZapRequest.ts";

const relay = "wss://relay.example/";
const secretKey = generateSecretKey();
const me = getPublicKey(secretKey);
const anna = "a".repeat(64);
const ben = "b".repeat(64);
const party = { shortcode: "party", url: "https://e.example/p.png", setAddress: `30030:${anna}:set` };

/**
 * Its id is random, so expectations refer to `note.id` and never to a fixed text.
 */
const note = createFakeEvent({ pubkey: anna, content: "hello" });
const picture = createFakeEvent({ kind: 20, pubkey: anna });
/**
 * The colon within the `d` value makes sure that a coordinate survives being taken apart and put
 * together.
 */
const article = createFakeEvent({ kind: 30023, pubkey: anna, tags: [["d", "on:time"]] });
const articleName = `30023:${anna}:on:time`;
const payer = createPayer();
/**
 * Signed by ben but paid for by `payer`, so that the signer and the person behind the event
 * differ.
 */
const zap = createFakeEvent({ kind: 9735, pubkey: ben, tags: [payer.describeZap()] });

/**
 * Copied while the module loads, before beforeEach replaces anything; a mere reference could
 * change along with the services.
 */
const nothingKnown = { ...eventServices };
beforeEach(() => {
  provideEventServices({
    // Only `note` has a known relay. For other events the place of the relay in an expected tag is
    // "" or missing.
    getEventHints: (id) => (id === note.id ? [relay] : []),
    getEmojiById: (id) => (id === "emoji-7" ? party : undefined),
    // Five relays, one more than a poll takes over, so that the poll test can see the limit.
    fetchRelayList: async () => ({
      write: [],
      read: ["1", "2", "3", "4", "5"].map((n) => `${relay}${n}`),
      originalRelays: [],
    }),
  });
});
// Runs after a failed test too, so neither services nor a stopped clock leak into the next one.
afterEach(() => {
  provideEventServices(nothingKnown);
  vi.useRealTimers();
});

/** As relays get it. */
const sign = (draft: DraftEvent): NostrEvent => finalizeEvent(structuredClone(draft), secretKey);

test("everything that the client sends has the shape that the network asks for", async () => {
  const drafts = [
    actions.createReactionDraftEvent(note),
    // The published schema doesn't know the address of an emoji's set.
    actions.createReactionDraftEvent(article, { ...party, setAddress: undefined }),
    actions.createExternalContentReactionDraftEvent("https://x.example"),
    actions.createRepostDraftEvent(sign(actions.createReactionDraftEvent(note))),
    actions.createPollResponseDraftEvent(note, ["1"]),
    actions.createDeletionRequestDraftEvent(note),
    actions.createReportDraftEvent(note, "spam"),
    actions.createRelayReviewDraftEvent(relay, "Good", 3),
    lists.createFollowListDraftEvent([["p", anna]]),
    lists.createMuteListDraftEvent([["p", anna]]),
    lists.createRelayListDraftEvent([
      { url: relay, scope: "both" },
      { url: relay, scope: "read" },
    ]),
    lists.createRelaySetDraftEvent({ id: "x", name: "X", relayUrls: [relay] }),
    lists.createFavoriteRelaysDraftEvent([relay], [["a", `30002:${me}:x`]]),
    lists.createDmRelaysDraftEvent([relay]),
    lists.createBlossomServerListDraftEvent(["https://media.example"]),
    lists.createEmojiSetDraftEvent([party], "Mine"),
    lists.createUserEmojiListDraftEvent([["a", `30030:${anna}:set`]]),
    lists.createBookmarkDraftEvent([["e", note.id]]),
    lists.createPinListDraftEvent([["e", note.id]]),
    lists.createProfileDraftEvent('{"name":"me"}'),
    lists.createSeenNotificationsAtDraftEvent(),
    await createShortTextNoteDraftEvent("hi #x", [ben], {
      parentEvent: note,
      addClientTag: true,
      isNsfw: true,
    }),
    await createCommentDraftEvent("hi", picture, [ben], { protectedEvent: true }),
    await createCommentDraftEvent("hi", "https://x.example", []),
    await createPollDraftEvent(me, "Which?", [], {
      isMultipleChoice: true,
      relays: [],
      options: ["a", "b"],
      endsAt: 2e9,
    }),
    createHighlightDraftEvent("words", "see", article, [ben]),
  ];
  // Each draft is signed first, because the shape is that of a complete event. The kind in front
  // of a fault tells which draft it belongs to, and a single comparison at the end shows the
  // faults of all drafts at once.
  const faults = drafts.flatMap((draft) =>
    findEventFaults(sign(draft)).map((fault) => `${draft.kind}: ${fault}`),
  );
  expect(faults).toEqual([]);
});

test("a text says by itself what it shows, quotes and is about", async () => {
  // The first two codes name the same note, and only the first of them carries its author. The
  // last can't be decoded and must not stop the others.
  const quotes = [
    neventEncode({ id: note.id, author: anna, relays: [] }),
    noteEncode(note.id),
    naddrEncode({ kind: 30023, pubkey: anna, identifier: "on:time" }),
    "nevent1broken",
  ];
  // Keeps the report about an unreadable code, which buildQuoteTag writes to the console, out of
  // the test's output.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // Same shortcode as `party` but another picture: nameEmoji finds "party" taken by a different
  // address and goes on to "party_2".
  const otherParty = { shortcode: "party", url: "https://e.example/other.png" };
  provideEventServices({
    // Answers for whatever address it is asked, so a picture listed twice would show up as two
    // `imeta` tags.
    getImetaTagByUrl: (url) => ["imeta", `url ${url}`],
    getEmojiById: (id) => new Map(Object.entries({ "emoji-7": party, "emoji-8": otherParty })).get(id),
  });
  // `:typed:` belongs to no known emoji and stays as it is. Both picture addresses are cut after
  // ".JPG" and so become one.
  const text = `:emoji-7: :emoji-8: :typed: #Wind_Vane https://x.example/a.JPG?x https://x.example/a.JPG ${quotes.map((code) => `nostr:${code}`).join(" ")}`;
  const draft = await createShortTextNoteDraftEvent(text, [ben], { protectedEvent: true });
  expect(draft.content).toMatch(/^:party: :party_2: :typed: #Wind_Vane/);
  // The note is quoted once, with anna from the first code and the relay from the hints, as that
  // code names none. The article's code has no relay, and hints aren't asked for coordinates, so
  // its tag ends after the name.
  expect(draft.tags).toEqual([
    ["emoji", "party", party.url, party.setAddress],
    ["emoji", "party_2", otherParty.url],
    ["t", "wind_vane"],
    ["imeta", "url https://x.example/a.JPG"],
    ["q", note.id, relay, anna],
    ["q", articleName],
    ["p", ben],
    ["-"],
  ]);
  log.mockRestore();
});

test("a reply names the root, its author, and what it answers directly", async () => {
  const replyTo = async (parentEvent: NostrEvent) =>
    (await createShortTextNoteDraftEvent("yes", [], { parentEvent })).tags;
  // The parent is the root here, so one tag marked "root" is enough. No `p` tag appears, as the
  // mentions are empty.
  expect(await replyTo(note)).toEqual([["e", note.id, relay, "root", anna]]);

  // Its root tag lacks the author, who therefore has to be fetched.
  const reply = createFakeEvent({ pubkey: ben, tags: [["e", note.id, "", "root"]] });
  const parentTag = ["e", reply.id, "", "reply", ben];
  const fetchEvent = vi.fn(async (): Promise<NostrEvent | undefined> => note);
  provideEventServices({ fetchEvent });
  expect(await replyTo(reply)).toEqual([["e", note.id, relay, "root", anna], parentTag]);
  // Without an answer the reply is still built, and its root tag merely ends before the author.
  fetchEvent.mockRejectedValue(new Error("offline"));
  expect(await replyTo(reply)).toEqual([["e", note.id, relay, "root"], parentTag]);
  // One request for each of the two replies, the failed one included.
  expect(fetchEvent).toHaveBeenCalledTimes(2);

  // A root named by coordinate is taken over as it stands, while the answer itself is named by id.
  const answer = createFakeEvent({ pubkey: ben, tags: [["a", articleName, "", "root"]] });
  expect(await replyTo(answer)).toEqual([
    ["a", articleName, "", "root"],
    ["e", answer.id, "", "reply", ben],
  ]);
});

// Each row holds a label, the parent and the full list of expected tags, root before parent. A
// picture, an article and a page begin their own threads, so both halves name the same thing. In
// the last row they part: the root comes from the comment's `I` and `K`, the parent is the comment
// itself. Its id is simply ben's 64 hex digits, which fit an id as well.
test.each<[string, NostrEvent | string, string[][]]>([
  [
    "a picture",
    picture,
    [
      ["E", picture.id, "", anna],
      ["P", anna],
      ["K", "20"],
      ["e", picture.id, "", anna],
      ["p", anna],
      ["k", "20"],
    ],
  ],
  [
    "an article",
    article,
    [
      ["A", articleName],
      ["P", anna],
      ["K", "30023"],
      ["a", articleName],
      ["p", anna],
      ["k", "30023"],
    ],
  ],
  [
    "a page",
    "https://x.example",
    [
      ["K", "web"],
      ["I", "https://x.example"],
      ["i", "https://x.example"],
      ["k", "web"],
    ],
  ],
  [
    "a comment on a page",
    createFakeEvent({
      id: ben,
      kind: 1111,
      pubkey: ben,
      tags: [
        ["I", "isbn:1"],
        ["K", "isbn"],
        ["i", "isbn:1"],
      ],
    }),
    [
      ["K", "isbn"],
      ["I", "isbn:1"],
      ["e", ben, "", ben],
      ["p", ben],
      ["k", "1111"],
    ],
  ],
])("a comment on %s names its root and its parent", async (_, parent, tags) => {
  // Mentions the parent's author on purpose: the expected lists have a single `p` for them, so a
  // second one would fail the test.
  const author = typeof parent === "string" ? [] : [parent.pubkey];
  expect((await createCommentDraftEvent("hi", parent, author)).tags).toEqual(tags);
});

test("a poll keeps its filled options and asks for votes where its author reads", async () => {
  // The blank option has to vanish, and "No " has to lose its space.
  const options = ["Yes", " ", "No "];
  const { content, tags } = await createPollDraftEvent(me, " :emoji-7:? ", [], {
    isMultipleChoice: false,
    relays: [],
    options,
  });
  expect(content).toBe(":party:?");
  // The ids of options differ from run to run, so only their form is compared: nine word
  // characters. As `relays` is empty, the first four of the author's five read relays step in.
  expect(tags.slice(1)).toEqual([
    ["option", expect.stringMatching(/^\w{9}$/), "Yes"],
    ["option", expect.stringMatching(/^\w{9}$/), "No"],
    ["polltype", "singlechoice"],
    ...["1", "2", "3", "4"].map((n) => ["relay", relay + n]),
  ]);
});

test("reposts, deletions and reports name what lasts, and don't spread what is protected", () => {
  // A copy of `note` with the mark for protected events; its repost must not carry the event in
  // its content.
  const protectedNote = { ...note, tags: [["-"]] };
  expect(actions.createRepostDraftEvent(protectedNote)).toMatchObject({ kind: 6, content: "" });
  expect(actions.createRepostDraftEvent(article)).toMatchObject({
    kind: 16,
    content: "",
    tags: [
      ["e", article.id, "", anna],
      ["p", anna],
      ["k", "30023"],
      ["a", articleName],
    ],
  });
  // A replaceable event is deleted by its coordinate, without an `e` tag, so that the request
  // isn't tied to one version.
  expect(actions.createDeletionRequestDraftEvent(article).tags).toEqual([
    ["k", "30023"],
    ["a", articleName],
  ]);
  // A deletion by coordinate reaches versions up to its own date. For an event dated ahead of the
  // clock, the request has to take over that date, here 9e9, or it would miss the event.
  const fromAhead = { ...article, created_at: 9e9 };
  expect(actions.createDeletionRequestDraftEvent(fromAhead).created_at).toBe(9e9);
  // The `p` tag names the payer, not ben, whose key signed the receipt.
  expect(actions.createReportDraftEvent(zap, "spam").tags).toEqual([
    ["p", payer.pubkey],
    ["e", zap.id, "spam"],
  ]);
});

test("a draft built again at once is the same event; much later, or once signed, it is another", async () => {
  // 1e12 milliseconds make the first draft's date 1,000,000,000 seconds.
  vi.useFakeTimers({ now: 1e12 });
  const build = () => createShortTextNoteDraftEvent("good morning", []);
  const first = await build();
  // 60 seconds are within SAME_DRAFT_PERIOD of 300, so the first date is kept.
  vi.advanceTimersByTime(60_000);
  expect(await build()).toEqual(first);
  // Forgets the date as signing would, so the next equal draft takes the present one, 60 seconds
  // after the first.
  clearDraftEventCache(first);
  expect((await build()).created_at).toBe(first.created_at + 60);
  // Another 3,600 seconds exceed the period, so the remembered date no longer counts: 60 + 3,600
  // gives 3,660.
  vi.advanceTimersByTime(3_600_000);
  expect((await build()).created_at).toBe(first.created_at + 3660);
});
