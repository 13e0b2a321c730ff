import { type Filter, matchFilter } from "nostr-tools/filter";
import { isReplaceableKind } from "../events/coordinates.ts";
import { compareEvents } from "../events/eventOrder.ts";
import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import {
  chooseIndex,
  createStoredEvent,
  listRanges,
  SHORT_STRETCH,
  type StoredEvent,
  shortenStretch,
} from "./eventIndexes.ts";
import type { EventRecord } from "./records.ts";
import { StoreName } from "./stores.ts";

/**
 * Most questions are answered by the newest so many records, or by as many more. Of what is rarer than that there isn't
 * much, and it is read whole.
 */
const STRETCH_SIZES = [1000, 8000];
/** Who wants no more than that mostly finds it among the newest few. */
const FEW = 50;

/** So many are put in one go, so that a press doesn't wait for a whole page of a feed. */
const PUTS_PER_TURN = 20;

const toRecord = ({ event, relays }: StoredEvent): EventRecord => ({ event, relays });

/** Events of the last days. Those that a newer version can replace are kept elsewhere. */
export function createEventStore(database: Database) {
  /** What can't be read counts as not stored, so that the relays are asked. */
  function read<T>(work: (store: IDBObjectStore) => Promise<T>, nothing: T): Promise<T> {
    return database.read(StoreName.EVENTS, work).catch(() => nothing);
  }

  return {
    async putEvents(records: EventRecord[]): Promise<void> {
      const kept = records.filter(({ event }) => !isReplaceableKind(event.kind));
      if (kept.length === 0) return;
      await database.write(StoreName.EVENTS, async (store) => {
        for (const [index, record] of kept.entries()) {
          const putting = store.put(createStoredEvent(record));
          if (index % PUTS_PER_TURN === PUTS_PER_TURN - 1) await answerTo(putting);
        }
      });
    },

    async deleteEvent(id: string): Promise<void> {
      await database.write(StoreName.EVENTS, async (store) => void store.delete(id));
    },

    /** Newest first. */
    getEvents(filter: Filter): Promise<EventRecord[]> {
      const { since = 0, until = Number.MAX_SAFE_INTEGER, limit = Number.POSITIVE_INFINITY } = filter;
      return read(async (store) => {
        const found = new Map<string, EventRecord>();
        let readCount = 0;
        const stretchSizes = limit < Number.POSITIVE_INFINITY ? [...STRETCH_SIZES] : [];
        if (limit <= FEW) stretchSizes.unshift(SHORT_STRETCH);
        let to = until;
        while (to >= since && found.size < limit) {
          const rest = { from: since, to };
          const size = stretchSizes.shift();
          const stretch = size === undefined ? rest : await shortenStretch(store, rest, size);
          const choice = chooseIndex(filter, readCount, size);
          const index = store.index(choice[0]);
          const lists: StoredEvent[][] = await Promise.all(
            listRanges(choice, stretch).map((range) => answerTo(index.getAll(range))),
          );
          for (const record of lists.flat()) {
            readCount += 1;
            if (matchFilter(filter, record.event)) found.set(record.event.id, toRecord(record));
          }
          to = stretch.from - 1;
        }
        return [...found.values()].sort((a, b) => compareEvents(b.event, a.event)).slice(0, limit);
      }, []);
    },

    async getEventById(id: string): Promise<EventRecord | undefined> {
      const record: StoredEvent | undefined = await read((store) => answerTo(store.get(id)), undefined);
      return record && toRecord(record);
    },

    /** In the order of the ids, without those that are not stored. */
    getEventsByIds(ids: string[]): Promise<EventRecord[]> {
      if (ids.length === 0) return Promise.resolve([]);
      return read(async (store) => {
        const records: (StoredEvent | undefined)[] = await Promise.all(
          ids.map((id) => answerTo(store.get(id))),
        );
        return records.flatMap((record) => (record ? [toRecord(record)] : []));
      }, []);
    },
  };
}
