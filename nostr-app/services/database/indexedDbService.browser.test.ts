/*
 * Runs the database service against the browser's own IndexedDB: reading and writing, clean-up,
 * upgrades, failed openings, and pages that are left and come back. Each test takes a new database
 * name, and a second connection or service under the same name plays another tab or the next page.
 * `localStorage` is shared by all tests, so what a test leaves there has to be removed again.
 * Spies on browser objects end after each test at the latest, and earlier where the real behaviour
 * is needed to check the result.
 */
import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { answerTo } from "../util/answerTo.ts";
import { Database } from "./database.ts";
import { createIndexedDbService } from "./indexedDbService.ts";
import type { DmMessage, WrittenDraft } from "./records.ts";
import { StoreName } from "./stores.ts";
import { DATABASE_VERSION, upgradeDatabase } from "./upgrade.ts";

const ALICE = "a".repeat(64);
const BOB = "b".repeat(64);
const NOW = Math.floor(Date.now() / 1000);
/**
 * Counts on through all tests, so that later events have greater ids.
 */
let lastId = 0;

function createEvent(event: Partial<NostrEvent>): NostrEvent {
  lastId += 1;
  const id = lastId.toString(16).padStart(64, "0");
  // The given fields come last and so replace the defaults.
  return { id, pubkey: ALICE, kind: 1, created_at: NOW, tags: [], content: "", sig: "", ...event };
}

const toRecord = (event: NostrEvent) => ({ event, relays: ["wss://relay.example/"] });

let lastName = 0;
/** A database of its own for each test. */
function createName(): string {
  lastName += 1;
  // The time sets the name apart from those of an earlier run in the same browser, the counter
  // from those of this run.
  return `test-${Date.now()}-${lastName}`;
}

/** Opens a database as another version of the client would. */
async function openOther(name: string, version: number, upgrade: (database: IDBDatabase) => void) {
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = () => upgrade(request.result);
  // If a connection of a lower version is open, this waits until that one is closed.
  return answerTo(request);
}

afterEach(() => void vi.restoreAllMocks());

test("the newest version of a replaceable event stays, under the key of its kind", async () => {
  const database = createIndexedDbService({ name: createName() });
  const newer = createEvent({ kind: 0, created_at: 200 });
  await database.putReplaceableEvent(newer);
  // One is older, one of the same second with a greater id. Neither replaces what is stored, and
  // both calls answer with the event that stays.
  for (const created_at of [100, 200]) {
    expect(await database.putReplaceableEvent(createEvent({ kind: 0, created_at }))).toEqual(newer);
  }
  // The mark for "nothing found" must not displace a real event either.
  expect(await database.putNullReplaceableEvent(ALICE, 0)).toEqual(newer);

  const emojis = createEvent({ kind: 30030, tags: [["d", "abc"]] });
  const favorites = createEvent({ kind: 10012 });
  // `map` calls the method on its own, so it has to work without `this`.
  await Promise.all([emojis, favorites].map(database.putReplaceableEvent));
  expect(await database.getReplaceableEventByCoordinate(`30030:${ALICE}:abc`)).toEqual(emojis);
  expect(await database.getReplaceableEventByCoordinate(`10012:${ALICE}:`)).toEqual(favorites);
  // Without the last colon it isn't a whole coordinate, even though the kind and the author fit.
  expect(await database.getReplaceableEventByCoordinate(`30030:${ALICE}`)).toBeUndefined();
  // Deleting a version one second older leaves the stored one alone.
  await database.deleteReplaceableEvent({ ...emojis, created_at: NOW - 1 });
  expect(await database.getReplaceableEvent(ALICE, 30030, "abc")).toEqual(emojis);
  await database.deleteReplaceableEvent(emojis);
  expect(await database.getReplaceableEvent(ALICE, 30030, "abc")).toBeUndefined();

  await database.putNullReplaceableEvent(BOB, 0);
  // `null` stands for an event noted as missing, `undefined` for one of which nothing is stored.
  expect(await database.getManyReplaceableEvents([BOB, ALICE, "c"], 0)).toEqual([null, newer, undefined]);
  await expect(database.putReplaceableEvent(createEvent({ kind: 1 }))).rejects.toThrow(
    "store name not found",
  );
});

