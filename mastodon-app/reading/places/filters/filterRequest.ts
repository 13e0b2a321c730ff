import type { mastodon } from "masto";

export type Filter = Omit<mastodon.v2.Filter, "filterAction"> & { filterAction: string };

/** A keyword as it stands in the editor; a new one has no id yet. */
export interface KeywordRow {
  key: string;
  id?: string;
  keyword: string;
  wholeWord: boolean;
}

export interface FilterInput {
  title: string;
  context: readonly string[];
  /** Seconds, or "" to keep the expiry as it is */
  expiry: string;
  filterAction: string | null;
  rows: readonly KeywordRow[];
  removedIds: readonly string[];
  /** What the server holds of it after a try whose answer was lost */
  firstTry?: Filter;
}

type KeywordChange = { id?: string; keyword?: string; wholeWord?: boolean; _destroy?: true };

/** An expired filter keeps its moment: without one it would be active again for ever. */
function getExpiresIn(expiry: string, filter: Filter | undefined, nowMs: number): number | null {
  if (expiry !== "") return Number(expiry) || null;
  return filter?.expiresAt ? Math.floor((Date.parse(filter.expiresAt) - nowMs) / 1000) : null;
}

/** What is sent to make a filter, or to change the given one. */
export function createFilterRequest(input: FilterInput, filter: Filter | undefined, nowMs: number) {
  const saved = new Map(input.firstTry?.keywords.map(({ keyword, id }) => [keyword, id]));
  const keywordsAttributes: KeywordChange[] = [
    ...input.rows.map(({ id: known, keyword, wholeWord }) => {
      const id = known ?? saved.get(keyword);
      return { ...(id && { id }), keyword, wholeWord };
    }),
    ...input.removedIds.map((id) => ({ id, _destroy: true as const })),
  ];
  return {
    title: input.title,
    context: input.context,
    expiresIn: getExpiresIn(input.expiry, filter, nowMs),
    keywordsAttributes,
    filterAction: input.filterAction,
  };
}
