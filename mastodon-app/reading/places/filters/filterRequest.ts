import type { mastodon } from "masto";
import { mergeChanges } from "../../../core/util/mergeChanges.ts";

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
  /** What the server holds of it now, as far as is known */
  present?: Filter;
  /** New keywords that went out with a try that failed */
  tried?: readonly string[];
}

type KeywordChange = { id?: string; keyword?: string; wholeWord?: boolean; _destroy?: true };

/** An expired filter keeps its moment: without one it would be active again for ever. */
function getExpiresIn(expiry: string, filter: Filter | undefined, nowMs: number): number | null {
  if (expiry !== "") return Number(expiry) || null;
  return filter?.expiresAt ? Math.floor((Date.parse(filter.expiresAt) - nowMs) / 1000) : null;
}

/** What is sent to make a filter, or to change the given one. What the user left alone stays as it is by now. */
export function createFilterRequest(input: FilterInput, filter: Filter | undefined, nowMs: number) {
  const { rows, removedIds, present, tried = [] } = input;
  const saved = present?.keywords ?? [];
  // A server refuses everything when one of the ids isn't there any more.
  const isThere = (id: string) => !present || saved.some((one) => one.id === id);
  const added = saved.filter(({ id }) => !rows.some((row) => row.id === id));
  const isUntouched = (row: KeywordRow) =>
    filter?.keywords.some(
      ({ id, keyword, wholeWord }) => id === row.id && keyword === row.keyword && wholeWord === row.wholeWord,
    );
  const kept = rows
    .filter((row) => !isUntouched(row))
    .map(({ id: known, keyword, wholeWord }): KeywordChange => {
      const id = known && isThere(known) ? known : added.find((one) => one.keyword === keyword)?.id;
      return { ...(id && { id }), keyword, wholeWord };
    });
  const left = added.filter(({ keyword }) => tried.includes(keyword)).map(({ id }) => id);
  const removed = [...new Set([...removedIds.filter(isThere), ...left])].filter(
    // A keyword that was removed and typed again stays.
    (id) => !kept.some((one) => one.id === id),
  );
  const { title, context, filterAction } = input;
  const wanted = { title, context, filterAction };
  return {
    ...(filter && present ? mergeChanges<typeof wanted>(wanted, filter, present) : wanted),
    expiresIn: getExpiresIn(input.expiry, present ?? filter, nowMs),
    keywordsAttributes: [...kept, ...removed.map((id): KeywordChange => ({ id, _destroy: true }))],
  };
}
