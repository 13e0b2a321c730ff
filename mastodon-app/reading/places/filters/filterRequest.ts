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
  /** What the server holds of it after a try that failed, as far as is known */
  firstTry?: Filter;
  /** New keywords that went out with that try */
  tried?: readonly string[];
}

type KeywordChange = { id?: string; keyword?: string; wholeWord?: boolean; _destroy?: true };

/** An expired filter keeps its moment: without one it would be active again for ever. */
function getExpiresIn(expiry: string, filter: Filter | undefined, nowMs: number): number | null {
  if (expiry !== "") return Number(expiry) || null;
  return filter?.expiresAt ? Math.floor((Date.parse(filter.expiresAt) - nowMs) / 1000) : null;
}

/** What is sent to make a filter, or to change the given one. */
export function createFilterRequest(input: FilterInput, filter: Filter | undefined, nowMs: number) {
  const { rows, removedIds, firstTry, tried = [] } = input;
  const saved = firstTry?.keywords ?? [];
  // A server refuses everything when one of the ids isn't there any more.
  const isThere = (id: string) => !firstTry || saved.some((one) => one.id === id);
  const added = saved.filter(({ id }) => !rows.some((row) => row.id === id));
  const kept = rows.map(({ id: known, keyword, wholeWord }): KeywordChange => {
    const id = known && isThere(known) ? known : added.find((one) => one.keyword === keyword)?.id;
    return { ...(id && { id }), keyword, wholeWord };
  });
  const left = added.filter(
    ({ id, keyword }) => tried.includes(keyword) && !kept.some((one) => one.id === id),
  );
  const removed = [...removedIds.filter(isThere), ...left.map(({ id }) => id)];
  return {
    title: input.title,
    context: input.context,
    expiresIn: getExpiresIn(input.expiry, filter, nowMs),
    keywordsAttributes: [...kept, ...removed.map((id): KeywordChange => ({ id, _destroy: true }))],
    filterAction: input.filterAction,
  };
}
