import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { CachedValueRecord } from "./records.ts";
import { StoreName } from "./stores.ts";

const DAY_MS = 24 * 60 * 60 * 1000;
const EVENT_DAYS = 5;

/** What is not named here is kept. */
const DAYS_BY_STORE: [name: StoreName, days: number][] = [
  [StoreName.PROFILE_EVENTS, 30],
  [StoreName.RELAY_LIST_EVENTS, 30],
  [StoreName.FOLLOW_LIST_EVENTS, 30],
  [StoreName.BLOSSOM_SERVER_LIST_EVENTS, 30],
  [StoreName.RELAY_INFOS, 30],
  [StoreName.PIN_LIST_EVENTS, 30],
  [StoreName.USER_EMOJI_LIST_EVENTS, 7],
  [StoreName.EMOJI_SET_EVENTS, 7],
];

/** Others wait while a transaction runs, so each takes a few records only. */
const SLICE_SIZE = 500;

/** Forgets what has grown old, but nothing that an account of this device has written: the relays may have lost it. */
export function createCleanUp(database: Database) {
  async function deleteEvents(range: IDBKeyRange): Promise<void> {
    let deleted: number;
    do {
      deleted = await database.write(StoreName.EVENTS, async (store) => {
        const ids = await answerTo(store.index("createdAtIndex").getAllKeys(range, SLICE_SIZE));
        for (const id of ids) store.delete(id);
        return ids.length;
      });
    } while (deleted === SLICE_SIZE);
  }

  async function deleteOldEvents(): Promise<void> {
    const inDays = (days: number) => Math.floor((Date.now() + days * DAY_MS) / 1000);
    await deleteEvents(IDBKeyRange.upperBound(inDays(-EVENT_DAYS)));
    // Strangers write any date. One that is far ahead would never grow old.
    await deleteEvents(IDBKeyRange.lowerBound(inDays(EVENT_DAYS)));
  }

  async function deleteOldValues(
    storeName: StoreName,
    days: number,
    ownPubkeys: ReadonlySet<string>,
  ): Promise<void> {
    // Sets are kept under the public key and their own name.
    const isOwn = (key: string) => ownPubkeys.has(key.split(":", 1)[0] ?? key);
    const addedBeforeMs = Date.now() - days * DAY_MS;
    let last: string | undefined;
    do {
      const range = last === undefined ? null : IDBKeyRange.lowerBound(last, true);
      last = await database.write(storeName, async (store) => {
        const records: CachedValueRecord<unknown>[] = await answerTo(store.getAll(range, SLICE_SIZE));
        for (const { key, addedAt } of records) {
          if (addedAt < addedBeforeMs && !isOwn(key)) store.delete(key);
        }
        return records.at(-1)?.key;
      });
    } while (last !== undefined);
  }

  return {
    async cleanUpOldEvents(): Promise<void> {
      await deleteOldEvents().catch((error: unknown) =>
        console.error("Failed to clean up old events:", error),
      );
    },
    async cleanUp(ownPubkeys: readonly string[]): Promise<void> {
      const kept = new Set(ownPubkeys);
      for (const [storeName, days] of DAYS_BY_STORE) {
        await deleteOldValues(storeName, days, kept).catch(() => {});
      }
    },
  };
}
