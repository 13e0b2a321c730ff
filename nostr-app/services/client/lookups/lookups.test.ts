/*
 * Drives relay lists, lists of people, changes to own lists and event lookups against an in-memory
 * database and relays that the test plays by hand. A test starts a request, lets fake time pass so
 * that the question goes out, makes relays send, answer or give up through last(), and then peeks
 * at the promise, which may still be pending. The parts built by setUp share one stored map and
 * one record of questions, so a test sees who was asked, in what order, and what was written back.
 * A question has to have gone out before its relays can be played, so time must pass between a
 * request and its first answer.
 */
import type { NostrEvent } from "nostr-tools/core";
import { naddrEncode, neventEncode } from "nostr-tools/nip19";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { makeCoordinate } from "../../events/coordinates.ts";
import { createFakeEvent } from "../../events/createFakeEvent.ts";
import { noteSilence } from "../../relays/silence.ts";
import { localStorageService } from "../../settings/localStorageService.ts";
import { createOwnEventChanges } from "../ownEventChanges.ts";
import { createRelayChoice } from "../relayChoice.ts";
import { createTestSubscriptions } from "../testSubscriptions.ts";
import { createAuthorEvents } from "./authorEvents.ts";
import { createBigRelayEvents, RELAY_LIST_FRESH_FOR_MS } from "./bigRelayEvents.ts";
import { createEventLookups } from "./eventLookups.ts";
import { createUserLists } from "./userLists.ts";

/**
 * Both keys are 64 hex digits, the form of a public key. The lookups drop anything else before
 * asking, as the test with "not a key" shows, so a shorter placeholder would never reach a relay.
 */
const ALICE = "a".repeat(64);
const BOB = "b".repeat(64);
const DEFAULTS = ["wss://one.example/", "wss://two.example/"];

beforeEach(() => {
  // Waits for batches, slow relays and the hour of freshness all run on this clock, so it has to
  // be in place before a test calls for anything.
  vi.useFakeTimers();
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(DEFAULTS);
});
// The tests that ask for consent put a window and a document in place. Left there, they would let
// a later test get past a question that it expects nobody to be asked.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Since the stored copies were last found on a relay. */
let ageMs = 0;
/** Whether the account was made on this device lately. */
let isNew = false;
// Some tests set the age to a month or make the account new. Without this reset the next test
// would start from that state.
beforeEach(() => {
  ageMs = 0;
  isNew = false;
});

/**
 * 60 ms is long enough for a batch to close and its question to go out, and short beside the 3000
 * ms that slow relays are given. The async variant also lets promise callbacks run between timers,
 * which chains of lookups need.
 */
const settle = () => vi.advanceTimersByTimeAsync(60);

/**
 * Wires the real lookups to the fakes, with the given events as what this device has stored. Each
 * call has a memory of its own, so nothing that one test has asked or found is known to another.
 */
function setUp(...events: NostrEvent[]) {
  // There are three states: an event, null for "known not to exist", and no entry for "never found
  // out". Several tests hinge on the difference between the last two.
  const stored = new Map<string, NostrEvent | null>(events.map((event) => [keyOf(event), event]));
  function keyOf({ kind, pubkey, tags }: NostrEvent) {
    // An event without a d tag gets undefined here, so it lands under the same key as
    // makeCoordinate(kind, pubkey), with which the tests read the map.
    return makeCoordinate(kind, pubkey, tags.find(([name]) => name === "d")?.[1]);
  }
  const database = {
    getReplaceableEvent: async (pubkey: string, kind: number, d?: string) =>
      stored.get(makeCoordinate(kind, pubkey, d)),
    // One age holds for all stored copies alike, so a test that makes a bookmark list a month old
    // makes the relay list just as old. It is read at the time of the call, so setting it after
    // setUp works, too.
    getReplaceableEventAge: async () => ageMs,
    getManyReplaceableEvents: async (pubkeys: string[], kind: number) =>
      pubkeys.map((pubkey) => stored.get(makeCoordinate(kind, pubkey))),
    getReplaceableEventByCoordinate: async (coordinate: string) => stored.get(coordinate),
    // Takes whatever it is given without comparing dates. Whether an older version may replace a
    // newer one is therefore up to the code that calls it.
    putReplaceableEvent: async (event: NostrEvent) => {
      stored.set(keyOf(event), event);
      return event;
    },
    putNullReplaceableEvent: async (pubkey: string, kind: number, d?: string) => {
      stored.set(makeCoordinate(kind, pubkey, d), null);
      return null;
    },
    // No single event is ever stored, so a lookup by id has to be answered by a relay or by what
    // the lookups themselves remember.
    getEventById: async () => undefined,
    getEvents: async () => [],
    putEvents: async () => {},
  };
  // All parts get the same subscribe, so asked lists the questions of all of them in the order in
  // which they went out.
  const { asked, subscribe, query } = createTestSubscriptions();
  const bigRelayEvents = createBigRelayEvents({ subscribe, database, isOnionFilteredOut: () => true });
  // The relay list functions are handed on from the one instance above, here and to the parts
  // below, so all of them work with the same relay lists and the same pending questions.
  const authorEvents = createAuthorEvents({ subscribe, database, ...bigRelayEvents });
  const lookups = createEventLookups({
    subscribe,
    query,
    database,
    trackEventExternalSeenOn: () => {},
    getEventHints: () => [],
    ...bigRelayEvents,
  });
  const ownEvents = createOwnEventChanges({
    database,
    // Wrapped in a function so that the flag is read when a change needs it, not when setUp runs.
    isNewAccount: () => isNew,
    ...authorEvents,
    ...bigRelayEvents,
  });
  /** The last question; relay lists are refreshed behind the scenes of others. */
  const last = () => {
    // With a question for kind 3 followed by a refresh for kind 10002, this gives the one for kind
    // 3; only when nothing but relay lists was asked for does it give the newest of those. It is
    // worked out anew at each call, so a test that needs an earlier question has to keep it in a
    // variable.
    const others = asked.filter(({ filters }) => !filters[0]?.kinds?.includes(10002));
    // Failing here names the cause at once, and spares the callers a check for undefined.
    return others.at(-1) ?? asked.at(-1) ?? expect.fail("nobody was asked");
  };
  return {
    asked,
    last,
    stored,
    ...bigRelayEvents,
    ...authorEvents,
    ...createUserLists(authorEvents),
    ...lookups,
    ...ownEvents,
  };
}