test("events are found by what they refer to, by author and by time", async () => {
  const database = createIndexedDbService({ name: createName() });
  const root = createEvent({ created_at: NOW - 80 * 3600 });
  // Both `e` tags give the same key, which `createStoredEvent` keeps once.
  const reply = createEvent({
    pubkey: BOB,
    created_at: NOW - 20 * 3600,
    tags: [
      ["e", root.id, "", "root"],
      ["e", root.id, "", "reply"],
      ["p", ALICE],
    ],
  });
  const fromTomorrow = createEvent({ pubkey: BOB, created_at: NOW + 86_400, kind: 6 });
  // This kind is replaceable, so `putEvents` leaves it out; otherwise the search for Alice's
  // events below would find it too.
  const relayList = createEvent({ kind: 10002 });
  await database.putEvents([root, reply, fromTomorrow, relayList].map(toRecord));
  const find = async (filter: Filter) => (await database.getEvents(filter)).map(({ event }) => event);
  // Without a limit the whole time is read in one go through the index over the tags. The next
  // search has a limit of 5, so it reads the newest 150 by time alone and leaves the choice to
  // `matchFilter`.
  expect(await find({ "#e": [root.id], kinds: [1] })).toEqual([reply]);
  expect(await find({ "#p": [ALICE, BOB], limit: 5 })).toEqual([reply]);
  expect(await find({ authors: [ALICE] })).toEqual([root]);
  expect(await find({ authors: [ALICE, BOB], limit: 2 })).toEqual([fromTomorrow, reply]);
  expect(await find({ kinds: [1], limit: 1 })).toEqual([reply]);
  // `until` is included, so one second less is needed to pass over the reply.
  expect(await find({ until: reply.created_at - 1, limit: 3 })).toEqual([root]);
  // An empty list still chooses the index over authors, but gives no ranges to read there.
  expect(await find({ authors: [] })).toEqual([]);
  const manyAuthors = Array.from({ length: 60 }, (_, index) => index.toString(16).padStart(64, "0"));
  // 61 authors are more than `MANY_AUTHORS`, but the limit of 5 has the newest 150 read by time
  // first, and these are already all that is stored.
  expect(await find({ authors: [...manyAuthors, BOB], kinds: [1, 6], limit: 5 })).toEqual([
    fromTomorrow,
    reply,
  ]);
  expect(await database.getEventsByIds([reply.id, "unknown", root.id])).toEqual([reply, root].map(toRecord));
});

test("pages of messages never cut a second apart", async () => {
  const database = createIndexedDbService({ name: createName() });
  const rumor = { id: "", pubkey: ALICE, kind: 14, created_at: 0, tags: [], content: "" };
  const times = [1, 2, 2, 2, 3, 4];
  const messages = times.map(
    (createdAt, index): DmMessage => ({
      id: String(index),
      participantsKey: `${ALICE}:${BOB}`,
      senderPubkey: ALICE,
      content: "",
      createdAt,
      originalEvent: rumor,
      decryptedRumor: rumor,
    }),
  );
  await Promise.all(messages.map(database.putDmMessage));
  const read = async (page: object) =>
    (await database.getDmMessages(`${ALICE}:${BOB}`, page)).map(({ createdAt }) => createdAt);
  // Counting from the newest, 4, 3 and 2 fill the limit. The other two of second 2 still come
  // along, and 1 ends the page.
  expect(await read({ limit: 3 })).toEqual([2, 2, 2, 3, 4]);
  // `before` leaves out second 2 entirely. Had the first page stopped at three messages, two would
  // appear on neither page.
  expect(await read({ limit: 3, before: 2 })).toEqual([1]);
  expect(await read({ after: 2, before: 4 })).toEqual([3]);
  expect(await database.getLatestDmMessage(`${ALICE}:${BOB}`)).toEqual(messages[5]);
});

test("only a few recent GIFs stay", async () => {
  const database = createIndexedDbService({ name: createName() });
  const gif = { url: "", width: 1, height: 1, description: "" };
  // Age goes by `addedAt`, not by the order of the calls: 2 pushes out 1, then 4 pushes out 2.
  for (const addedAt of [3, 1, 2, 4])
    await database.putRecentGif({ ...gif, id: `gif ${addedAt}`, addedAt }, 2);
  expect((await database.getAllRecentGifs()).map(({ addedAt }) => addedAt)).toEqual([4, 3]);
});

