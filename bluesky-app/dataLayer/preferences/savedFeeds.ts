/*
 * Reads and changes the account's ordered list of saved feeds, in which every item carries its own
 * pinned flag. Reading leaves the records alone: if there is just the first-years record, a list
 * is derived from it on each call, with fresh ids. Changes go through findOrAddSavedFeeds, which
 * stores that derived list first, so later reads find it and its ids stay.
 */
import { isFeedGeneratorUri, isListFeed } from "../../core/dataHelpers.ts";
import { unique } from "../../core/utils.ts";
import type { PreferenceRecord, SavedFeed } from "../../core/wire.ts";
import { generateTid } from "../../network/atproto.ts";
import {
  FIRST_SAVED_FEEDS_PREF_TYPE,
  findOrAddPreference,
  findPreference,
  type PreferenceOfType,
  SAVED_FEEDS_PREF_TYPE,
} from "./records.ts";

export type SavedFeedType = "timeline" | "feed" | "list";

/** For accounts without a list: the people whom they follow, then what they had saved in the network's first years. */
function createSavedFeeds(records: readonly PreferenceRecord[]): SavedFeed[] {
  const { pinned = [], saved = [] } = findPreference(records, FIRST_SAVED_FEEDS_PREF_TYPE) ?? {};
  // Pinned URIs lead. For feed generators A and B, pinned [A] and saved [A, B] give the timeline,
  // then A pinned, then B unpinned.
  const uris = unique([...pinned, ...saved]).filter((uri) => isFeedGeneratorUri(uri) || isListFeed(uri));
  return [
    { id: generateTid(), type: "timeline", value: "following", pinned: true },
    ...uris.map((value) => ({
      id: generateTid(),
      type: isListFeed(value) ? "list" : "feed",
      value,
      pinned: pinned.includes(value),
    })),
  ];
}

export function readSavedFeeds(records: readonly PreferenceRecord[]): readonly SavedFeed[] {
  const preference = findPreference(records, SAVED_FEEDS_PREF_TYPE);
  if (preference) return preference.items;
  // With neither record the answer is empty, though a first change would start from a list with
  // the timeline.
  return findPreference(records, FIRST_SAVED_FEEDS_PREF_TYPE) ? createSavedFeeds(records) : [];
}

function findOrAddSavedFeeds(records: PreferenceRecord[]): PreferenceOfType<typeof SAVED_FEEDS_PREF_TYPE> {
  // The argument is built on every call and dropped when a record exists already. The first-years
  // record stays in the list.
  return findOrAddPreference(records, { $type: SAVED_FEEDS_PREF_TYPE, items: createSavedFeeds(records) });
}

export function pinFeed(records: PreferenceRecord[], uri: string, type: SavedFeedType): void {
  const { items } = findOrAddSavedFeeds(records);
  const saved = items.find((item) => item.value === uri);
  // An existing item keeps its id, type and position; the type argument matters for new ones
  // alone.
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
  // Values that aren't saved are skipped. Items A, B, C with values [C, A] become C, A, B, and B
  // is unpinned.
  for (const value of values) {
    const item = lastByValue.get(value);
    if (item) first.add(item);
  }
  preference.items = [...first, ...preference.items.filter((item) => !first.has(item))];
}
