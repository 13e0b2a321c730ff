/*
 * Fetches GIFs page by page and keeps the list, the next page and the state of loading in one
 * object. A new query or language starts a new list after a short pause; loadMore adds to the
 * present one. Both go through the same LatestRun, so an answer that has been overtaken is
 * dropped. After a failure the hook tries again by itself.
 */
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { type GifItem, type GifSearchResult, klipyService } from "../../services/gifs/klipyService.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

const PAGE_SIZE = 24;
const TYPING_PAUSE_MS = 300;
const RETRY_AFTER_MS = 10_000;

interface RemoteGifs {
  items: GifItem[];
  nextPage: number | undefined;
  isLoading: boolean;
  hasFailed: boolean;
}
const NOTHING: RemoteGifs = { items: [], nextPage: undefined, isLoading: false, hasFailed: false };

/** GIFs of the search service: those for a query, the popular ones for null, and none without either. */
export function useRemoteGifs(query: string | null | undefined) {
  const locale = useSyncExternalStore(listenLanguage, getLanguage);
  const [runs] = useState(() => new LatestRun());
  const [gifs, setGifs] = useState(NOTHING);
  // Counted up to make the first effect run again with the same query.
  const [attempt, setAttempt] = useState(0);

  function fetchPage(page?: number): Promise<GifSearchResult> {
    const options = { limit: PAGE_SIZE, locale, page };
    return query ? klipyService.search(query, options) : klipyService.trending(options);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page is asked for with the same two
  useEffect(() => {
    // A page of another list that is still on its way isn't wanted any more.
    const forget = () => void runs.run(async () => {});
    if (query === undefined || query === "") {
      setGifs(NOTHING);
      return;
    }
    // The old GIFs stay until the new ones come, but without their next page, so that nobody can
    // add to a list that is about to go.
    setGifs((current) => ({ ...current, nextPage: undefined, isLoading: true, hasFailed: false }));
    const load = async () => {
      try {
        const result = await runs.run(() => fetchPage());
        if (result) setGifs({ ...NOTHING, items: result.items, nextPage: result.nextPage });
      } catch {
        setGifs({ ...NOTHING, hasFailed: true });
      }
    };
    // Typing "c", "ca" and "cat" with less than 300 ms between them sends one request, for "cat".
    // The popular ones follow no typing and needn't wait.
    const timer = setTimeout(load, query === null ? 0 : TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      forget();
    };
  }, [query, locale, runs, attempt]);

  // Services may repeat a GIF on the next page, and ids serve as keys in the grid, so known ones
  // are left out: 24 present and 24 new with 2 known make 46. A failure keeps the list and its
  // nextPage, and the same page can be asked for again.
  async function loadMore(): Promise<void> {
    const { nextPage } = gifs;
    if (gifs.isLoading || nextPage === undefined) return;
    setGifs({ ...gifs, isLoading: true, hasFailed: false });
    try {
      const result = await runs.run(() => fetchPage(nextPage));
      if (!result) return;
      const known = new Set(gifs.items.map(({ id }) => id));
      const items = [...gifs.items, ...result.items.filter(({ id }) => !known.has(id))];
      setGifs({ ...NOTHING, items, nextPage: result.nextPage });
    } catch {
      setGifs({ ...gifs, isLoading: false, hasFailed: true });
    }
  }

  // With GIFs in the list only the next page was missing. Without any the first page failed, and
  // the whole list is asked for anew.
  const goOn = useEffectEvent(() => {
    if (gifs.items.length > 0) loadMore();
    else setAttempt(attempt + 1);
  });
  // Whoever has reached the end of the list can't scroll on to ask again.
  useEffect(() => {
    // A new try sets hasFailed to false and another failure sets it to true, which starts the wait
    // again. The cleanup ends a wait that is no longer needed.
    if (!gifs.hasFailed) return;
    const waiting = new AbortController();
    void untilOnline(RETRY_AFTER_MS, waiting.signal).then(() => waiting.signal.aborted || goOn());
    return () => waiting.abort();
  }, [gifs.hasFailed]);

  // Without a next page there is no loadMore, and the grid then leaves out its end marker.
  return { ...gifs, loadMore: gifs.nextPage === undefined ? undefined : loadMore };
}