/** The answer so far, or "pending". */
async function peek(result: Promise<unknown>): Promise<unknown> {
  let outcome: unknown = "pending";
  const keep = (value: unknown) => {
    outcome = value;
  };
  // The same handler takes success and failure, so a rejection comes back as a value that can be
  // matched by its message, and is never left unhandled.
  result.then(keep, keep);
  // Peeking costs 60 ms of fake time, so it can itself send out a waiting batch. Tests that count
  // milliseconds have to reckon with it.
  await settle();
  return outcome;
}

describe("relay lists", () => {
  test("asked for within a moment go out together, and each is there once half of the relays have answered", async () => {
    const { asked, last, fetchRelayList } = setUp();
    const alice = fetchRelayList(ALICE);
    // Bob is asked for 30 ms after Alice, while her batch is still open, which is why a single
    // question with both authors is expected.
    await vi.advanceTimersByTimeAsync(30);
    const bob = fetchRelayList(BOB);
    await settle();
    expect(asked).toHaveLength(1);
    expect(last().filters).toEqual([{ authors: [ALICE, BOB], kinds: [10002] }]);
    last().send(createFakeEvent({ kind: 10002, pubkey: ALICE, tags: [["r", "wss://alice.example"]] }));
    // The event alone isn't enough, since another relay may have a newer one. One answer out of
    // two makes half, and then Alice's list is there, whereas Bob, of whom nothing has come, has
    // to wait for the end.
    expect(await peek(alice)).toBe("pending");
    last().answer();
    expect(await peek(alice)).toMatchObject({ write: ["wss://alice.example/"] });
    expect(await peek(bob)).toBe("pending");
    last().giveUp();
    // Someone without a list gets the defaults rather than an error; the empty originalRelays is
    // what tells the two cases apart.
    expect(await peek(bob)).toMatchObject({ write: DEFAULTS, read: DEFAULTS, originalRelays: [] });
  });

  test("are not taken for missing when a relay sends fewer than it is asked for", async () => {
    const { last, stored, fetchReplaceableEventsFromBigRelays } = setUp();
    const lists = fetchReplaceableEventsFromBigRelays([ALICE, BOB], 10002);
    await settle();
    const list = createFakeEvent({ kind: 10002, pubkey: ALICE });
    last().send(list);
    for (const url of DEFAULTS) {
      // Both relays answer, but each is cut at the date of the list it sent, so their silence
      // about Bob proves nothing.
      last().cut(list.created_at);
      last().answer(url);
    }
    // Bob is undefined, not null, and no null is stored for him. A stored null would make later
    // callers believe that he has no relay list.
    expect(await peek(lists)).toEqual([list, undefined]);
    expect([...stored.values()]).toEqual([list]);
  });

  test("are there although somebody's tags name a key that is none", async () => {
    const { asked, fetchRelayList } = setUp();
    // Both go into the same batch. The broken key is left out of the filter instead of spoiling it
    // for Alice, and its caller still gets the defaults.
    const [forged] = [fetchRelayList("not a key"), fetchRelayList(ALICE)];
    await settle();
    expect(asked.map(({ filters }) => filters)).toEqual([[{ authors: [ALICE], kinds: [10002] }]]);
    expect(await peek(forged)).toMatchObject({ write: DEFAULTS });
  });

  test("that one relay has are there soon, although all others are dead", async () => {
    const { last, fetchRelayList } = setUp();
    vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue([
      ...DEFAULTS,
      "wss://three.example/",
    ]);
    // With three relays, one answer is less than half, so only the limit of 3000 ms lets this
    // caller have the list that has already come.
    const list = fetchRelayList(ALICE, 3000);
    await settle();
    last().send(createFakeEvent({ kind: 10002, pubkey: ALICE, tags: [["r", "wss://alice.example"]] }));
    last().answer();
    expect(await peek(list)).toBe("pending");
    await vi.advanceTimersByTimeAsync(3000);
    expect(await peek(list)).toMatchObject({ write: ["wss://alice.example/"] });
  });

  test("hold up nobody who only reads", async () => {
    const { last, fetchRelayList } = setUp();
    // Both callers wait for the same question, but the limit belongs to the caller. The one that
    // reads settles for the defaults after 3000 ms, while the one without a limit goes on waiting
    // for the relay that is still silent.
    const [reading, writing] = [fetchRelayList(ALICE, 3000), fetchRelayList(ALICE)];
    await settle();
    last().answer();
    await vi.advanceTimersByTimeAsync(3000);
    expect(await peek(reading)).toMatchObject({ write: DEFAULTS });
    expect(await peek(writing)).toBe("pending");
  });

  test("that are stored answer at once and are refreshed once an hour", async () => {
    const list = createFakeEvent({ kind: 10002, pubkey: ALICE, tags: [["r", "wss://alice.example"]] });
    const { asked, last, fetchRelayList } = setUp(list);
    // Both calls are answered from the stored copy before any relay has said a word, and together
    // they cause only one refresh.
    for (let call = 0; call < 2; call += 1) {
      expect(await peek(fetchRelayList(ALICE))).toMatchObject({ read: ["wss://alice.example/"] });
    }
    expect(asked).toHaveLength(1);
    last().send(createFakeEvent({ ...list, created_at: 2, tags: [["r", "wss://second.example"]] }));
    last().giveUp();
    await vi.advanceTimersByTimeAsync(RELAY_LIST_FRESH_FOR_MS);
    // The refresh has replaced the stored copy, so this call gets the second list at once although
    // its own new question, the second in all, has not been answered.
    expect(await peek(fetchRelayList(ALICE))).toMatchObject({ read: ["wss://second.example/"] });
    expect(asked).toHaveLength(2);
  });

  test("of somebody who is written to are asked for first, unless a relay has told of them within the hour", async () => {
    const list = createFakeEvent({ kind: 10002, pubkey: ALICE, tags: [["r", "wss://left.example"]] });
    const { asked, last, stored, fetchNewestRelayLists } = setUp(list);
    const before = fetchNewestRelayLists([ALICE]);
    // Here a stored copy is not enough, unlike with fetchRelayList: mail for somebody who has
    // moved would go to the old relays.
    expect(await peek(before)).toBe("pending");
    last().send(createFakeEvent({ ...list, created_at: 2, tags: [["r", "wss://new.example"]] }));
    last().giveUp();
    const moved = [{ read: ["wss://new.example/"] }];
    expect(await peek(before)).toMatchObject(moved);
    // A relay has told of the list a moment ago, so the second call goes without a question.
    expect(await peek(fetchNewestRelayLists([ALICE]))).toMatchObject(moved);
    expect(asked).toHaveLength(1);

    await vi.advanceTimersByTimeAsync(RELAY_LIST_FRESH_FOR_MS);
    const silent = fetchNewestRelayLists([ALICE]);
    // After the hour it asks again, but waits no longer than 3000 ms and then falls back on the
    // newest list it knows.
    await vi.advanceTimersByTimeAsync(3000);
    expect(await peek(silent)).toMatchObject(moved);

    stored.set(makeCoordinate(10002, BOB), null);
    // A stored null of age 0 counts as being told, too. No relay is played here, and still the
    // defaults are there within one peek.
    expect(await peek(fetchNewestRelayLists([BOB]))).toMatchObject([{ read: DEFAULTS }]);
  });
});

