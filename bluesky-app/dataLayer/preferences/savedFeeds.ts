import { generateTid } from "../../atproto.ts";
import type { PreferenceRecord, SavedFeed } from "../../wire.ts";
import { findPreference, type PreferenceOfType, SAVED_FEEDS_PREF_TYPE } from "./records.ts";

export type SavedFeedType = "timeline" | "feed" | "list";

function requireSavedFeeds(records: PreferenceRecord[]): PreferenceOfType<typeof SAVED_FEEDS_PREF_TYPE> {
  const preference = findPreference(records, SAVED_FEEDS_PREF_TYPE);
  if (!preference) throw new Error("Saved feeds preference not found");
  return preference;
}

export function pinFeed(records: PreferenceRecord[], uri: string, type: SavedFeedType): void {
  const { items } = requireSavedFeeds(records);
  const saved = items.find((item) => item.value === uri);
  if (saved) saved.pinned = true;
  else items.push({ id: generateTid(), value: uri, type, pinned: true });
}

export function unpinFeed(records: PreferenceRecord[], uri: string): void {
  const saved = requireSavedFeeds(records).items.find((item) => item.value === uri);
  if (saved) saved.pinned = false;
}

/** Pins exactly the items with these values and puts them first, in this order. */
export function setPinnedItems(records: PreferenceRecord[], values: readonly string[]): void {
  const preference = requireSavedFeeds(records);
  const lastByValue = new Map<string, SavedFeed>();
  for (const item of preference.items) {
    item.pinned = values.includes(item.value);
    lastByValue.set(item.value, item);
  }
  const first = new Set<SavedFeed>();
  for (const value of values) {
    const item = lastByValue.get(value);
    if (item) first.add(item);
  }
  preference.items = [...first, ...preference.items.filter((item) => !first.has(item))];
}