test("the clean-up forgets old profiles, and events that are old or far ahead, never what an account of this device has written", async () => {
  const database = createIndexedDbService({ name: createName() });
  const day = 86_400;
  // The days count backwards: -6 lies six days ahead, 6 lies six days ago.
  const events = [-6, 0, 4, 6].map((days) => createEvent({ created_at: NOW - days * day }));
  await database.putEvents(events.map(toRecord));
  // What is put from here on looks as if it had been stored 31 days ago, though its `created_at`
  // is recent. So the clean-up has to go by the time of storing.
  const getNow = vi.spyOn(Date, "now").mockReturnValue((NOW - 31 * day) * 1000);
  const CAROL = "c".repeat(64);
  for (const kind of [0, 10000]) await database.putReplaceableEvent(createEvent({ kind }));
  const own = [10001, 30030].map((kind) => createEvent({ kind, pubkey: CAROL, tags: [["d", "cats"]] }));
  const seenAgain = createEvent({ kind: 3 });
  for (const event of [...own, seenAgain]) await database.putReplaceableEvent(event);
  getNow.mockRestore();
  // The same event, put again under the real clock, counts as fresh.
  await database.putReplaceableEvent(seenAgain);
  await database.putReplaceableEvent(createEvent({ kind: 0, pubkey: BOB }));
  await database.cleanUpOldEvents();
  // Only Carol is an account of this device; Alice and Bob are strangers.
  await database.cleanUp([CAROL]);
  expect(await database.getEvents({})).toHaveLength(2);
  expect(await database.getManyReplaceableEvents([ALICE, BOB], 0)).toEqual([undefined, expect.anything()]);
  // Stored as long ago as Alice's profile, but of a kind that the clean-up doesn't forget.
  expect(await database.getReplaceableEvent(ALICE, 10000)).toBeTruthy();
  expect(await database.getReplaceableEvent(CAROL, 10001)).toEqual(own[0]);
  expect(await database.getReplaceableEvent(CAROL, 30030, "cats")).toEqual(own[1]);
  expect(await database.getReplaceableEvent(ALICE, 3)).toEqual(seenAgain);
});

test("a tab with an older version makes room for a newer one, and goes on without the database", async () => {
  const name = createName();
  const old = createIndexedDbService({ name });
  // Makes the old tab really open its connection, which then stands in the way of the newer
  // version.
  await old.putReplaceableEvent(createEvent({ kind: 0 }));
  // Comes back only if the old tab has closed its connection by itself.
  const newer = await openOther(name, 99, () => {});
  expect(await old.getReplaceableEvent(ALICE, 0)).toBeUndefined();
  const event = createEvent({ kind: 0 });
  // The caller gets the very same event back, although nothing could be stored.
  expect(await old.putReplaceableEvent(event)).toBe(event);
  expect(await old.getEvents({})).toEqual([]);
  // No relay could supply the drafts, so an empty list would be a false answer.
  await expect(old.getAllPostDrafts()).rejects.toThrow();
  newer.close();
});

test("a database that could not be opened once is there for the next who needs it", async () => {
  // Only the first call throws; the next one reaches the real `open`.
  const open = vi.spyOn(indexedDB, "open").mockImplementationOnce(() => {
    throw new DOMException("Internal error opening backing store", "UnknownError");
  });
  const database = createIndexedDbService({ name: createName() });
  await expect(database.getAllPostDrafts()).rejects.toThrow("Internal error");
  expect(await database.getAllPostDrafts()).toEqual([]);
  // One failed opening and one that worked: the failure isn't kept for later callers.
  expect(open).toHaveBeenCalledTimes(2);
});

test("nobody waits for a database that never answers", async () => {
  // A request that swallows its handlers, so neither success nor failure is ever reported. The
  // setters must be replaced, since those of the prototype throw on anything but a real request.
  vi.spyOn(indexedDB, "open").mockReturnValue(
    Object.create(IDBOpenDBRequest.prototype, {
      onsuccess: { set: () => {} },
      onerror: { set: () => {} },
      onupgradeneeded: { set: () => {} },
    }),
  );
  const database = createIndexedDbService({ name: createName(), openTimeLimit: 20 });
  expect(await database.getReplaceableEvent(ALICE, 0)).toBeUndefined();
  expect(await database.getEvents({ kinds: [1] })).toEqual([]);
  await expect(database.hasDmMessages()).rejects.toThrow("database not initialized");
});