describe("a list of somebody", () => {
  test("counts as missing only when a relay has said so", async () => {
    const { last, stored, fetchReplaceableEvent, fetchMuteListEvent } = setUp(
      createFakeEvent({ kind: 10002, pubkey: ALICE }),
    );
    // Both ask for the same list. When no relay answers, the plain call gives null, while the one
    // with the flags set rejects, for callers that must not mistake silence for absence.
    const [plain, flagged] = [
      fetchMuteListEvent(ALICE),
      fetchReplaceableEvent(ALICE, 10000, undefined, true, true),
    ];
    await settle();
    last().giveUp();
    const outcomes = await Promise.all([plain, flagged].map(peek));
    expect(outcomes).toMatchObject([null, { message: "No relay answered" }]);
    // The null that the plain caller got is not written down, since no relay has said that there
    // is no list.
    expect(stored.has(makeCoordinate(10000, ALICE))).toBe(false);

    const again = fetchMuteListEvent(ALICE);
    await settle();
    last().answer();
    // One relay has answered without a list before the rest gave up, and that is enough for the
    // absence to be stored.
    last().giveUp();
    expect(await peek(again)).toBeNull();
    expect(stored.get(makeCoordinate(10000, ALICE))).toBeNull();
  });

  test("is asked for anew by who would say that there is none, and unknown when no relay answers", async () => {
    const { last, stored, findReplaceableEvent } = setUp(createFakeEvent({ kind: 10002, pubkey: ALICE }));
    // A stored null doesn't satisfy findReplaceableEvent. It asks the relays all the same, and
    // rejects when none answers instead of repeating the old null.
    stored.set(makeCoordinate(3, ALICE), null);
    const unanswered = findReplaceableEvent(ALICE, 3);
    await settle();
    last().giveUp();
    expect(await peek(unanswered)).toMatchObject({ message: "No relay answered" });
    const answered = findReplaceableEvent(ALICE, 3);
    await settle();
    const follows = createFakeEvent({ kind: 3, pubkey: ALICE, tags: [["p", BOB]] });
    last().send(follows);
    last().giveUp();
    expect(await peek(answered)).toEqual(follows);
  });

  test("of whom one follows comes with those of all others, or from where its author writes", async () => {
    const { asked, last, fetchFollowings } = setUp(
      createFakeEvent({ kind: 10002, pubkey: BOB, tags: [["r", "wss://bob.example"]] }),
    );
    const [alice, bob] = [fetchFollowings(ALICE, false), fetchFollowings(BOB, false)];
    await settle();
    // Kind 3 is asked for on the default relays first, with both authors in one question, although
    // Bob's own relay is known.
    expect(asked).toMatchObject([{ urls: DEFAULTS, filters: [{ authors: [ALICE, BOB], kinds: [3] }] }]);
    last().send(createFakeEvent({ kind: 3, pubkey: ALICE, tags: [["p", BOB]] }));
    last().answer();
    expect(await peek(alice)).toEqual([BOB]);
    // Now both defaults have answered and Bob's list is still missing, so he alone is asked for
    // again, this time where he writes.
    last().answer();
    await settle();
    expect(last()).toMatchObject({ filters: [{ authors: [BOB], kinds: [3] }] });
    expect(last().urls).toContain("wss://bob.example/");
    last().send(createFakeEvent({ kind: 3, pubkey: BOB, tags: [["p", ALICE]] }));
    last().giveUp();
    expect(await peek(bob)).toEqual([ALICE]);
  });

  test("is as new as the slowest relay knows it once all questions about its author are over", async () => {
    const { last, fetchDmRelays, fetchPinListEvent, awaitLateAnswers } = setUp(
      createFakeEvent({ kind: 10002, pubkey: ALICE }),
    );
    void fetchDmRelays(ALICE);
    await settle();
    // Has to be kept, because last() points to the pin list once that has been asked for. Ending
    // the newer question first then shows that awaitLateAnswers also waits for the older one.
    const first = last();
    void fetchPinListEvent(ALICE);
    await settle();
    expect(last()).not.toBe(first);
    const late = awaitLateAnswers(ALICE).then(() => "over");
    last().giveUp();
    expect(await peek(late)).toBe("pending");
    first.giveUp();
    expect(await peek(late)).toBe("over");
  });

  test("is found by its identifier, also beside one that has none", async () => {
    const { last, fetchEmojiSetEvents } = setUp(createFakeEvent({ kind: 10002, pubkey: ALICE }));
    // Only two of the three are emoji sets. The one of kind 30002 is neither asked for nor part of
    // the result.
    const sets = fetchEmojiSetEvents([`30030:${ALICE}:cats`, `30030:${ALICE}:`, `30002:${ALICE}:relays`]);
    await settle();
    const [unnamed, cats] = [[], [["d", "cats"]]].map((tags) =>
      createFakeEvent({ kind: 30030, pubkey: ALICE, tags }),
    );
    // The filter names no identifiers, since a set without a d tag could not be found by one. The
    // sets are told apart afterwards, and come back in the order asked for: cats first, though it
    // was sent second.
    expect(last().filters).toEqual([{ authors: [ALICE], kinds: [30030] }]);
    if (unnamed && cats) last().send(unnamed, cats);
    last().answer();
    expect(await peek(sets)).toEqual([cats, unnamed]);
  });
});

