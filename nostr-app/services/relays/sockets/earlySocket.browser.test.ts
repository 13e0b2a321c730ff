import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { expect, test, vi } from "vitest";
import { getTestRelay } from "../../../../practice/nostr/testRelay.ts";
import { RelayPool } from "../relayPool.ts";
import { subscribeToRelays } from "../subscribeToRelays.ts";
import { askRelaysEarly, EARLY_NOTE_COUNT } from "./earlyQuestions.ts";
import { forgetEarlyAnswers } from "./earlySocket.ts";

const key = generateSecretKey();
const pubkey = getPublicKey(key);
const friendKey = generateSecretKey();
const friend = getPublicKey(friendKey);
const sign = async (draft: EventTemplate) => finalizeEvent(draft, key);
const write = (kind: number, author = key, tags: string[][] = [], secondsAgo = 0) =>
  finalizeEvent({ kind, tags, content: "", created_at: Math.floor(Date.now() / 1000) - secondsAgo }, author);

async function ask(pool: RelayPool, url: string, filter: Filter): Promise<string[]> {
  const ids: string[] = [];
  await new Promise((resolve) => {
    const subscription = subscribeToRelays(pool, [url], [filter], {
      isStoredOnly: true,
      onevent: ({ id }) => void ids.push(id),
      oneose: () => {
        subscription.close();
        resolve(undefined);
      },
      getAuthenticator: () => (relay) => relay.auth(sign),
      mayLogIn: () => true,
    });
  });
  return ids;
}

test("the client gets the answers to what the page has asked before it, and asks the rest itself", async () => {
  const relay = getTestRelay("early");
  const followList = write(3, key, [["p", friend]], 10);
  const other = getTestRelay("early-other");
  const [relayList, note] = [write(10002, friendKey, [["r", other.url]]), write(1, friendKey)];
  await relay.publish(followList, relayList, note);
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: false, isAllowed: () => true });
  await vi.waitFor(() => {
    const asked = globalThis.earlyRelays?.get(relay.url)?.questions;
    expect(asked?.map(({ answers }) => answers.length)).toEqual([2, 2]);
  });
  await vi.waitFor(async () => expect(await other.connections()).toBe(1));
  await relay.seen();

  const pool = new RelayPool({ allowInsecure: true });
  expect(await ask(pool, relay.url, { authors: [pubkey], kinds: [3] })).toEqual([followList.id]);
  expect(await ask(pool, relay.url, { authors: [friend], kinds: [10002] })).toEqual([relayList.id]);
  expect((await relay.seen()).filter(({ message }) => message[0] === "REQ")).toEqual([]);
  expect(await ask(pool, relay.url, { authors: [friend], kinds: [1] })).toEqual([note.id]);

  forgetEarlyAnswers();
  const newerList = write(3);
  await relay.publish(newerList);
  expect(await ask(pool, relay.url, { authors: [pubkey], kinds: [3] })).toEqual([newerList.id]);
});

test("the page gathers the first notes of the followed people, also from where only they write", async () => {
  const relay = getTestRelay("early-notes");
  const other = getTestRelay("early-notes-other");
  const followList = write(3, key, [["p", friend]], 10);
  const relayList = write(10002, friendKey, [["r", other.url]]);
  const [note, otherNote, stranger] = [
    write(1, friendKey),
    write(1, friendKey, [["t", "x"]]),
    write(1, generateSecretKey()),
  ];
  await relay.publish(followList, relayList, note, stranger);
  await other.publish(otherNote);
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: true, isAllowed: () => true });
  expect(await globalThis.earlyFeed).toMatchObject({ followList, relayLists: [relayList], notes: [[note]] });
  await vi.waitFor(async () => {
    const asked = (await other.seen()).find(({ message }) => message[0] === "REQ");
    expect(asked?.message[2]).toMatchObject({ authors: [pubkey, friend], limit: EARLY_NOTE_COUNT });
  });

  // An answer that ends early is none for who wants everything.
  const pool = new RelayPool({ allowInsecure: true });
  const further = write(1, friendKey, [], 5);
  await relay.publish(further);
  expect(await ask(pool, relay.url, { authors: [friend], kinds: [1] })).toContain(further.id);
});

test("a relay that says again and again that it has sent all is heard once", async () => {
  const relay = getTestRelay("early-endless");
  await relay.publish(write(3, key, [["p", friend]]), write(1, friendKey));
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: true, isAllowed: () => true });
  const feed = await globalThis.earlyFeed;
  for (let count = 0; count < 3; count++) await relay.say("EOSE", "early:notes");
  await relay.say("AUTH", "later than these");
  const early = globalThis.earlyRelays?.get(relay.url);
  await vi.waitFor(() => expect(early?.remarks).toHaveLength(1));
  expect(feed?.notes).toHaveLength(1);
});

test("what a relay sends only after it has said that this is all counts, too", async () => {
  const relay = getTestRelay("early-hasty");
  await relay.behave({ endsEarly: true });
  const followList = write(3, key, [["p", friend]]);
  await relay.publish(followList);
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: false, isAllowed: () => true });
  const pool = new RelayPool({ allowInsecure: true });
  const events: NostrEvent[] = [];
  const subscription = subscribeToRelays(pool, [relay.url], [{ authors: [pubkey], kinds: [3] }], {
    onevent: (event) => void events.push(event),
  });
  await vi.waitFor(() => expect(events).toMatchObject([{ id: followList.id }]));
  subscription.close();
});

test("a relay that refuses the page's questions hears the client's once it has logged in", async () => {
  const relay = getTestRelay("early-login");
  const followList = write(3);
  await relay.publish(followList);
  await relay.behave({ demandsAuth: true });
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: false, isAllowed: () => true });
  await vi.waitFor(() => {
    const early = globalThis.earlyRelays?.get(relay.url);
    expect([early?.remarks.length, early?.questions.length]).toEqual([1, 0]);
  });
  const pool = new RelayPool({ allowInsecure: true });
  expect(await ask(pool, relay.url, { authors: [pubkey], kinds: [3] })).toEqual([followList.id]);
});

test("what the page's question has lost comes with the client's own", async () => {
  const relay = getTestRelay("early-lost");
  const followList = write(3);
  await relay.publish(followList);
  await relay.behave({ lostFirstMessages: 1 });
  askRelaysEarly({ defaultRelayUrls: [relay.url], pubkey, isFeedWanted: false, isAllowed: () => true });
  const pool = new RelayPool({ allowInsecure: true });
  expect(await ask(pool, relay.url, { authors: [pubkey], kinds: [3] })).toEqual([followList.id]);
});
