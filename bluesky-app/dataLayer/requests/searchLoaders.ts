import type { Signal } from "../../core/signals.ts";
import { writePageToCollection } from "./collections.ts";
import type { PostLoaderDeps } from "./deps.ts";
import type { PostSort } from "./feedLoaders.ts";

export interface SearchOptions {
  limit?: number;
  /** Of the page to add; empty for a new search. */
  cursor?: string;
}

type SizeOption = Pick<SearchOptions, "limit">;
type RequestTime = Signal.State<number | null>;

let lastStartMs = 0;

/** Notes when the newest search of its kind began; the answer tells whether that is still this one. */
function beginSearch($latestTime: RequestTime): () => boolean {
  // What was typed while this code was on its way begins all at once.
  const startedAtMs = Math.max(Date.now(), lastStartMs + 1);
  lastStartMs = startedAtMs;
  $latestTime.set(startedAtMs);
  return () => $latestTime.get() === startedAtMs;
}

/** An empty query clears the results, and with the time also every answer that is still on its way. */
function clearSearch($latestTime: RequestTime, $results: { set(value: null): void }): void {
  $latestTime.set(null);
  $results.set(null);
}

/** Pages are counted from the newest find, so what was found meanwhile pushes listed ones into the next page. */
const placeOf = (cursor: string) => ({ requestCursor: cursor, overwrite: cursor === "" });

type TypeaheadKind = "chatRecipient" | "search" | "sidebar";

/** What the search fields and the GIF picker find. */
export function createSearchLoaders(deps: PostLoaderDeps) {
  const { api, dataStore, requireLabelers, _storePostsWithParents } = deps;
  /** What the results that are shown were found for. */
  const shownQueries = new Map<object, string>();

  /** The same search once more leaves what it found in place until the new answer is there. */
  function clearOthers($results: { set(value: null): void }, query: string, cursor: string): void {
    if (cursor || shownQueries.get($results) === query) return;
    shownQueries.set($results, query);
    $results.set(null);
  }

  async function loadProfileSearch(
    query: string,
    { limit = 10, cursor = "" }: SearchOptions = {},
  ): Promise<void> {
    const { $profileSearchResults: $results, $latestProfileSearchRequestTime: $latestTime } = dataStore;
    if (!query) return clearSearch($latestTime, $results);
    clearOthers($results, query, cursor);
    const isLatest = beginSearch($latestTime);
    const labelers = await requireLabelers();
    const answer = await api.searchProfiles(query, { limit, cursor, labelers });
    if (!isLatest()) return;
    dataStore.setProfiles(answer.actors);
    writePageToCollection($results, "actors", answer, { ...placeOf(cursor), dedupeBy: "did" });
  }

  function typeaheadSignals(kind: TypeaheadKind) {
    switch (kind) {
      case "chatRecipient":
        return {
          $results: dataStore.$chatRecipientSearchResults,
          $latestTime: dataStore.$latestChatRecipientSearchRequestTime,
        };
      case "search":
        return {
          $results: dataStore.$searchTypeaheadResults,
          $latestTime: dataStore.$latestSearchTypeaheadRequestTime,
        };
      case "sidebar":
        return {
          $results: dataStore.$sidebarSearchTypeaheadResults,
          $latestTime: dataStore.$latestSidebarSearchTypeaheadRequestTime,
        };
    }
  }

  /** Leaves the suggestions for the letters before in place until the new ones arrive. */
  async function _loadProfileTypeahead(kind: TypeaheadKind, query: string, limit: number): Promise<void> {
    const { $results, $latestTime } = typeaheadSignals(kind);
    if (!query) return clearSearch($latestTime, $results);
    const isLatest = beginSearch($latestTime);
    const labelers = await requireLabelers();
    const answer = await api.searchProfilesTypeahead(query, { limit, labelers });
    if (!isLatest()) return;
    dataStore.setProfiles(answer.actors);
    $results.set(answer);
  }

  async function _loadPostSearch(
    sort: PostSort,
    query: string,
    { limit = 25, cursor = "" }: SearchOptions = {},
  ): Promise<void> {
    const [$results, $latestTime] =
      sort === "top"
        ? [dataStore.$postSearchResultsTop, dataStore.$latestPostSearchRequestTimeTop]
        : [dataStore.$postSearchResultsLatest, dataStore.$latestPostSearchRequestTimeLatest];
    if (!query) return clearSearch($latestTime, $results);
    clearOthers($results, query, cursor);
    const isLatest = beginSearch($latestTime);
    const labelers = await requireLabelers();
    const answer = await api.searchPosts(query, { limit, sort, cursor, labelers });
    if (!isLatest()) return;
    await _storePostsWithParents(answer.posts, labelers);
    if (!isLatest()) return;
    writePageToCollection($results, "posts", answer, { ...placeOf(cursor), dedupeBy: "uri" });
  }

  async function loadFeedSearch(
    query: string,
    { limit = 15, cursor = "" }: SearchOptions = {},
  ): Promise<void> {
    const { $feedSearchResults: $results, $latestFeedSearchRequestTime: $latestTime } = dataStore;
    if (!query) return clearSearch($latestTime, $results);
    clearOthers($results, query, cursor);
    const isLatest = beginSearch($latestTime);
    const answer = await api.searchFeedGenerators(query, { limit, cursor });
    if (!isLatest()) return;
    for (const generator of answer.feeds) dataStore.$feedGenerators.set(generator.uri, generator);
    writePageToCollection($results, "feeds", answer, { ...placeOf(cursor), dedupeBy: "uri" });
  }

  /** Without a query: the GIFs that the service features. */
  async function loadGifs(query: string, { limit = 30, cursor = "" }: SearchOptions = {}): Promise<void> {
    const { $gifResults } = dataStore;
    if (!cursor) $gifResults.set(null);
    const isLatest = beginSearch(dataStore.$latestGifRequestTime);
    const answer = await (query
      ? api.searchGifs(query, { limit, cursor })
      : api.getFeaturedGifs({ limit, cursor }));
    if (!isLatest()) return;
    const gifs = answer.results ?? [];
    const shownIds = new Set($gifResults.get()?.gifs.map((gif) => gif.id));
    const bringsNew = gifs.some((gif) => !shownIds.has(gif.id));
    const next = String(answer.next ?? "");
    // The service goes round in circles at its end instead of saying so.
    const isLastPage = next === "0" || (cursor !== "" && !bringsNew);
    writePageToCollection(
      $gifResults,
      "gifs",
      { gifs, cursor: isLastPage ? "" : next },
      { requestCursor: cursor, dedupeBy: "id" },
    );
  }

  return {
    loadProfileSearch,
    async loadChatRecipientSearch(query: string, { limit = 12 }: SizeOption = {}): Promise<void> {
      await _loadProfileTypeahead("chatRecipient", query, limit);
    },
    async loadSearchTypeahead(query: string, { limit = 8 }: SizeOption = {}): Promise<void> {
      await _loadProfileTypeahead("search", query, limit);
    },
    async loadSidebarSearchTypeahead(query: string, { limit = 8 }: SizeOption = {}): Promise<void> {
      await _loadProfileTypeahead("sidebar", query, limit);
    },
    async loadPostSearchTop(query: string, options: SearchOptions = {}): Promise<void> {
      await _loadPostSearch("top", query, options);
    },
    async loadPostSearchLatest(query: string, options: SearchOptions = {}): Promise<void> {
      await _loadPostSearch("latest", query, options);
    },
    loadFeedSearch,
    loadGifs,
  };
}
