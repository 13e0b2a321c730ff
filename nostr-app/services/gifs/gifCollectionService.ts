/*
 * Keeps favourite and recent GIFs in two atoms of jotai's default store and writes each change
 * through to the database. Both changing methods wait for the one shared load, set the atom and
 * only then start the write without waiting for it, so a failed write leaves the list as it was
 * set. The reading methods don't wait: until `hydrate` has ended they may see empty lists. The
 * atoms belong to the module, so each service made here works on the same lists.
 */
import { atom, getDefaultStore } from "jotai";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import type { GifRecord } from "../database/records.ts";
import { indexedDbService } from "../singletons.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import type { GifItem } from "./klipyService.ts";

const MAX_RECENT_GIFS = 50;

/** The one added last comes first. */
export const favoriteGifsAtom = atom<GifRecord[]>([]);
export const recentGifsAtom = atom<GifRecord[]>([]);

type GifDatabase = Pick<
  IndexedDbService,
  "getAllFavoriteGifs" | "getAllRecentGifs" | "putFavoriteGif" | "deleteFavoriteGif" | "putRecentGif"
>;

const createRecord = ({ id, url, width, height, description }: GifItem): GifRecord => ({
  id,
  url,
  width,
  height,
  description,
  addedAt: Date.now(),
});

/** The user's favourite GIFs, and those used last on this device. What can't be stored holds until the page ends. */
export function createGifCollectionService(database: GifDatabase) {
  const atoms = getDefaultStore();
  const getFavorites = () => atoms.get(favoriteGifsAtom);
  const getRecents = () => atoms.get(recentGifsAtom);
  const isFavorite = (id: string) => getFavorites().some((gif) => gif.id === id);
  let loading: Promise<void> | undefined;

  async function load(): Promise<void> {
    try {
      const [favorites, recents] = await Promise.all([
        database.getAllFavoriteGifs(),
        database.getAllRecentGifs(),
      ]);
      // Neither list is set when one of the two reads fails. The error ends here, so that later
      // changes go on with what the atoms hold.
      atoms.set(favoriteGifsAtom, favorites);
      atoms.set(recentGifsAtom, recents);
    } catch (error) {
      console.warn("[gifs] the stored ones can't be read:", error);
    }
  }

  /** Loads both lists once. */
  function hydrate(): Promise<void> {
    // Calls during the load get the same promise. A second load would overwrite what was added
    // since the first.
    loading ??= load();
    return loading;
  }

  return {
    hydrate,
    getFavorites,
    getRecents,
    isFavorite,

    /** Whether it is a favourite now. */
    async toggleFavorite(gif: GifItem): Promise<boolean> {
      await hydrate();
      // Nothing awaits between here and the `set`, so two quick calls can't both start from the
      // same old list.
      const others = getFavorites().filter(({ id }) => id !== gif.id);
      if (isFavorite(gif.id)) {
        atoms.set(favoriteGifsAtom, others);
        fireAndForget(() => database.deleteFavoriteGif(gif.id));
        return false;
      }
      const record = createRecord(gif);
      atoms.set(favoriteGifsAtom, [record, ...others]);
      fireAndForget(() => database.putFavoriteGif(record));
      return true;
    },

    async addRecent(gif: GifItem): Promise<void> {
      await hydrate();
      const record = createRecord(gif);
      const others = getRecents().filter(({ id }) => id !== gif.id);
      // A new one on top of 50 makes 51, and the last falls off.
      atoms.set(recentGifsAtom, [record, ...others].slice(0, MAX_RECENT_GIFS));
      fireAndForget(() => database.putRecentGif(record, MAX_RECENT_GIFS));
    },
  };
}

export const gifCollectionService = createGifCollectionService(indexedDbService);
