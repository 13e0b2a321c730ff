/*
 * Keeps up to ten searches of the current account in its storage, newest first. Adding and
 * removing read the stored entries, leave out the matching one and write the whole list back,
 * which also drops damaged entries.
 */
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";

export interface SearchEntry {
  query: string;
  /** What was searched for, such as "accounts"; null for everything */
  queryType: string | null;
  timestamp: number;
}

const KEY = "searchHistory";
const MAX_ENTRIES = 10;

const isEntry = (value: unknown): value is SearchEntry => isRecord(value) && typeof value.query === "string";

/** What the current account has searched for, newest first. */
export function getSearchHistory(limit?: number): SearchEntry[] {
  const entries = store.account.get(KEY, Array.isArray) ?? [];
  // Filtered before it is cut, so damaged entries don't use up the limit; without a limit all are
  // given.
  return entries.filter(isEntry).slice(0, limit);
}

export function addToSearchHistory(query: string, queryType: string | null = null): void {
  const trimmed = query.trim();
  if (!trimmed) return;
  // Query and type together make an entry: "cats" for accounts and "cats" for everything both
  // stay, while a repeated search moves to the front.
  const others = getSearchHistory().filter(
    (entry) => entry.query !== trimmed || entry.queryType !== queryType,
  );
  store.account.set(
    KEY,
    [{ query: trimmed, queryType, timestamp: Date.now() }, ...others].slice(0, MAX_ENTRIES),
  );
}

export function removeFromSearchHistory(query: string, queryType: string | null = null): void {
  store.account.set(
    KEY,
    getSearchHistory().filter((entry) => entry.query !== query || entry.queryType !== queryType),
  );
}

export function clearSearchHistory(): void {
  store.account.set(KEY, []);
}
