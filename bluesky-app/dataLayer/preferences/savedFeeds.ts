import type { PreferenceRecord, SavedFeed } from "../../core/wire.ts";
import { generateTid } from "../../network/atproto.ts";
import { findOrAddPreference, type PreferenceOfType, SAVED_FEEDS_PREF_TYPE } from "./records.ts";

export type SavedFeedType = "timeline" | "feed" | "list";

/** New accounts have none; they see the people whom they follow. */
function findOrAddSavedFeeds(records: PreferenceRecord[]): PreferenceOfType<typeof SAVED_FEEDS_PREF_TYPE> {
  const following: SavedFeed = { id: generateTid(), type: "timeline", value: "following", pinned: true };
  return findOrAddPreference(records, { $type: SAVED_FEEDS_PREF_TYPE, items: [following] });
}

export function pinFeed(records: PreferenceRecord[], uri: string, type: SavedFeedType): void {
  const { items } = findOrAddSavedFeeds(records);
  const saved = items.find((item) => item.value === uri);
  if (saved) saved.pinned = true;
  else items.push({ id: generateTid(), value: uri, type, pinned: true });
}

/** Devices that pin one feed at the same time can save it twice. */
export function unpinFeed(records: PreferenceRecord[], uri: string): void {
  for (const item of findOrAddSavedFeeds(records).items) if (item.value === uri) item.pinned = false;
}

/** Pins exactly the items with these values and puts them first, in this order. */
export function setPinnedItems(records: PreferenceRecord[], values: readonly string[]): void {
  const preference = findOrAddSavedFeeds(records);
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
