import { PlacePaginator } from "../../core/api/paginator.ts";
import type { FetchedPage } from "./PagedList.ts";
import { Restartable } from "./Restartable.ts";

type ReadPage<Entry> = (params: { limit: number }) => PromiseLike<{ headers: Headers; data: Entry[] }>;

/** Pages of a list that only the server can go on with, for those who want to know beforehand whether there is more. */
export function createPlacePages<Entry>(readPage: ReadPage<Entry>, limit: number) {
  const places = new Restartable(() => new PlacePaginator(readPage, { limit }));
  return (isFirst: boolean): Promise<FetchedPage<Entry>> =>
    places.read(isFirst, async (pages) => {
      const page = await pages.next();
      // Behind a full page there may be more even when the server names none.
      return { ...page, isLast: !pages.hasMore && page.value?.length !== limit };
    });
}
