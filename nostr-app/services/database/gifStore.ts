/*
 * Keeps favourite and recent GIFs in two stores, both read through their index over the time of
 * adding. Favourites stay until they are deleted, while each new recent GIF also trims its store
 * within the same write.
 */
import { answerTo } from "../util/answerTo.ts";
import type { Database } from "./database.ts";
import type { GifRecord } from "./records.ts";
import { StoreName } from "./stores.ts";

export function createGifStore(database: Database) {
  /** The one added last comes first. */
  async function getAll(storeName: StoreName): Promise<GifRecord[]> {
    const records: GifRecord[] = await database.read(storeName, (store) =>
      answerTo(store.index("addedAtIndex").getAll()),
    );
    // The index lists the oldest first.
    return records.reverse();
  }

  return {
    async putFavoriteGif(gif: GifRecord): Promise<void> {
      await database.write(StoreName.FAVORITE_GIFS, (store) => answerTo(store.put(gif)));
    },
    async deleteFavoriteGif(id: string): Promise<void> {
      await database.write(StoreName.FAVORITE_GIFS, (store) => answerTo(store.delete(id)));
    },
    getAllFavoriteGifs: () => getAll(StoreName.FAVORITE_GIFS),

    /** Keeps at most `maximum`, without the oldest. */
    async putRecentGif(gif: GifRecord, maximum: number): Promise<void> {
      await database.write(StoreName.RECENT_GIFS, async (store) => {
        await answerTo(store.put(gif));
        const ids = await answerTo(store.index("addedAtIndex").getAllKeys());
        // With 5 ids and a maximum of 3, the first 2 go. Without the 0, 2 ids would give `slice(0,
        // -1)` and lose one needlessly.
        for (const id of ids.slice(0, Math.max(ids.length - maximum, 0))) store.delete(id);
      });
    },
    getAllRecentGifs: () => getAll(StoreName.RECENT_GIFS),
  };
}
