import type { mastodon } from "masto";
import { useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import type { CardCollection } from "../../core/kit/collections/CollectionCard.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { LatestRun } from "../../core/util/latestRun.ts";

export type SearchType = "accounts" | "hashtags" | "statuses";

export interface SearchResults {
  accounts: readonly mastodon.v1.Account[];
  hashtags: readonly mastodon.v1.Tag[];
  collections: readonly CardCollection[];
  statuses: readonly mastodon.v1.Status[];
}

export interface SearchState {
  phase: "default" | "loading" | "error";
  /** Why the last search has failed */
  error?: unknown;
  results: SearchResults;
  relationships: Readonly<Record<string, Relationship>>;
  /** There may be more of the wanted type. */
  hasMore: boolean;
  offset: number;
}

const SHORT = 5;
const LONG = 40;

const NOTHING: SearchResults = { accounts: [], hashtags: [], collections: [], statuses: [] };
export const NO_SEARCH: SearchState = {
  phase: "default",
  results: NOTHING,
  relationships: {},
  hasMore: false,
  offset: 0,
};

/** On many servers hashtags have nothing but a name. */
function getId(item: object | undefined): unknown {
  if (!item) return undefined;
  return "id" in item ? item.id : "name" in item ? item.name : undefined;
}

/** Puts a further page under what is shown. A server that ignores the offset sends the first page again. */
export function addPage<Item extends object>(
  shown: readonly Item[],
  page: readonly Item[],
): { items: readonly Item[]; hasMore: boolean } {
  if (getId(page[0]) === getId(shown[0])) return { items: shown, hasMore: false };
  // What was found meanwhile has moved the others on.
  const known = new Set(shown.map(getId));
  return { items: [...shown, ...page.filter((item) => !known.has(getId(item)))], hasMore: page.length > 0 };
}

const cut = (results: SearchResults): SearchResults => ({
  accounts: results.accounts.slice(0, SHORT),
  hashtags: results.hashtags.slice(0, SHORT),
  collections: results.collections.slice(0, SHORT),
  statuses: results.statuses.slice(0, SHORT),
});

interface Search {
  query: string;
  type: SearchType | undefined;
  instance: string;
}

/** What a server finds, of all kinds or of one in pages. Only the newest search counts. */
export function useSearchRun({ query, type, instance }: Search, kept: SearchState | undefined) {
  const [state, setState] = useState<SearchState>(
    kept ?? { ...NO_SEARCH, phase: query ? "loading" : "default" },
  );
  const newest = useRef(state);
  const [runs] = useState(() => new LatestRun());
  const lastWasFirst = useRef(true);

  function change(changes: Partial<SearchState>) {
    newest.current = { ...newest.current, ...changes };
    setState(newest.current);
  }

  async function run(isFirst: boolean) {
    const { masto, authenticated } = clientApi({ instance });
    lastWasFirst.current = isFirst;
    const { results, offset } = newest.current;
    change({ phase: "loading", ...(isFirst && { offset: 0, ...(!type && { results: cut(results) }) }) });
    const params = {
      q: query,
      resolve: authenticated,
      limit: type ? LONG : SHORT,
      ...(type && { type }),
      // Many servers refuse it to visitors.
      ...(type && (authenticated || !isFirst) && { offset: isFirst ? 0 : offset }),
    };
    try {
      const answer = await runs.run(async () => masto.v2.search.list(params));
      if (!answer) return;
      const { accounts, hashtags, statuses, collections }: Partial<SearchResults> = answer;
      const found: SearchResults = {
        accounts: accounts ?? [],
        hashtags: hashtags ?? [],
        statuses: statuses ?? [],
        // Newer servers only
        collections: collections ?? [],
      };
      if (!type) change({ results: found, offset: 0, hasMore: false });
      else if (isFirst) {
        change({
          results: { ...NOTHING, [type]: found[type] },
          offset: LONG,
          hasMore: found[type].length >= (authenticated ? 1 : LONG),
        });
      } else {
        const shown = newest.current;
        const { items, hasMore } = addPage<object>(shown.results[type], found[type]);
        change({ results: { ...shown.results, [type]: items }, offset: shown.offset + LONG, hasMore });
      }
      change({ phase: "default" });
      await addRelationships(found.accounts);
    } catch (error) {
      change({ phase: "error", error });
    }
  }

  /** Only the user's own server can say how the user stands to its accounts. */
  async function addRelationships(accounts: readonly mastodon.v1.Account[]) {
    if (clientApi().instance !== instance || !clientApi().authenticated) return;
    const found = await fetchRelationships(accounts, newest.current.relationships);
    if (found) change({ relationships: { ...newest.current.relationships, ...found } });
  }

  /** What Back can find again: a further page that hasn't come is asked for anew. */
  const getKept = (): SearchState | undefined =>
    newest.current.phase === "default" || !lastWasFirst.current
      ? { ...newest.current, phase: "default" }
      : undefined;

  return { ...state, run, retry: () => run(lastWasFirst.current), getKept };
}
