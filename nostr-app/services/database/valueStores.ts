/*
 * Keeps decrypted texts, relay descriptions and the favourite relays of followings in the
 * database, through one generic pair of `put` and `get`. Each value is wrapped with its key and
 * the time of writing, and a later one replaces it. A failed read looks like a missing value,
 * whereas a failed write reaches the caller.
 */
import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { CachedValueRecord, FavoriteRelays, RelayInfoRecord } from "./records.ts";
import { formatValue } from "./replaceableEventStore.ts";
import { StoreName } from "./stores.ts";

/** Things that were asked for once, by the key under which they were asked for. */
export function createValueStores(database: Database) {
  async function put<T>(storeName: StoreName, key: string, value: T): Promise<void> {
    await database.write(storeName, async (store) => answerTo(store.put(formatValue(key, value))));
  }

  /** What can't be read counts as not stored. */
  async function get<T>(storeName: StoreName, key: string): Promise<T | undefined> {
    const read = (store: IDBObjectStore): Promise<CachedValueRecord<T> | undefined> =>
      answerTo(store.get(key));
    // A stored null also comes out as undefined, so callers can't tell it from nothing stored.
    return (await database.read(storeName, read).catch(() => undefined))?.value ?? undefined;
  }

  return {
    putDecryptedContent: (eventId: string, text: string) => put(StoreName.DECRYPTED_CONTENTS, eventId, text),
    getDecryptedContent: (eventId: string) => get<string>(StoreName.DECRYPTED_CONTENTS, eventId),

    putFollowingFavoriteRelays: (pubkey: string, relays: FavoriteRelays) =>
      put(StoreName.FOLLOWING_FAVORITE_RELAYS, pubkey, relays),
    getFollowingFavoriteRelays: (pubkey: string) =>
      get<FavoriteRelays>(StoreName.FOLLOWING_FAVORITE_RELAYS, pubkey),

    // Filed under the address exactly as asked for: the same relay with and without a final slash
    // makes two records.
    putRelayInfo: (info: RelayInfoRecord) => put(StoreName.RELAY_INFOS, info.url, info),
    getRelayInfo: (url: string) => get<RelayInfoRecord>(StoreName.RELAY_INFOS, url),
  };
}