/** What versions before the present one had. */
function createOldStores(database: IDBDatabase): void {
  // There are no tag keys yet; the upgrade has to work them out from the events.
  database
    .createObjectStore("events", { keyPath: "event.id" })
    .createIndex("createdAtIndex", "event.created_at");
  database
    .createObjectStore("dmConversations", { keyPath: "key" })
    .createIndex("lastMessageAtIndex", "lastMessageAt");
  database
    .createObjectStore("dmMessages", { keyPath: "id" })
    .createIndex("conversationKeyIndex", "conversationKey");
  database.createObjectStore("relayInfoEvents", { keyPath: "key" });
}

test("a database of an earlier version keeps its messages, deletions and newest events", async () => {
  const name = createName();
  const old = await openOther(name, 19, createOldStores);
  const transaction = old.transaction(["events", "dmMessages", "dmConversations"], "readwrite");
  const event = createEvent({ tags: [["p", BOB]] });
  transaction.objectStore("events").put(toRecord(event));
  // The participants stand in the reverse of the order that the new key is expected to have.
  transaction.objectStore("dmMessages").put({ id: "1", createdAt: 5, conversationKey: `${BOB}:${ALICE}` });
  for (const [peer, lastMessageAt] of [
    [ALICE, 5],
    [BOB, 9],
  ]) {
    transaction.objectStore("dmConversations").put({ key: `${BOB}:${peer}`, lastMessageAt });
  }
  // Only `complete` tells that all the records are committed.
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  localStorage.setItem(
    "dmDeletedConversationsMap",
    JSON.stringify({ [`${BOB}:${ALICE}`]: 5, [`${BOB}:${BOB}`]: 5 }),
  );

  // An upgrade that doesn't last must not take the times of deletion with it.
  const failing = createIndexedDbService({
    name,
    // Does the whole upgrade and then fails, so that the browser rolls the database back to
    // version 19.
    upgrade: async (...upgrade) => {
      await upgradeDatabase(...upgrade);
      throw new Error("interrupted");
    },
  });
  vi.spyOn(console, "error").mockReturnValue();
  // The old connection still blocks the upgrade here. The expectation is attached before that
  // connection closes, so that the rejection doesn't go unhandled.
  const opening = expect(failing.init()).rejects.toThrow();
  old.close();
  await opening;

  const database = createIndexedDbService({ name });
  // Without a limit this goes through the index over the tags, so it finds the event only if the
  // upgrade has made its keys.
  expect(await database.getEvents({ "#p": [BOB] })).toEqual([toRecord(event)]);
  expect(await database.getLatestDmMessage(`${ALICE}:${BOB}`)).toEqual({
    id: "1",
    createdAt: 5,
    participantsKey: `${ALICE}:${BOB}`,
  });
  const conversations = await database.getAllDmConversations(BOB);
  // Bob's conversation has a message at 9, after its deletion at 5, and so is back. Alice's has
  // nothing later than 5 and stays deleted.
  expect(conversations.map(({ deleted, deletedAt }) => [deleted, deletedAt])).toEqual([
    [false, 5],
    [true, 5],
  ]);
  // The times go from here only after an upgrade that lasts; the failed one had to leave them for
  // the second attempt.
  expect(localStorage.getItem("dmDeletedConversationsMap")).toBeNull();
});

test("a page that is left has no transaction open, and does its work when its user comes back", async () => {
  const name = createName();
  const database = new Database({
    name,
    version: DATABASE_VERSION,
    upgrade: upgradeDatabase,
    openTimeLimit: 5000,
  });
  const store = StoreName.POST_DRAFTS;
  let isHeld = true;
  const hold = async (objects: IDBObjectStore) => {
    // IndexedDB commits a transaction once no request is pending, so one put after another keeps
    // it open.
    do await answerTo(objects.put({ id: "held" }));
    while (isHeld);
    return "done";
  };
  // Both use the same store, so the read has to wait until the write is over.
  const [writing, reading] = [
    database.write(store, hold),
    database.read(store, (objects) => answerTo(objects.count())),
  ];
  // Another store isn't held up by that write, so this answer shows that the database is open.
  await database.read(StoreName.EVENTS, (events) => answerTo(events.count()));

  window.dispatchEvent(new Event("pagehide"));
  const nextPage = await openOther(name, DATABASE_VERSION, () => {});
  // This gets its turn only when the first page's write has ended, and 0 shows that the held draft
  // was rolled back.
  expect(await answerTo(nextPage.transaction(store, "readwrite").objectStore(store).count())).toBe(0);
  nextPage.close();

  // Has to come before `pageshow`, or the repeated work would go on holding its transaction.
  isHeld = false;
  window.dispatchEvent(new Event("pageshow"));
  // The work runs again from its beginning. `do` puts the draft once even though nothing is held
  // any more, hence the count of 1.
  expect(await Promise.all([writing, reading])).toEqual(["done", 1]);
});

