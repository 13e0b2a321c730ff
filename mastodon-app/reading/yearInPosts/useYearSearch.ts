/*
 * Holds the search of a year: the query, its matches, whether the field is open, and the sorting.
 * The index is made anew for each set of posts, and matches follow from index and query. Each
 * change of the query passes through `change`, which keeps the sorting to one that fits.
 */
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { NO_POSTS } from "./useYear.ts";
import type { YearSorting } from "./YearResults.tsx";
import type { YearSearchFieldHandle } from "./YearSearchField.tsx";
import type { YearPost } from "./yearArchive.ts";
import { YearIndex } from "./yearIndex.ts";
import type { SortKey } from "./yearPosts.ts";

const FOCUS_DELAY_MS = 100;
const BY_DATE: YearSorting = { key: "createdAt", order: "asc" };
const BY_RELEVANCE: YearSorting = { key: "relevance", order: "asc" };
const SEARCH_SORTS: readonly SortKey[] = ["relevance", "createdAt"];

/** The posts that fit a search; nothing before the index is ready */
function useFound(posts: readonly YearPost[], query: string): readonly YearPost[] | undefined {
  const [index, setIndex] = useState<YearIndex>();
  useEffect(() => {
    // Matches from the posts before must not show while the new index is being made.
    setIndex(undefined);
    if (posts.length === 0) return;
    const owner = new AbortController();
    void YearIndex.create(posts, owner.signal).then((created) => created && setIndex(created));
    // Stops work on an index whose posts have been replaced or whose page is gone.
    return () => owner.abort();
  }, [posts]);
  // Undefined means the index isn't ready; an empty query gives the same empty list each time, so
  // nothing that depends on it runs again.
  return useMemo(() => (query ? index?.search(query) : NO_POSTS), [index, query]);
}

/** The search in a year, with the order that goes with it */
export function useYearSearch(posts: readonly YearPost[], kept?: { query: string; sorting: YearSorting }) {
  const field = useRef<YearSearchFieldHandle>(null);
  const [query, setQuery] = useState(kept?.query ?? "");
  const [isSearching, setSearching] = useState(Boolean(query));
  const [sorting, setSorting] = useState(kept?.sorting ?? BY_DATE);
  const found = useFound(posts, query);

  function change(next: string) {
    setQuery(next);
    // A month sorted by likes turns to relevance when a search begins; sorting by date stays.
    // Clearing the query turns relevance, which means nothing without one, back to date.
    if (next && !SEARCH_SORTS.includes(sorting.key)) setSorting(BY_RELEVANCE);
    if (!next && sorting.key === "relevance") setSorting(BY_DATE);
  }

  function open() {
    if (isSearching) field.current?.focus();
    else {
      setSearching(true);
      // The field may not be there until the new state is rendered, so focusing waits.
      setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
    }
  }

  function close() {
    setSearching(false);
    change("");
  }

  /** An empty field gives way to the title. */
  function leave() {
    if (!query) setSearching(false);
  }

  return { field, query, found, sorting, setSorting, isSearching, open, close, leave, change };
}

export type YearSearch = ReturnType<typeof useYearSearch>;
