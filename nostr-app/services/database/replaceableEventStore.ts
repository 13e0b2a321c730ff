import type { NostrEvent } from "nostr-tools/core";
import { isReplaceableKind as isReplaceableByAuthor } from "nostr-tools/kinds";
import { parseCoordinate } from "../events/coordinates.ts";
import { getFirstTagValue } from "../events/tags.ts";
import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { CachedValueRecord } from "./records.ts";
import { getStoreNameByKind, StoreName } from "./stores.ts";

type EventEntry = CachedValueRecord<NostrEvent>;

/** The day on which an event was last found is not worth a write each time. */
const FOUND_AGAIN_MS = 60 * 60_000;

/** Records read at a time when all profiles are gone through. */
const PROFILES_PER_READ = 500;

export function formatValue<T>(key: string, value: T): CachedValueRecord<T> {
  return { key, value, addedAt: Date.now() };
}

/** Of some kinds an author has one event, whatever its `d` tag says. */
function getReplaceableEventKey(pubkey: string, kind: number, d: string | undefined): string {
  return d === undefined || isReplaceableByAuthor(kind) ? pubkey : `${pubkey}:${d}`;
}

function findStoreName(kind: number): StoreName {
  const storeName = getStoreNameByKind(kind);
  if (!storeName) throw new Error("store name not found");
  return storeName;
}

/** The newest known event of each author, kind and `d` value; null for one that is known to be missing. */
export function createReplaceableEventStore(database: Database) {
  /** What can't be read counts as not stored, so that the relays are asked. */
  async function readEntry(pubkey: string, kind: number, d?: string): Promise<EventEntry | undefined> {
    const storeName = getStoreNameByKind(kind);
    if (!storeName) return undefined;
    const key = getReplaceableEventKey(pubkey, kind, d);
    const read = (store: IDBObjectStore): Promise<EventEntry | undefined> => answerTo(store.get(key));
    return database.read(storeName, read).catch(() => undefined);
  }

  async function getReplaceableEvent(
    pubkey: string,
    kind: number,
    d?: string,
  ): Promise<NostrEvent | null | undefined> {
    return (await readEntry(pubkey, kind, d))?.value;
  }

  return {
    getReplaceableEvent,

    getReplaceableEventByCoordinate(coordinate: string): Promise<NostrEvent | null | undefined> {
      const { kind, pubkey, identifier } = parseCoordinate(coordinate);
      const hasIdentifier = coordinate.split(":").length > 2;
      return getReplaceableEvent(pubkey, kind, hasIdentifier ? identifier : undefined);
    },

    /** Milliseconds since the stored version was last found or written; none when nothing is stored. */
    async getReplaceableEventAge(pubkey: string, kind: number, d?: string): Promise<number | undefined> {
      const entry = await readEntry(pubkey, kind, d);
      return entry && Math.abs(Date.now() - entry.addedAt);
    },

    /** Gives the newer of the two, which is the one that is now stored. */
    async putReplaceableEvent(event: NostrEvent): Promise<NostrEvent> {
      const storeName = findStoreName(event.kind);
      const key = getReplaceableEventKey(event.pubkey, event.kind, getFirstTagValue(event, "d"));
      try {
        return await database.write(storeName, async (store) => {
          const stored: EventEntry | undefined = await answerTo(store.get(key));
          if (stored?.value && stored.value.created_at >= event.created_at) {
            const isFoundAgain = stored.value.id === event.id;
            if (isFoundAgain && Math.abs(Date.now() - stored.addedAt) > FOUND_AGAIN_MS) {
              store.put(formatValue(key, event));
            }
            return stored.value;
          }
          store.put(formatValue(key, event));
          return event;
        });
      } catch {
        // The relays have it.
        return event;
      }
    },

    /** Forgets this version and those before it. */
    async deleteReplaceableEvent(event: NostrEvent): Promise<void> {
      const key = getReplaceableEventKey(event.pubkey, event.kind, getFirstTagValue(event, "d"));
      await database.write(findStoreName(event.kind), async (store) => {
        const stored: EventEntry | undefined = await answerTo(store.get(key));
        if (stored?.value && stored.value.created_at <= event.created_at) store.delete(key);
      });
    },

    /** Stores many at once, unless anything is stored of their authors. */
    async putRelayLists(events: NostrEvent[]): Promise<void> {
      await database.write(StoreName.RELAY_LIST_EVENTS, async (store) => {
        const keys: IDBValidKey[] = await answerTo(store.getAllKeys());
        const known = new Set(keys);
        for (const event of events) {
          if (!known.has(event.pubkey)) store.put(formatValue(event.pubkey, event));
        }
      });
    },

    /** Notes that there is none, unless anything is stored; gives what is stored now. */
    async putNullReplaceableEvent(pubkey: string, kind: number, d?: string): Promise<NostrEvent | null> {
      const key = getReplaceableEventKey(pubkey, kind, d);
      return database.write(findStoreName(kind), async (store) => {
        const stored: EventEntry | undefined = await answerTo(store.get(key));
        if (stored) return stored.value;
        store.put(formatValue(key, null));
        return null;
      });
    },

    /** One entry for each public key: the event, null, or undefined when nothing is stored. */
    async getManyReplaceableEvents(
      pubkeys: string[],
      kind: number,
    ): Promise<(NostrEvent | null | undefined)[]> {
      const storeName = findStoreName(kind);
      if (pubkeys.length === 0) return [];
      const read = (store: IDBObjectStore) =>
        Promise.all(
          pubkeys.map(async (pubkey) => {
            const entry: EventEntry | undefined = await answerTo(store.get(pubkey)).catch(() => undefined);
            return entry?.value;
          }),
        );
      return database.read(storeName, read).catch(() => pubkeys.map(() => undefined));
    },

    /** Reads bit by bit, so that others get their turn. */
    async iterateProfileEvents(callback: (event: NostrEvent) => void): Promise<void> {
      let last: string | undefined;
      do {
        const range = last === undefined ? null : IDBKeyRange.lowerBound(last, true);
        const read = (store: IDBObjectStore): Promise<EventEntry[]> =>
          answerTo(store.getAll(range, PROFILES_PER_READ));
        const entries = await database.read(StoreName.PROFILE_EVENTS, read).catch(() => []);
        last = entries.at(-1)?.key;
        for (const { key, value } of entries) {
          try {
            if (value) callback(value);
          } catch (error) {
            console.warn("[database] a stored profile was left out:", key, error);
          }
        }
      } while (last !== undefined);
    },
  };
}