test("what is written while the page is left is there for the next page, though the database takes nothing more", async () => {
  const name = createName();
  const database = createIndexedDbService({ name });
  // Opens the database beforehand, so that `pagehide` finds it in use.
  await database.getAllPostDrafts();
  // The returned object never fires an event, so no put is ever answered.
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockReturnValue({} as IDBRequest<IDBValidKey>);
  const begun = { id: "1", text: "Hello" } as WrittenDraft;
  const draft = { id: "2", text: "Dear" } as WrittenDraft;
  // This one is under way when the page is left; the two versions of the other draft come
  // afterwards, and the later one has to win.
  const writing = [database.putPostDraft(begun)];
  window.dispatchEvent(new Event("pagehide"));
  for (const text of ["Dear all", "Dear all!"]) writing.push(database.putPostDraft({ ...draft, text }));
  // Settles although no put was answered, so leaving the page must not depend on the database.
  await Promise.all(writing);
  put.mockRestore();
  window.dispatchEvent(new Event("pageshow"));

  const nextPage = createIndexedDbService({ name });
  expect(await nextPage.getAllPostDrafts()).toEqual([begun, { ...draft, text: "Dear all!" }]);
  await nextPage.deletePostDraft("1");
  // The first page must not bring back from its own last words what the next page has deleted.
  expect(await database.getPostDraft("1")).toBeUndefined();
});

test("last words that come while others are taken in are there for the next page", async () => {
  onTestFinished(() => localStorage.removeItem("lastWords"));
  // Replaces the whole entry, as a page does that is just being left.
  const leave = (...ids: string[]) =>
    localStorage.setItem("lastWords", JSON.stringify(ids.map((id) => ({ id }))));
  const name = createName();
  leave("1");
  const { put } = IDBObjectStore.prototype;
  // A `function`, because the real `put` needs the store as its `this`.
  const putting = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (
    this: IDBObjectStore,
    record,
  ) {
    // The entry grows while its first draft is being taken in. Removing all of it afterwards would
    // lose draft 2.
    leave("1", "2");
    return put.call(this, record);
  });
  await createIndexedDbService({ name }).getAllPostDrafts();
  putting.mockRestore();
  expect(await createIndexedDbService({ name }).getAllPostDrafts()).toEqual([{ id: "1" }, { id: "2" }]);
});

test("a device without room loses neither the last words nor the other drafts", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  onTestFinished(() => localStorage.removeItem("lastWords"));
  const name = createName();
  const database = createIndexedDbService({ name });
  const begun = { id: "1", text: "Hello", updatedAt: 1 } as WrittenDraft;
  await database.putPostDraft(begun);
  const last = [
    { ...begun, text: "Hello there", updatedAt: 2 },
    { ...begun, id: "2" },
  ];
  localStorage.setItem("lastWords", JSON.stringify(last));
  // Throws at once instead of failing through the request, so both ways have to be handled.
  const putting = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  // Draft 1 is in both places, and the last words win with `updatedAt` 2 over 1. They are shown
  // although they can't be stored.
  expect(await database.getAllPostDrafts()).toEqual(last);
  expect(await database.getPostDraft("1")).toEqual(last[0]);
  // Has to remove the draft from the last words as well, or it would be back at the next reading.
  await database.deletePostDraft("1");
  const written = { ...begun, id: "3" };
  // Doesn't fail on the full device; the next service finds this draft all the same.
  await database.putPostDraft(written);
  putting.mockRestore();
  expect(await createIndexedDbService({ name }).getAllPostDrafts()).toEqual([last[1], written]);
  await database.deletePostDraft("3");
  const newer = { ...begun, text: "Hello again", updatedAt: 3 };
  await database.putPostDraft(newer);
  // Now the last words are the older ones: their draft 1 has `updatedAt` 2, the stored one 3, and
  // must not be overwritten.
  localStorage.setItem("lastWords", JSON.stringify(last));
  expect(await database.getAllPostDrafts()).toEqual([newer, last[1]]);
});
