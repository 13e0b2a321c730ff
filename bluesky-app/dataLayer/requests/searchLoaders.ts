import type { Signal } from "../../signals.ts";
import type { Requests } from "../requests.ts";
import { writePageToCollection } from "./collections.ts";
import type { PostSort } from "./feedLoaders.ts";
import { storePostsWithParents } from "./postLoaders.ts";

export interface SearchOptions {
  limit?: number;
  /** Of the page to add; empty for a new search. */
  cursor?: string;
}

type RequestTime = Signal.State<number | null>;

/** Notes when the newest search of its kind began; the answer tells whether that is still this one. */
function beginSearch($latestTime: RequestTime): () => boolean {
  const startedAtMs = Date.now();
  $latestTime.set(startedAtMs);
  return () => $latestTime.get() === startedAtMs;
}

/** An empty query clears the results, and with the time also every answer that is still on its way. */
function clearSearch($latestTime: RequestTime, $results: { set(value: null): void }): void {
  $latestTime.set(null);
  $results.set(null);
}

export async function loadProfileSearch(
  requests: Requests,
  query: string,
  { limit = 10, cursor = "" }: SearchOptions,
): Promise<void> {
  const { api, dataStore } = requests;
  const { $profileSearchResults: $results, $latestProfileSearchRequestTime: $latestTime } = dataStore;
  if (!query) return clearSearch($latestTime, $results);
  if (!cursor) $results.set(null);
  const isLatest = beginSearch($latestTime);
  const labelers = await requests.requireLabelers();
  const answer = await api.searchProfiles(query, { limit, cursor, labelers });
  if (!isLatest()) return;
  dataStore.setProfiles(answer.actors);
  const shown = cursor ? ($results.get()?.actors ?? []) : [];
  $results.set({ ...answer, actors: [...shown, ...answer.actors] });
}

export type TypeaheadKind = "chatRecipient" | "search" | "sidebar";

function typeaheadSignals({ dataStore }: Requests, kind: TypeaheadKind) {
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
export async function loadProfileTypeahead(
  requests: Requests,
  kind: TypeaheadKind,
  query: string,
  limit: number,
): Promise<void> {
  const { $results, $latestTime } = typeaheadSignals(requests, kind);
  if (!query) return clearSearch($latestTime, $results);
  const isLatest = beginSearch($latestTime);
  const labelers = await requests.requireLabelers();
  const answer = await requests.api.searchProfilesTypeahead(query, { limit, labelers });
  if (!isLatest()) return;
  requests.dataStore.setProfiles(answer.actors);
  $results.set(answer);
}

export async function loadPostSearch(
  requests: Requests,
  sort: PostSort,
  query: string,
  { limit = 25, cursor = "" }: SearchOptions,
): Promise<void> {
  const { api, dataStore } = requests;
  const [$results, $latestTime] =
    sort === "top"
      ? [dataStore.$postSearchResultsTop, dataStore.$latestPostSearchRequestTimeTop]
      : [dataStore.$postSearchResultsLatest, dataStore.$latestPostSearchRequestTimeLatest];
  if (!query) return clearSearch($latestTime, $results);
  if (!cursor) $results.set(null);
  const isLatest = beginSearch($latestTime);
  const labelers = await requests.requireLabelers();
  const answer = await api.searchPosts(query, { limit, sort, cursor, labelers });
  if (!isLatest()) return;
  await storePostsWithParents(requests, answer.posts, labelers);
  if (!isLatest()) return;
  const shown = cursor ? ($results.get()?.posts ?? []) : [];
  $results.set({ posts: [...shown, ...answer.posts], cursor: answer.cursor });
}

export async function loadFeedSearch(
  { api, dataStore }: Requests,
  query: string,
  { limit = 15, cursor = "" }: SearchOptions,
): Promise<void> {
  const { $feedSearchResults: $results, $latestFeedSearchRequestTime: $latestTime } = dataStore;
  if (!query) return clearSearch($latestTime, $results);
  if (!cursor) $results.set(null);
  const isLatest = beginSearch($latestTime);
  const answer = await api.searchFeedGenerators(query, { limit, cursor });
  if (!isLatest()) return;
  for (const generator of answer.feeds) dataStore.$feedGenerators.set(generator.uri, generator);
  const shown = cursor ? ($results.get()?.feeds ?? []) : [];
  $results.set({ feeds: [...shown, ...answer.feeds], cursor: answer.cursor });
}

/** Without a query: the GIFs that the service features. */
export async function loadGifs(
  { api, dataStore }: Requests,
  query: string,
  { limit = 30, cursor = "" }: SearchOptions,
): Promise<void> {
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
