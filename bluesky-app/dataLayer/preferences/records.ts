import { BSKY_LABELER_DID } from "../../core/config.ts";
import { isValidDid } from "../../core/utils.ts";
import type { PreferenceRecord } from "../../core/wire.ts";

export const HIDDEN_POSTS_PREF_TYPE = "app.bsky.actor.defs#tavrelHiddenPostsPref";
export const SEARCH_HISTORY_PREF_TYPE = "app.bsky.actor.defs#tavrelSearchHistoryPref";
export const GIF_HISTORY_PREF_TYPE = "app.bsky.actor.defs#tavrelGifHistoryPref";
export const PLUGIN_SETTINGS_PREF_TYPE = "app.bsky.actor.defs#tavrelPluginSettingsPref";
export const INSTALLED_PLUGINS_PREF_TYPE = "app.bsky.actor.defs#tavrelInstalledPluginsPref";
export const REFUSED_ENTRY_PREF_TYPE = "app.bsky.actor.defs#tavrelRefusedEntryPref";

export const SAVED_FEEDS_PREF_TYPE = "app.bsky.actor.defs#savedFeedsPrefV2";
/** From before feeds had a type. Only accounts that no client has opened since have nothing newer. */
export const FIRST_SAVED_FEEDS_PREF_TYPE = "app.bsky.actor.defs#savedFeedsPref";
export const LABELERS_PREF_TYPE = "app.bsky.actor.defs#labelersPref";
export const CONTENT_LABEL_PREF_TYPE = "app.bsky.actor.defs#contentLabelPref";
/** What other clients hide. */
export const HIDDEN_ELSEWHERE_PREF_TYPE = "app.bsky.actor.defs#hiddenPostsPref";
export const ADULT_CONTENT_PREF_TYPE = "app.bsky.actor.defs#adultContentPref";
export const POST_INTERACTION_PREF_TYPE = "app.bsky.actor.defs#postInteractionSettingsPref";
export const FEED_VIEW_PREF_TYPE = "app.bsky.actor.defs#feedViewPref";
export const MUTED_WORDS_PREF_TYPE = "app.bsky.actor.defs#mutedWordsPref";

export type PreferenceOfType<Type extends PreferenceRecord["$type"]> = Extract<
  PreferenceRecord,
  { $type: Type }
>;

function isOfType<Type extends PreferenceRecord["$type"]>(
  record: PreferenceRecord,
  type: Type,
): record is PreferenceOfType<Type> {
  return record.$type === type;
}

export function findPreference<Type extends PreferenceRecord["$type"]>(
  records: readonly PreferenceRecord[],
  type: Type,
): PreferenceOfType<Type> | undefined {
  for (const record of records) if (isOfType(record, type)) return record;
  return undefined;
}

export function findPreferences<Type extends PreferenceRecord["$type"]>(
  records: readonly PreferenceRecord[],
  type: Type,
): PreferenceOfType<Type>[] {
  return records.filter((record) => isOfType(record, type));
}

/** The first record of the type; when there is none, the given one joins the end of the list. */
export function findOrAddPreference<Type extends PreferenceRecord["$type"]>(
  records: PreferenceRecord[],
  empty: PreferenceOfType<Type> & { $type: Type },
): PreferenceOfType<Type> {
  const existing = findPreference(records, empty.$type);
  if (existing) return existing;
  records.push(empty);
  return empty;
}

/**
 * The subscribed labelers, then the network's own, whose labels always count. Other clients write this list too, and
 * servers refuse every request that names one that they can't read.
 */
export function labelerDidsOf(records: readonly PreferenceRecord[]): string[] {
  const subscribed = findPreference(records, LABELERS_PREF_TYPE)?.labelers ?? [];
  return [...subscribed.map((labeler) => labeler.did).filter(isValidDid), BSKY_LABELER_DID];
}

export function removeWhere<Item>(list: Item[], isUnwanted: (item: Item) => boolean): void {
  list.splice(0, list.length, ...list.filter((item) => !isUnwanted(item)));
}