describe("changing an own list", () => {
  // Names one relay of the account's own. A change therefore asks three relays, the two defaults
  // and this one, and it matters which of them answers.
  const relayList = createFakeEvent({ kind: 10002, pubkey: ALICE, tags: [["r", "wss://alice.example"]] });
  const key = { pubkey: ALICE, kind: 10003 };
  // A change resolves to what save returns, so the tests below can compare the tags that would
  // have been published.
  const save = async ({ tags }: { tags: string[][] }) => tags;
  const bookmark = (id: string) => ({
    ...key,
    save,
    // Appends to whatever version it is given and begins an empty list on null. If a change were
    // built on an outdated version, the entries missing from it would show in the result.
    change: (event: NostrEvent | null) => ({
      ...createFakeEvent(key),
      tags: [...(event?.tags ?? []), ["e", id]],
    }),
  });

  test.each([
    ["a stored copy", [["e", "1"]]],
    ["nothing stored", undefined],
  ])(
    "with %s keeps what another device has added, also when only the slowest relay knows of it",
    async (_case, tags) => {
      const list = createFakeEvent({ ...key, created_at: 1, tags: [["e", "1"]] });
      const newer = [...list.tags, ["e", "2"]];
      const { last, changeOwnEvent } = setUp(relayList, ...(tags ? [{ ...list, tags }] : []));
      const change = changeOwnEvent(bookmark("3"));
      await settle();
      last().send(list);
      last().answer();
      last().answer();
      // Two of three relays have answered, which would do for reading. A change still waits, since
      // the third may know a newer version, and publishing without its entry "2" would delete that
      // entry everywhere.
      expect(await peek(change)).toBe("pending");
      // The copy would otherwise carry the id of the first version, so it gets one of its own.
      last().send({ ...list, id: "newer", created_at: 2, tags: newer });
      last().answer();
      expect(await peek(change)).toEqual([...newer, ["e", "3"]]);
    },
  );

  test.each([
    [
      "a relay that has the list is slow",
      "wss://alice.example/",
      [
        ["e", "1"],
        ["e", "2"],
      ],
    ],
    ["no relay that has it ever answers", DEFAULTS[0], [["e", "1"]]],
  ])("waits longer than usual when %s", async (_case, answering, known) => {
    const list = createFakeEvent({ ...key, created_at: 1, tags: [["e", "1"]] });
    const { last, changeOwnEvent } = setUp(relayList, list);
    const change = changeOwnEvent(bookmark("3"));
    await settle();
    // The relay that answers is a default one and says nothing of the list. This doesn't count as
    // an answer from a place that has it, so even 5000 ms later the change is still waiting.
    last().answer(DEFAULTS[1]);
    await vi.advanceTimersByTimeAsync(5000);
    expect(await peek(change)).toBe("pending");
    last().send({ ...list, id: "newer", created_at: 2, tags: known });
    last().answer(answering);
    // In this case the account's own relay never answers, so the question has to end before the
    // change goes on with what the default relay has sent.
    if (answering === DEFAULTS[0]) last().giveUp();
    expect(await peek(change)).toEqual([...known, ["e", "3"]]);
  });

  test("doesn't wait for a dead relay when another one of the account's own has answered", async () => {
    const { last, changeOwnEvent } = setUp(relayList, createFakeEvent({ ...key, tags: [["e", "1"]] }));
    const change = changeOwnEvent(bookmark("2"));
    await settle();
    // The account's own relay has answered, so the two silent defaults are given 3000 ms and no
    // more.
    last().answer("wss://alice.example/");
    await vi.advanceTimersByTimeAsync(3000);
    expect(await peek(change)).toEqual([
      ["e", "1"],
      ["e", "2"],
    ]);
  });

  test("waits only once for a silent relay when several changes follow each other", async () => {
    const list = createFakeEvent({ ...key, created_at: 1, tags: [["e", "1"]] });
    const { last, changeOwnEvent } = setUp(relayList, list);
    // The first round has to sit out the silent relays. In the second they are known to be silent,
    // so the answer of the account's own relay is enough and no time needs to pass.
    for (const [id, waitMs] of [
      ["2", 3000],
      ["3", 0],
    ] as const) {
      const change = changeOwnEvent(bookmark(id));
      await settle();
      expect(await peek(change)).toBe("pending");
      // Another device may have changed it, too.
      last().send({ ...list, id: `newer ${id}`, created_at: Number(id), tags: [["e", `before ${id}`]] });
      last().answer("wss://alice.example/");
      await vi.advanceTimersByTimeAsync(waitMs);
      expect(await peek(change)).toEqual([
        ["e", `before ${id}`],
        ["e", id],
      ]);
    }
  });

  describe("while another device changes it, too,", () => {
    const list = createFakeEvent({ ...key, created_at: 1, tags: [["e", "1"]] });
    const setUpDevice = () => {
      const device = setUp(relayList, list);
      const published: { created_at: number; tags: string[][] }[] = [];
      // Acts as database and relay at once: the version is stored and then sent back over the open
      // question, as a relay does with what is published to it. The change must recognise its own
      // version and not take it for the other device's.
      const saveVersion = async (draft: { created_at: number; tags: string[][] }) => {
        published.push(draft);
        const event = { ...list, ...draft, id: `own ${published.length}` };
        device.stored.set(makeCoordinate(key.kind, ALICE), event);
        device.last().send(event);
      };
      const add = (id: string) => ({
        ...key,
        save: saveVersion,
        // Gives undefined when the entry is already there. A change may be applied again to each
        // version that turns up, and this is what ends the repetition.
        change: (event: NostrEvent | null) => {
          const tags = event?.tags ?? [];
          const isThere = tags.some(([, value]) => value === id);
          return isThere
            ? undefined
            : { ...createFakeEvent(key), created_at: 10, tags: [...tags, ["e", id]] };
        },
      });
      // Shows each published version as one string, so "1 2" stands for a list with the entries 1
      // and 2.
      const listIds = () => published.map(({ tags }) => tags.map(([, id]) => id).join(" "));
      return { ...device, add, published, listIds };
    };
    const version = (id: string, created_at: number, ids: string) => ({
      ...list,
      id,
      created_at,
      tags: ids.split(" ").map((value) => ["e", value]),
    });

    test("keeps what that one has written in the same moment, or a slow relay tells of late", async () => {
      const { last, changeOwnEvent, add, published, listIds } = setUpDevice();
      for (const id of ["2", "3"]) {
        const change = changeOwnEvent(add(id));
        await settle();
        last().answer("wss://alice.example/");
        await vi.advanceTimersByTimeAsync(id === "2" ? 3000 : 0);
        await change;
      }
      expect(listIds()).toEqual(["1 2", "1 2 3"]);
      // Made in the first version, without the second one, and removes what was in it.
      last().send(version("other", 10, "4"));
      await settle();
      // Both changes are made again, one after the other, on top of the other device's version.
      // Entry 1 stays away because that version no longer had it.
      expect(listIds().slice(2)).toEqual(["4 2", "4 2 3"]);
      // The change proposes 10 each time, but each version is dated one second after the newest
      // known: 11 follows 10, and the two repeated ones become 12 and 13.
      expect(published.map(({ created_at }) => created_at)).toEqual([10, 11, 12, 13]);
      // The other device has joined them, too.
      last().send(version("joined there", 12, "4 3 2"));
      await settle();
      expect(published).toHaveLength(4);
    });

    test("asks a little later for what a relay has kept to itself", async () => {
      const { last, changeOwnEvent, add, listIds } = setUpDevice();
      const change = changeOwnEvent(add("2"));
      await settle();
      last().answer("wss://alice.example/");
      last().giveUp();
      await change;
      // The first question is over, so nothing could arrive by it. After 2000 ms there is a new
      // one, and it brings a version with the same date as the own one, to which entry 2 is added
      // again.
      await vi.advanceTimersByTimeAsync(2000);
      last().send(version("first of the second", 10, "1 3"));
      await settle();
      expect(listIds()).toEqual(["1 2", "1 3 2"]);
    });

    test("asks nobody again when there was nothing to change", async () => {
      const { asked, last, changeOwnEvent, add } = setUpDevice();
      const change = changeOwnEvent(add("1"));
      await settle();
      last().answer("wss://alice.example/");
      last().giveUp();
      await change;
      // Taken after the change is over. Nothing was published, so there is nothing that could have
      // crossed with another device's version, and the count stays the same for ten seconds.
      const { length } = asked;
      await vi.advanceTimersByTimeAsync(10_000);
      expect(asked).toHaveLength(length);
    });

    test("leaves out what that one has removed since", async () => {
      const { last, changeOwnEvent, add, listIds } = setUpDevice();
      const change = changeOwnEvent(add("2"));
      await settle();
      last().giveUp();
      last().answer("wss://alice.example/");
      await change;
      // Dated 11, after the own version of 10, so the other device is taken to have seen entry 2
      // and removed it. With a date of 10, as in the test before, the entry would be added again.
      last().send(version("undone", 11, "1"));
      await settle();
      expect(listIds()).toEqual(["1 2"]);
    });

    test("joins a newer version that was there before relays could have this one", async () => {
      const { last, changeOwnEvent, add, listIds } = setUpDevice();
      const { save: saveVersion, ...steps } = add("2");
      const change = changeOwnEvent({
        ...steps,
        async save(draft) {
          // Arrives before the own version is out. Despite its later date of 30 it can't have been
          // made with knowledge of entry 2, so its lack of it is no removal and the change is
          // joined to it.
          last().send(version("newer", 30, "1 3"));
          await saveVersion(draft);
        },
      });
      await settle();
      last().answer("wss://alice.example/");
      last().giveUp();
      await change;
      await settle();
      expect(listIds().slice(0, 2)).toEqual(["1 2", "1 3 2"]);
    });
  });

  // Nothing is stored here, so the answer decides whether an empty list may be begun. Only the
  // account's own relay can vouch for that; a default one may simply never have received the list,
  // and the change rejects.
  test.each([
    ["a relay that would have it says that there is none", "wss://alice.example/", [["e", "1"]]],
    ["only other relays have answered", DEFAULTS[0], { message: "No relay answered" }],
  ])("starts a new one when %s", async (_case, answering, outcome) => {
    const { last, changeOwnEvent } = setUp(relayList);
    const change = changeOwnEvent(bookmark("1"));
    await settle();
    last().answer(answering);
    last().giveUp();
    const result = await peek(change);
    if (Array.isArray(outcome)) expect(result).toEqual(outcome);
    else expect(result).toMatchObject(outcome);
  });

  describe.each([
    ["nothing stored", undefined],
    ["a copy that is a month old", [["e", "1"]]],
  ])("with %s, an empty relay and a silent one", (_case, tags) => {
    const relays = ["wss://empty.example/", "wss://silent.example/"];
    const twoRelays = createFakeEvent({
      kind: 10002,
      pubkey: ALICE,
      tags: relays.map((url) => ["r", url]),
    });

    // Brings a change to the point where the account's empty relay has answered and the silent one
    // has not. The promise is returned inside an object, since an async function that returned it
    // directly would wait for it.
    async function begin(change: Partial<Parameters<ReturnType<typeof setUp>["changeOwnEvent"]>[0]> = {}) {
      // 31 days, too old for the stored copies to be relied on. As it holds for the relay list as
      // well, that is asked for first.
      ageMs = 31 * 86_400_000;
      const { last, changeOwnEvent } = setUp(twoRelays, ...(tags ? [createFakeEvent({ ...key, tags })] : []));
      const changing = changeOwnEvent({ ...bookmark("2"), ...change });
      await settle();
      // For the relay list, which is as old.
      last().giveUp();
      await settle();
      last().answer(relays[0]);
      await vi.advanceTimersByTimeAsync(5000);
      expect(await peek(changing)).toBe("pending");
      return { last, changing };
    }

    test.each([true, false])("asks before anything is replaced (%s)", async (isWanted) => {
      const confirm = vi.fn((_question: string) => isWanted);
      vi.stubGlobal("window", { confirm });
      vi.stubGlobal("document", { activeElement: null });
      const { last, changing } = await begin();
      // With the question over, nobody can say whether the silent relay has a list that would be
      // overwritten. The user decides: consent goes on from the old copy or from nothing, refusal
      // rejects with "Cancelled".
      last().giveUp();
      const outcome = await peek(changing);
      if (isWanted) expect(outcome).toEqual([...(tags ?? []), ["e", "2"]]);
      else expect(outcome).toMatchObject({ message: "Cancelled" });
      expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("Bookmarks"));
    });

    test("loses nothing when the silent one answers after all", async () => {
      const { last, changing } = await begin();
      const list = createFakeEvent({ ...key, created_at: 9, tags: [["e", "0"]] });
      // The list comes from the relay before the question ends, so there is no need for consent,
      // and no window is in place for it. The result builds on entry 0, not on the month-old copy.
      last().send(list);
      last().answer(relays[1]);
      last().giveUp();
      expect(await peek(changing)).toEqual([...list.tags, ["e", "2"]]);
    });

    test("changes nothing that nobody has pressed for", async () => {
      const change = vi.fn();
      // Nobody is there to be asked for consent, so the change gives way quietly: it resolves to
      // undefined, and the function that would build the new version isn't even called.
      const { last, changing } = await begin({ isUnattended: true, change });
      last().giveUp();
      expect(await peek(changing)).toBeUndefined();
      expect(change).not.toHaveBeenCalled();
    });
  });

  test("asks nothing of who has just begun, whatever relays are dead", async () => {
    // One relay is empty and the other dead, much as above, but an account made on this device
    // lately can have no older list elsewhere. No window is in place, so a question would make the
    // test fail.
    isNew = true;
    const tags = ["wss://empty.example/", "wss://dead.example/"].map((url) => ["r", url]);
    const { last, changeOwnEvent } = setUp(createFakeEvent({ ...relayList, tags }));
    const change = changeOwnEvent(bookmark("1"));
    await settle();
    last().answer("wss://empty.example/");
    last().giveUp();
    expect(await peek(change)).toEqual([["e", "1"]]);
  });

  test("which replaces all of it waits for nobody's consent, and only takes the date", async () => {
    const review = { pubkey: ALICE, kind: 31987, d: "wss://rated.example/" };
    const { last, changeOwnEvent } = setUp(relayList);
    const change = () => createFakeEvent({ ...review, created_at: 1000 });
    const save = ({ created_at }: { created_at: number }) => created_at;
    // In the first round no relay answers at all, and the change still goes through with its own
    // date of 1000, because nothing of an earlier version would be kept anyway. In the second an
    // earlier one dated 1120 moves the date to 1121.
    for (const [earlier, date] of [
      [undefined, 1000],
      [createFakeEvent({ ...review, created_at: 1120, tags: [["d", review.d]] }), 1121],
    ] as const) {
      const changing = changeOwnEvent({ ...review, replacesAll: true, change, save });
      await settle();
      if (earlier) last().send(earlier);
      last().giveUp();
      expect(await peek(changing)).toBe(date);
    }
  });

  test("asks all relays of who lists too many, and publishes there", async () => {
    const urls = Array.from({ length: 10 }, (_, index) => `wss://${index}.example/`);
    const longList = createFakeEvent({ ...relayList, tags: urls.map((url) => ["r", url]) });
    const { last, changeOwnEvent, ...bigRelayEvents } = setUp(longList);
    const change = changeOwnEvent(bookmark("2"));
    await settle();
    for (const url of DEFAULTS) last().answer(url);
    last().send(createFakeEvent({ ...key, tags: [["e", "1"]] }));
    // Only the last of the ten has the list. Had the question been limited to the first few, entry
    // 1 would be lost.
    last().answer(urls[9]);
    last().giveUp();
    expect(await peek(change)).toEqual([
      ["e", "1"],
      ["e", "2"],
    ]);
    const { determineTargetRelays } = createRelayChoice({
      ...bigRelayEvents,
      getSeenEventRelayUrls: () => [],
    });
    const wanted = [...DEFAULTS, ...urls];
    // The change asks the same twelve relays, two defaults and ten own, to which such a list is
    // then published. If the two sets differed, a later change could miss what an earlier one had
    // put somewhere.
    expect(last().urls).toEqual(wanted);
    expect(await determineTargetRelays(createFakeEvent(key))).toEqual(wanted);
    // Other events of the same account don't go to all of these: so long a list is passed over
    // there in favour of the defaults.
    expect(await determineTargetRelays(createFakeEvent({ pubkey: ALICE }))).toEqual(DEFAULTS);
  });

  test("asks where the account writes now, also when the relay list here is a month old", async () => {
    ageMs = 31 * 86_400_000;
    const { last, asked, changeOwnEvent } = setUp(relayList, createFakeEvent({ ...key, tags: [["e", "1"]] }));
    const change = changeOwnEvent(bookmark("3"));
    await settle();
    const url = "wss://moved.example/";
    // The month-old copy names alice.example, so the relay list is asked for before the bookmarks.
    // Only its newer version leads to the relay that has entry 2, which takes the place of the
    // stored entry 1.
    asked[0]?.send(createFakeEvent({ ...relayList, created_at: 9, tags: [["r", url]] }));
    asked[0]?.giveUp();
    await settle();
    expect(last().urls).toContain(url);
    last().send(createFakeEvent({ ...key, created_at: 9, tags: [["e", "2"]] }));
    last().answer(url);
    last().giveUp();
    expect(await peek(change)).toEqual([
      ["e", "2"],
      ["e", "3"],
    ]);
  });

  test("dates it after the one it replaces, whatever the other device's clock said", async () => {
    const { last, changeOwnEvent } = setUp(relayList);
    const pins = { pubkey: ALICE, kind: 10001 };
    const change = () => createFakeEvent({ ...pins, created_at: 1000 });
    const pinning = changeOwnEvent({ ...pins, change, save: ({ created_at }) => created_at });
    await settle();
    // This version is dated 120 seconds after what the change proposes. Relays keep the newest
    // version of a replaceable event, so one dated 1000 would be dropped in its favour.
    last().send(createFakeEvent({ ...pins, created_at: 1120 }));
    last().answer();
    last().giveUp();
    expect(await peek(pinning)).toBe(1121);
  });

  test("starts no new one while nobody knows which relays would have it", async () => {
    const { asked, changeOwnEvent } = setUp();
    const change = changeOwnEvent(bookmark("1"));
    await settle();
    // Not even the account's relay list could be found out. That a relay then answers without any
    // bookmarks proves nothing, as it may not be one the account writes to, so the change rejects
    // instead of starting an empty list.
    asked[0]?.giveUp();
    await settle();
    asked[1]?.answer();
    asked[1]?.giveUp();
    await settle();
    for (const question of asked.slice(2)) question.giveUp();
    expect(await peek(change)).toMatchObject({ message: "No relay answered" });
  });
});

