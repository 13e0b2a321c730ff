/*
 * Reads and changes the entries of an account's preference list that hold hidden posts, recent
 * searches, profiles and GIFs, and plugins with their data. Readers cope with absent records and
 * with members that turn out not to be lists. Writers change the given list in place, so a caller
 * that still needs the old state must copy it first. The recent histories run from newest to
 * oldest and lose their tail when full, whereas hidden posts run the other way and lose their
 * head.
 */
import type { GifObject, InstalledPlugin, PreferenceRecord } from "../../core/wire.ts";
import { createMinimalGifObject, isValidGif } from "./gifObjects.ts";
import {
  findOrAddPreference,
  findPreference,
  GIF_HISTORY_PREF_TYPE,
  HIDDEN_ELSEWHERE_PREF_TYPE,
  HIDDEN_POSTS_PREF_TYPE,
  INSTALLED_PLUGINS_PREF_TYPE,
  PLUGIN_SETTINGS_PREF_TYPE,
  removeWhere,
  SEARCH_HISTORY_PREF_TYPE,
} from "./records.ts";

export const MAX_RECENT_SEARCHES = 5;
export const MAX_RECENT_SEARCH_PROFILES = 10;
/** In UTF-16 code units. */
export const MAX_RECENT_SEARCH_QUERY_LENGTH = 300;
export const MAX_RECENT_GIFS = 20;
/** With what plugins may store it stays below the size at which servers refuse all preferences. */
export const MAX_HIDDEN_POSTS = 800;

