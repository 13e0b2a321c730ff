import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, expect, test, vi } from "vitest";
import { verifyEvent } from "../relays/signatures/signatureVerifier.ts";
import { EARLY_NOTE_COUNT, type EarlyFeed } from "../relays/sockets/earlyQuestions.ts";
import { createOpeningFeed } from "./openingFeed.ts";
import type { StoredFeed } from "./storedFeed.ts";

const RELAY = "wss://one.example/";
const key = generateSecretKey();
const pubkey = getPublicKey(key);
const friendKey = generateSecretKey();
const friend = getPublicKey(friendKey);

const write = (kind: number, created_at: number, author = friendKey, tags: string[][] = []): NostrEvent =>
  JSON.parse(JSON.stringify(finalizeEvent({ kind, created_at, tags, content: "" }, author)));
const followList = write(3, 10, key, [["p", friend]]);
const muteList = write(10000, 10, key);
const relayList = write(10002, 10, friendKey, [["r", RELAY]]);
const getTimes = (notes: NostrEvent[] = []) => notes.map(({ created_at }) => created_at);

afterEach(() => {
  globalThis.earlyFeed = undefined;
});

async function open(early: Partial<EarlyFeed> | undefined, stored: Partial<StoredFeed> = {}) {
  if (early) {
    globalThis.earlyFeed = Promise.resolve({
      followList,
      muteList,
      relayLists: [relayList],
      notes: [],
      ...early,
    });
  }
  const put = vi.fn(async () => {});
  const feed = createOpeningFeed({
    client: {
      addEventToCache: () => {},
      trackEventExternalSeenOn: () => {},
      fetchRelayLists: async () => [],
      readAheadProfiles: async () => {},
    },
    readStoredFeed: async () => ({ authors: [pubkey], relayLists: [undefined], notes: [], ...stored }),
    database: { putReplaceableEvent: async (event) => event, putRelayLists: put, putEvents: put },
    isOnionFilteredOut: () => false,
    getKinds: () => [1],
    check: async (event) => (verifyEvent(event) ? event : undefined),
  });
  feed.begin(pubkey);
  return { found: await feed.find(pubkey), feed, put };
}

test("a first visit begins with what relays have answered to the page, as far as it is genuine", async () => {
  const notes = [write(1, 30), { ...write(1, 25), content: "forged" }, write(1, 20), write(7, 15)];
  const stranger = write(1, 40, generateSecretKey());
  const { found, feed, put } = await open({ notes: [notes, [stranger]] });
  expect(getTimes(found?.notes)).toEqual([30, 20]);
  expect(found?.subRequests).toContainEqual({ urls: [RELAY], filter: { authors: [friend] } });
  expect(found?.ownLists).toEqual([muteList, followList]);
  expect(feed.get(pubkey)).toBe(found);
  expect(feed.get(friend)).toBeUndefined();
  await vi.waitFor(() => expect(put).toHaveBeenCalledTimes(2));
  feed.end();
  expect([feed.get(pubkey), await feed.find(pubkey)]).toEqual([undefined, undefined]);
});

test("below the end of a full answer notes are missing, so the list ends there", async () => {
  const full = Array.from({ length: EARLY_NOTE_COUNT }, (_, index) => write(1, 100 - index));
  const { found } = await open({ notes: [full, [write(1, 150), write(1, 50)]] });
  expect(getTimes(found?.notes)).toEqual([150, ...getTimes(full)]);
});

test.each<[string, Partial<EarlyFeed> | undefined]>([
  ["nobody has asked beforehand", undefined],
  ["the follow list is forged", { followList: { ...followList, tags: [["p", pubkey]] } }],
  ["the follow list is somebody else's", { followList: write(3, 10, friendKey, [["p", pubkey]]) }],
  ["the user follows nobody", { followList: write(3, 10, key) }],
])("there is no such feed when %s", async (_case, early) => {
  expect((await open(early)).found).toBeUndefined();
});

test("where many write whom the user follows has to be looked up first", async () => {
  const notes = [{ event: write(1, 30), relays: [RELAY] }];
  const stored = { authors: [pubkey, friend], relayLists: [relayList, undefined], notes };
  expect((await open(undefined, stored)).found).toBeUndefined();
});

test("what is stored comes without a word from any relay", async () => {
  globalThis.earlyFeed = new Promise(() => {});
  const notes = [write(1, 30), write(7, 20)].map((event) => ({ event, relays: [RELAY] }));
  const { found } = await open(undefined, {
    authors: [pubkey, friend],
    relayLists: [null, relayList],
    notes,
  });
  expect(getTimes(found?.notes)).toEqual([30]);
});
