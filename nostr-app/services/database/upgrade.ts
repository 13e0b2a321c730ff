/*
 * Brings the database's layout and records up to date within the one transaction of a version
 * change. Missing stores and indexes come first, so that the later steps, chosen by the old
 * version, find what they work on. Those steps may wait only for requests of this transaction,
 * since IndexedDB commits it once none is pending. What has to change outside the database is
 * handed back as a function, because a failed transaction could not undo it.
 */
import { findBrowserStorage } from "../settings/deviceStore.ts";
import { answerTo } from "../util/answerTo.ts";
import { walk } from "./database.ts";
import { createStoredEvent } from "./eventIndexes.ts";
import type { EventRecord } from "./records.ts";
import { CACHED_VALUE_STORES, StoreName } from "./stores.ts";

/**
 * Browsers run an upgrade only when this is higher than the stored version, so any change to
 * stores or indexes needs a new number.
 */
export const DATABASE_VERSION = 24;

/** Where versions up to 19 kept when each conversation was deleted. */
const DELETED_CONVERSATIONS_KEY = "dmDeletedConversationsMap";
/** So many events stay when all have to be indexed anew: the feed is there at once, and the start is not held up. */
const KEPT_EVENTS = 2000;

type Indexes = Record<string, string | string[]>;

/**
 * The whole set of indexes for each of these stores: the upgrade deletes those not named here. A
 * pair of paths sorts by the first, then the second, so one conversation's messages can be read in
 * order of time.
 */
const INDEXED_STORES: [name: StoreName, keyPath: string, indexes: Indexes][] = [
  [StoreName.DM_CONVERSATIONS, "key", { lastMessageAtIndex: "lastMessageAt" }],
  [StoreName.DM_MESSAGES, "id", { participantsCreatedAtIndex: ["participantsKey", "createdAt"] }],
  [StoreName.FAVORITE_GIFS, "id", { addedAtIndex: "addedAt" }],
  [StoreName.RECENT_GIFS, "id", { addedAtIndex: "addedAt" }],
  [StoreName.POST_DRAFTS, "id", { pubkeyUpdatedAtIndex: ["pubkey", "updatedAt"] }],
];

function readDeletedConversations(): Record<string, unknown> {
  try {
    const map: unknown = JSON.parse(findBrowserStorage()?.getItem(DELETED_CONVERSATIONS_KEY) ?? "{}");
    // `Object` turns a stored null or number into an object without entries. The values stay
    // unchecked here; `keepDeletionTimes` uses only numbers.
    return Object.fromEntries(Object.entries(Object(map)));
  } catch {
    return {};
  }
}

/** Messages used to belong to one account's conversation; now both sides share them. */
async function shareMessages(messages: IDBObjectStore): Promise<void> {
  await walk(messages.openCursor(), (cursor) => {
    const { conversationKey, ...message } = cursor.value;
    const pubkeys = String(conversationKey).split(":");
    // A missing key becomes the text "undefined", which has one part, and "a:" has an empty one;
    // such messages stay as they are.
    const isReadable = pubkeys.length === 2 && !pubkeys.includes("");
    if (isReadable && !message.participantsKey) {
      // Sorting gives both sides the same key: "b:a" and "a:b" become "a:b".
      cursor.update({ ...message, participantsKey: pubkeys.sort().join(":") });
    }
    return true;
  });
}

async function keepDeletionTimes(conversations: IDBObjectStore): Promise<void> {
  const deletedAtByKey = readDeletedConversations();
  await walk(conversations.openCursor(), (cursor) => {
    const { key, lastMessageAt = 0 } = cursor.value;
    const deletedAt = deletedAtByKey[key];
    if (typeof deletedAt === "number") {
      // Deleted at 500, a conversation whose last message is from 400 stays deleted. With one from
      // 600 it shows again, but keeps `deletedAt`, which hides the older messages.
      cursor.update({ ...cursor.value, deletedAt, deleted: lastMessageAt <= deletedAt });
    }
    return true;
  });
}

async function indexEvents(events: IDBObjectStore): Promise<void> {
  const records: EventRecord[] = [];
  // Newest first, so that the oldest are the ones left out; the 2000th record ends the walk.
  await walk(events.index("createdAtIndex").openCursor(null, "prev"), ({ value }) => {
    records.push(value);
    return records.length < KEPT_EVENTS;
  });
  await answerTo(events.clear());
  events.createIndex("authorIndex", ["event.pubkey", "event.created_at"]);
  events.createIndex("kindIndex", ["event.kind", "event.created_at"]);
  // With `multiEntry` each element of the array gets its own index entry, so an event can be found
  // by any one of its keys.
  events.createIndex("tagKeysIndex", "tagKeys", { multiEntry: true });
  for (const record of records) events.put(createStoredEvent(record));
}

/** Brings a database of any earlier version, 0 for none, to the present one. */
export async function upgradeDatabase(
  transaction: IDBTransaction,
  oldVersion: number,
): Promise<(() => void) | undefined> {
  const { db } = transaction;
  const exists = (name: string) => db.objectStoreNames.contains(name);
  for (const name of CACHED_VALUE_STORES) {
    if (!exists(name)) db.createObjectStore(name, { keyPath: "key" });
  }
  if (!exists(StoreName.EVENTS)) {
    const events = db.createObjectStore(StoreName.EVENTS, { keyPath: "event.id" });
    events.createIndex("createdAtIndex", "event.created_at");
  }
  for (const [name, keyPath, indexes] of INDEXED_STORES) {
    const store = exists(name) ? transaction.objectStore(name) : db.createObjectStore(name, { keyPath });
    // Only names are compared. An index whose path changes needs a new name, or existing databases
    // keep the old path.
    for (const index of [...store.indexNames]) if (!(index in indexes)) store.deleteIndex(index);
    for (const [index, path] of Object.entries(indexes)) {
      if (!store.indexNames.contains(index)) store.createIndex(index, path);
    }
  }
  for (const name of [StoreName.RELAY_INFO_EVENTS, StoreName.MUTE_DECRYPTED_TAGS]) {
    if (exists(name)) db.deleteObjectStore(name);
  }

  const store = (name: StoreName) => transaction.objectStore(name);
  if (oldVersion >= 1 && oldVersion <= 18) {
    store(StoreName.DM_CONVERSATIONS).clear();
    store(StoreName.DM_MESSAGES).clear();
  }
  if (oldVersion === 19) {
    await shareMessages(store(StoreName.DM_MESSAGES));
    await keepDeletionTimes(store(StoreName.DM_CONVERSATIONS));
  }
  if (oldVersion === 21) {
    store(StoreName.FAVORITE_GIFS).clear();
    store(StoreName.RECENT_GIFS).clear();
  }
  // New databases pass here too, as this is where the events get their other three indexes. It
  // must not run twice on one database: creating an index that exists throws.
  if (oldVersion < 24) await indexEvents(store(StoreName.EVENTS));

  // Only now: were the upgrade undone, conversations that somebody has deleted would return.
  if (oldVersion === 0 || oldVersion > 19) return undefined;
  return () => findBrowserStorage()?.removeItem(DELETED_CONVERSATIONS_KEY);
}