describe("an event", () => {
  const event = createFakeEvent({ pubkey: BOB });

  test("is asked for once, and one broken code doesn't cost the others", async () => {
    const { asked, last, fetchEvent } = setUp();
    // The handler is attached at once, since the rejection comes while the test is busy with the
    // other lookups.
    const broken = fetchEvent("nevent1broken").catch(() => "broken");
    // The bare id and the code that wraps it lead to the same lookup, so three calls make one
    // question.
    const lookups = [fetchEvent(event.id), fetchEvent(neventEncode({ id: event.id })), fetchEvent(event.id)];
    await settle();
    expect(asked).toHaveLength(1);
    // No relay needs to finish answering here: an id belongs to one fixed event, so unlike with a
    // list there can be no newer version to wait for.
    last().send(event);
    expect(await peek(Promise.all(lookups))).toEqual([event, event, event]);
    expect(await broken).toBe("broken");
  });

  test("whose code names a hundred relays is looked for on a few", async () => {
    const { asked, last, fetchEvent } = setUp();
    const relays = Array.from({ length: 100 }, (_, index) => `wss://${index}.example`);
    fetchEvent(neventEncode({ id: event.id, relays }));
    await settle();
    last().answer();
    last().answer();
    await settle();
    // The defaults are asked first. Once both have answered without the event, five of the hundred
    // named relays are tried, so a code can't make the client connect to all of them.
    expect(asked.map(({ urls }) => urls.length)).toEqual([DEFAULTS.length, 5]);
  });

  test("named by a coordinate is found although the relay that its code names is dead", async () => {
    const article = createFakeEvent({ kind: 30023, pubkey: BOB, tags: [["d", "a"]] });
    const ownRelay = "wss://bob.example/";
    const relayList = createFakeEvent({ kind: 10002, pubkey: BOB, tags: [["r", ownRelay]] });
    const { last, fetchEvent } = setUp(relayList);
    const relays = ["wss://dead.example/"];
    const lookup = fetchEvent(naddrEncode({ kind: 30023, pubkey: BOB, identifier: "a", relays }));
    await settle();
    // For a coordinate, the relays from the code and the defaults are asked in one go. The
    // author's own relay, known from the stored list, comes only after these have failed.
    expect(last().urls).toEqual([...relays, ...DEFAULTS]);
    last().answer(DEFAULTS[0]);
    last().giveUp();
    await settle();
    expect(last().urls).toEqual([ownRelay]);
    last().send(article);
    last().answer();
    expect(await peek(lookup)).toEqual(article);
  });

  test("is looked for on its author's relays when those that its code names don't have it", async () => {
    const ownRelay = "wss://bob.example/";
    const tags = [ownRelay, ...DEFAULTS].map((url) => ["r", url]);
    const { last, fetchEvent } = setUp(createFakeEvent({ kind: 10002, pubkey: BOB, tags }));
    const relays = ["wss://old.example/"];
    const lookup = fetchEvent(neventEncode({ id: event.id, author: BOB, relays }));
    await settle();
    last().answer();
    last().answer();
    await settle();
    expect(last().urls).toEqual(relays);
    last().answer();
    await settle();
    // The author's list names the defaults, too, but they have already answered, so only the one
    // relay that has not been asked is left for this third step.
    expect(last().urls).toEqual([ownRelay]);
    last().send(event);
    expect(await peek(lookup)).toEqual(event);
  });

  test("is looked for where its code says while a default relay stays silent", async () => {
    const { asked, last, fetchEvent } = setUp();
    const relays = ["wss://bob.example/"];
    const lookup = fetchEvent(neventEncode({ id: event.id, relays }));
    await settle();
    last().answer();
    expect(asked).toHaveLength(1);
    // One default has answered and the other hasn't, so the next step has to wait. After 3000 ms
    // it goes on to the relay from the code without the silent one.
    await vi.advanceTimersByTimeAsync(3000);
    expect(last().urls).toEqual(relays);
    last().send(event);
    expect(await peek(lookup)).toEqual(event);
  });

  test("written before its author moved to other relays is found on the default ones", async () => {
    const ownRelay = "wss://new.example/";
    const { last, fetchEvent } = setUp(
      createFakeEvent({ kind: 10002, pubkey: BOB, tags: [["r", ownRelay]] }),
    );
    const article = createFakeEvent({ kind: 30023, pubkey: BOB, tags: [["d", "old"]] });
    const lookup = fetchEvent(naddrEncode({ kind: 30023, pubkey: BOB, identifier: "old" }));
    await settle();
    // The code names no relay, so the search begins where the author writes now and turns to the
    // defaults only when that relay doesn't have the article.
    expect(last().urls).toEqual([ownRelay]);
    last().answer();
    await settle();
    expect(last().urls).toEqual(DEFAULTS);
    last().send(article);
    last().answer();
    expect(await peek(lookup)).toEqual(article);
  });

  test("that only a silent relay may have is asked for again after a while", async () => {
    const { asked, last, fetchEvent } = setUp();
    const code = neventEncode({ id: event.id, relays: ["wss://silent.example/"] });
    const missing = fetchEvent(code);
    await settle();
    last().answer();
    last().answer();
    await settle();
    noteSilence();
    last().giveUp();
    expect(await peek(missing)).toBeUndefined();
    expect(await peek(fetchEvent(code))).toBeUndefined();
    // Two questions in all: the defaults and the relay from the code. The second fetch adds none,
    // because the miss is remembered for the time being, and a code shown many times doesn't keep
    // asking a silent relay.
    expect(asked).toHaveLength(2);
    await vi.advanceTimersByTimeAsync(5 * 60_000);
    const lookup = fetchEvent(code);
    await settle();
    last().send(event);
    expect(await peek(lookup)).toEqual(event);
  });

  test("that no relay could be asked for is asked for again", async () => {
    const { asked, last, fetchEvent } = setUp();
    // In the first round no relay answers, so the miss isn't remembered and the second round asks
    // again. There one relay answers without the event, which is remembered, so the third round
    // sends no question and the total stays at two.
    for (const answer of [() => last().giveUp(), () => last().answer(), () => {}]) {
      const lookup = fetchEvent(event.id);
      await settle();
      answer();
      last().giveUp();
      expect(await peek(lookup)).toBeUndefined();
    }
    expect(asked).toHaveLength(2);
  });
});