export interface RecentSearch {
  q: string;
  /** When the search ran, in milliseconds since 1970. */
  ts: number;
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** A member of a stored entry, whatever that entry turns out to be. */
function memberOf(entry: unknown, name: string): unknown {
  // Reflect.get throws on anything that is not an object, null included, so such entries give
  // undefined here.
  return typeof entry === "object" && entry !== null ? Reflect.get(entry, name) : undefined;
}

/** Those hidden with this client, and with others. */
export function hiddenPosts(records: readonly PreferenceRecord[]): unknown[] {
  return [
    ...listOf(findPreference(records, HIDDEN_POSTS_PREF_TYPE)?.items),
    ...listOf(findPreference(records, HIDDEN_ELSEWHERE_PREF_TYPE)?.items),
  ];
}

export function hidePost(records: PreferenceRecord[], postUri: string): void {
  const preference = findOrAddPreference(records, { $type: HIDDEN_POSTS_PREF_TYPE, items: [] });
  // New posts join the end and the negative slice keeps the last 800, so with 800 stored the next
  // one pushes out the oldest.
  preference.items = [...listOf(preference.items), postUri].slice(-MAX_HIDDEN_POSTS);
}

export function recentSearches(records: readonly PreferenceRecord[]): RecentSearch[] {
  const searches: RecentSearch[] = [];
  for (const entry of listOf(findPreference(records, SEARCH_HISTORY_PREF_TYPE)?.searches)) {
    const q = memberOf(entry, "q");
    if (typeof q !== "string" || !q.trim()) continue;
    // The spread keeps further members that an entry may carry. A time that is absent or not a
    // number becomes 0, so ts is a number for every caller.
    searches.push({ ...Object(entry), q, ts: Number(memberOf(entry, "ts")) || 0 });
    // Counting after the checks means that blank or malformed entries take no place from good
    // ones.
    if (searches.length === MAX_RECENT_SEARCHES) break;
  }
  return searches;
}

export function addRecentSearch(records: PreferenceRecord[], query: string | undefined, nowMs: number): void {
  // Trimming comes before the cut, so leading blanks don't use up the 300 units.
  const q = (query ?? "").trim().slice(0, MAX_RECENT_SEARCH_QUERY_LENGTH);
  if (!q) return;
  const preference = findOrAddPreference(records, { $type: SEARCH_HISTORY_PREF_TYPE, searches: [] });
  // The comparison is exact, so "Cats" and "cats" are two searches. With a, b, c, d, e stored,
  // searching for c gives c, a, b, d, e, while searching for f gives f, a, b, c, d.
  const others = listOf(preference.searches).filter((entry) => memberOf(entry, "q") !== q);
  preference.searches = [{ q, ts: nowMs }, ...others].slice(0, MAX_RECENT_SEARCHES);
}

export function removeRecentSearch(records: PreferenceRecord[], query: string): void {
  const preference = findPreference(records, SEARCH_HISTORY_PREF_TYPE);
  if (!preference || !Array.isArray(preference.searches)) return;
  // Matches the stored form, which addRecentSearch has trimmed and cut; pass a q that
  // recentSearches returned, not raw input.
  preference.searches = preference.searches.filter((entry) => memberOf(entry, "q") !== query);
}

export function recentSearchProfiles(records: readonly PreferenceRecord[]): string[] {
  return listOf(findPreference(records, SEARCH_HISTORY_PREF_TYPE)?.profiles)
    .filter((did) => typeof did === "string" && did !== "")
    .slice(0, MAX_RECENT_SEARCH_PROFILES) as string[];
}

export function addRecentSearchProfile(records: PreferenceRecord[], did: string): void {
  if (typeof did !== "string" || !did) return;
  // Profiles share one record with the searches. A new record starts with an empty search list,
  // and an existing one keeps its searches.
  const preference = findOrAddPreference(records, { $type: SEARCH_HISTORY_PREF_TYPE, searches: [] });
  const others = listOf(preference.profiles).filter((known) => known !== did);
  preference.profiles = [did, ...others].slice(0, MAX_RECENT_SEARCH_PROFILES);
}

export function removeRecentSearchProfiles(records: PreferenceRecord[], dids: readonly string[]): void {
  const preference = findPreference(records, SEARCH_HISTORY_PREF_TYPE);
  if (!preference || !Array.isArray(preference.profiles)) return;
  preference.profiles = preference.profiles.filter((did) => !dids.includes(did));
}

export function recentGifs(records: readonly PreferenceRecord[]): GifObject[] {
  return listOf(findPreference(records, GIF_HISTORY_PREF_TYPE)?.gifs)
    .filter(isValidGif)
    .slice(0, MAX_RECENT_GIFS);
}

export function addRecentGif(records: PreferenceRecord[], gif: GifObject): void {
  // Checked before the lookup, so that a GIF which recentGifs would skip neither creates a record
  // nor takes a place in the history.
  if (!isValidGif(gif)) return;
  const preference = findOrAddPreference(records, { $type: GIF_HISTORY_PREF_TYPE, gifs: [] });
  const others = listOf(preference.gifs).filter((entry) => memberOf(entry, "id") !== gif.id);
  preference.gifs = [createMinimalGifObject(gif), ...others].slice(0, MAX_RECENT_GIFS);
}

/**
 * Plugins have a record each, all of the same type, so findPreference, which stops at the first of
 * a type, can't serve here. The result is the record in the list itself; setPluginSettings writes
 * through it.
 */
export function findPluginSettings(records: readonly PreferenceRecord[], pluginId: string) {
  for (const record of records) {
    if (record.$type === PLUGIN_SETTINGS_PREF_TYPE && record.pluginId === pluginId) return record;
  }
  return undefined;
}

/** What each plugin can always keep with the account, however much others have */
const FREE_SETTINGS_BYTES = 2000;

/** What plugins keep with the account beyond what is free to each, in bytes */
export function measurePluginSettings(records: readonly PreferenceRecord[]): number {
  // The size is that of the whole record as UTF-8 JSON, with its type and plugin id, not of the
  // data alone. A record of exactly 2,000 bytes still counts as free.
  return records
    .filter(({ $type }) => $type === PLUGIN_SETTINGS_PREF_TYPE)
    .map((settings) => new TextEncoder().encode(JSON.stringify(settings)).length)
    .filter((size) => size > FREE_SETTINGS_BYTES)
    .reduce((total, size) => total + size, 0);
}

export function setPluginSettings(records: PreferenceRecord[], pluginId: string, data: unknown): void {
  const existing = findPluginSettings(records, pluginId);
  // Replaces the data as a whole; nothing is merged with what the plugin had stored.
  if (existing) existing.data = data;
  else records.push({ $type: PLUGIN_SETTINGS_PREF_TYPE, pluginId, data });
}

export function clearPluginSettings(records: PreferenceRecord[], pluginId: string): void {
  removeWhere(
    records,
    (record) => record.$type === PLUGIN_SETTINGS_PREF_TYPE && record.pluginId === pluginId,
  );
}

/** Whatever writes to the account may write here; an entry without a name would break every list of plugins. */
export function installedPlugins(records: readonly PreferenceRecord[]): InstalledPlugin[] {
  const plugins = findPreference(records, INSTALLED_PLUGINS_PREF_TYPE)?.plugins;
  if (!Array.isArray(plugins)) return [];
  // The optional chaining lets null entries fail the test instead of throwing.
  return plugins.filter((plugin) => typeof plugin?.id === "string" && typeof plugin.name === "string");
}

export function setInstalledPlugins(records: PreferenceRecord[], plugins: InstalledPlugin[]): void {
  findOrAddPreference(records, { $type: INSTALLED_PLUGINS_PREF_TYPE }).plugins = plugins;
}
