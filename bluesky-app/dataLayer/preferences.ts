/*
 * Answers what an account has chosen about feeds, labels, muted words, hidden posts, recent use
 * and plugins from one list of typed records. Getters find records by `$type`, often through
 * helper modules, and the only derived data that is kept is the set of hidden posts. Mutators go
 * through `#changed`, which lets a helper edit clones in place and wraps them in a new instance.
 * For labels the records meet `labelerDefs`: a label is resolved to a definition, then to a
 * visibility, and the moderation helpers pick among these decisions. Callers must go on with the
 * returned instance, as the old one keeps giving the old answers.
 */
import { LOGGED_OUT_FEED_URI } from "../core/config.ts";
import {
  getDefaultLabelSetting,
  getDefinitionForLabel,
  getGlobalLabelDefinition,
  getLabelerForLabel,
  isGlobalLabel,
  isListFeed,
} from "../core/dataHelpers.ts";
import { unique } from "../core/utils.ts";
import type {
  GifObject,
  InstalledPlugin,
  Label,
  LabelDecision,
  LabelDefinition,
  LabelerView,
  MutedWord,
  PostView,
  PreferenceRecord,
  QuotedRecordView,
  SavedFeed,
} from "../core/wire.ts";
import * as mutedWords from "./mutedWords.ts";
import * as clientRecords from "./preferences/clientRecords.ts";
import * as labelSettings from "./preferences/labelSettings.ts";
import * as moderation from "./preferences/moderation.ts";
import {
  ADULT_CONTENT_PREF_TYPE,
  CONTENT_LABEL_PREF_TYPE,
  FEED_VIEW_PREF_TYPE,
  findPreference,
  findPreferences,
  GIF_HISTORY_PREF_TYPE,
  HIDDEN_POSTS_PREF_TYPE,
  LABELERS_PREF_TYPE,
  labelerDidsOf,
  MUTED_WORDS_PREF_TYPE,
  POST_INTERACTION_PREF_TYPE,
  type PreferenceOfType,
  SAVED_FEEDS_PREF_TYPE,
  SEARCH_HISTORY_PREF_TYPE,
} from "./preferences/records.ts";
import * as savedFeeds from "./preferences/savedFeeds.ts";

export interface PreferencesOptions {
  /** False: the value lives in this page only and is never sent to the account's server. */
  persist?: boolean;
}

/**
 * An account's preferences and the definitions of its labelers as one value that never changes: every
 * mutator returns a changed deep copy. Records and members that this client doesn't know stay as they are.
 */
export class Preferences {
  /**
   * Kept as passed in, without a copy, and `readonly` guards only the reference. Whoever hands the
   * array over must not change it afterwards, or `#hiddenPosts` would no longer match it.
   */
  readonly obj: PreferenceRecord[];
  /**
   * The definitions by which labels that aren't built in are judged. The constructor doesn't
   * compare them with the records, so a labeler can be here without a subscription.
   */
  readonly labelerDefs: LabelerView[];
  /**
   * Nothing in this class acts on the flag; it is only carried from copy to copy for whoever
   * stores the value.
   */
  readonly persist: boolean;
  /** Made on first use; every post of every feed asks. */
  #hiddenPosts: Set<unknown> | undefined;

  constructor(
    obj: PreferenceRecord[],
    labelerDefs: LabelerView[],
    { persist = true }: PreferencesOptions = {},
  ) {
    this.obj = obj;
    this.labelerDefs = labelerDefs;
    this.persist = persist;
  }

  /**
   * The type of the feed is derived from its address, and the id is fixed, so every call gives an
   * equal value. There is no labelers record, yet `getLabelerDids` still names the network's own
   * labeler.
   */
  static createLoggedOutPreferences(): Preferences {
    const item: SavedFeed = {
      id: "3l6ovcmm2vd2j",
      type: isListFeed(LOGGED_OUT_FEED_URI) ? "list" : "feed",
      value: LOGGED_OUT_FEED_URI,
      pinned: true,
    };
    return new Preferences([{ $type: SAVED_FEEDS_PREF_TYPE, items: [item] }], [], { persist: false });
  }

  /**
   * Works on a bare list, for callers without an instance. The type parameter ties the result to
   * the `$type` asked for, so its members can be read without a cast.
   */
  static getPreferenceByType<Type extends PreferenceRecord["$type"]>(
    obj: readonly PreferenceRecord[],
    type: Type,
  ): PreferenceOfType<Type> | undefined {
    return findPreference(obj, type);
  }
  static getSavedFeedsPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, SAVED_FEEDS_PREF_TYPE);
  }
  static getLabelerPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, LABELERS_PREF_TYPE);
  }
  static getMutedWordsPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, MUTED_WORDS_PREF_TYPE);
  }
  static getHiddenPostsPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, HIDDEN_POSTS_PREF_TYPE);
  }
  static getSearchHistoryPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, SEARCH_HISTORY_PREF_TYPE);
  }
  static getGifHistoryPreference(obj: readonly PreferenceRecord[]) {
    return findPreference(obj, GIF_HISTORY_PREF_TYPE);
  }
  /**
   * Gives a list, because each label setting is a record of its own.
   */
  static getContentLabelPreferences(
    obj: readonly PreferenceRecord[],
  ): labelSettings.ContentLabelPreference[] {
    return findPreferences(obj, CONTENT_LABEL_PREF_TYPE);
  }
  static getPluginSettingsPreference(obj: readonly PreferenceRecord[], pluginId: string) {
    return clientRecords.findPluginSettings(obj, pluginId);
  }
  static getLabelerDidsFromPreferences(obj: readonly PreferenceRecord[]): string[] {
    return labelerDidsOf(obj);
  }

  /**
   * Even without a change both lists are copied, so the clone shares no record with this value.
   */
  clone(): Preferences {
    return this.#changed(() => {});
  }

  /**
   * Every mutator passes through here. The callback has to edit the arrays it is given, since its
   * return value is ignored. The new instance starts without a set of hidden posts and builds its
   * own from the changed records.
   */
  #changed(changeCopies: (obj: PreferenceRecord[], labelerDefs: LabelerView[]) => void): Preferences {
    // `structuredClone` throws on functions, so records may hold plain data only.
    const obj = structuredClone(this.obj);
    const labelerDefs = structuredClone(this.labelerDefs);
    changeCopies(obj, labelerDefs);
    // The flag has to be handed on, as the constructor would otherwise set it to true for a
    // signed-out value.
    return new Preferences(obj, labelerDefs, { persist: this.persist });
  }

  // Saved feeds

  /** Each once, however often it is saved. */
  getPinnedFeeds(): SavedFeed[] {
    // Filtering comes before `unique`: if a feed is saved twice, first unpinned and then pinned,
    // the other order would keep the unpinned entry and lose the pin.
    const pinned = savedFeeds.readSavedFeeds(this.obj).filter((item) => item.pinned);
    return unique(pinned, { by: "value" });
  }
  isFeedPinned(uri: string): boolean {
    return this.getPinnedFeeds().some((item) => item.value === uri);
  }
  /**
   * A feed that is already saved is pinned where it stands; a new one goes to the end with an id
   * of its own.
   */
  pinFeed(uri: string, type: savedFeeds.SavedFeedType = "feed"): Preferences {
    return this.#changed((obj) => savedFeeds.pinFeed(obj, uri, type));
  }
  /**
   * Covers every entry of the feed, since two devices may have saved it twice.
   */
  unpinFeed(uri: string): Preferences {
    return this.#changed((obj) => savedFeeds.unpinFeed(obj, uri));
  }
  /**
   * The order of `values` becomes the order of the pins. Values that aren't saved are passed over,
   * and the other feeds lose their pin but stay saved behind them: `d`, `unknown`, `b` applied to
   * `a`, `b`, `c`, `d` gives `d`, `b`, `a`, `c`.
   */
  setPinnedItems(values: readonly string[]): Preferences {
    return this.#changed((obj) => savedFeeds.setPinnedItems(obj, values));
  }
  /** What the home timeline leaves out. */
  getFollowingFeedPreference(): PreferenceOfType<typeof FEED_VIEW_PREF_TYPE> | null {
    // There can be one such record for each feed, so the first of its type needn't be the one for
    // the home timeline.
    return findPreferences(this.obj, FEED_VIEW_PREF_TYPE).find((view) => view.feed === "home") ?? null;
  }

  /** Who may answer and quote the account's new posts; empty when anybody may. */
  getPostInteractionSettings(): Partial<PreferenceOfType<typeof POST_INTERACTION_PREF_TYPE>> {
    return findPreference(this.obj, POST_INTERACTION_PREF_TYPE) ?? {};
  }

  // Labelers and label settings

  getLabelerDids(): string[] {
    return labelerDidsOf(this.obj);
  }
  isSubscribedToLabeler(did: string): boolean {
    // Asks the record and not `getLabelerDids`, which also names the network's own labeler when
    // nobody subscribed to it.
    const preference = findPreference(this.obj, LABELERS_PREF_TYPE);
    return preference?.labelers.some((labeler) => labeler.did === did) ?? false;
  }
  /**
   * Takes the view along with the DID, so that the labeler's labels can be judged at once.
   * Subscribing again adds no second entry.
   */
  subscribeLabeler(did: string, labelerView: LabelerView): Preferences {
    return this.#changed((obj, defs) => labelSettings.subscribeLabeler(obj, defs, did, labelerView));
  }
  /**
   * Removes the definitions together with the subscription; without a subscription they stay.
   */
  unsubscribeLabeler(did: string): Preferences {
    return this.#changed((obj, defs) => labelSettings.unsubscribeLabeler(obj, defs, did));
  }
  getContentLabelPref({
    label,
    labelerDid = null,
  }: {
    label: string;
    labelerDid?: string | null;
  }): labelSettings.ContentLabelPreference | null {
    return labelSettings.findContentLabel(this.obj, label, labelerDid);
  }
  /**
   * Without a `labelerDid` the setting is stored with no such member, which is the form for
   * built-in labels.
   */
  setContentLabelPref({
    label,
    visibility,
    labelerDid = null,
  }: {
    label: string;
    visibility: string;
    labelerDid?: string | null;
  }): Preferences {
    return this.#changed((obj) => labelSettings.setContentLabel(obj, label, visibility, labelerDid));
  }
  getLabelerSettings(labelerDid: string): labelSettings.ContentLabelPreference[] {
    return findPreferences(this.obj, CONTENT_LABEL_PREF_TYPE).filter(
      (setting) => setting.labelerDid === labelerDid,
    );
  }
  /**
   * A fixed built-in label goes by its default whatever is stored. Otherwise the account's choice
   * counts, then the default of the definition. For `porn` set to "ignore" with adult content
   * switched off, the choice is dropped and the default, "hide", is returned.
   */
  getLabelVisibility(label: Label, definition: LabelDefinition): string {
    // No labeler's own definition can take the choice away.
    const isFixed = definition.configurable === false && definition === getGlobalLabelDefinition(label.val);
    // The definition is compared by identity, so a labeler that marks its own label as not
    // configurable doesn't get here.
    if (isFixed) return getDefaultLabelSetting(definition);
    const isBuiltIn = isGlobalLabel(label.val);
    const choice = isBuiltIn
      ? labelSettings.findBuiltInLabelChoice(this.obj, label.val)
      : this.getContentLabelPref({ label: label.val, labelerDid: label.src })?.visibility;
    // The switch concerns built-in labels only; a labeler's own labels follow their settings
    // regardless of it.
    const isSwitchedOff = isBuiltIn && this.#isAdultContentOff();
    // Only "ignore" gives way to the switch, while a stored "hide" or "warn" stands. Older
    // settings that say "show" must arrive here as "ignore", or they would slip past this test.
    return choice && !(choice === "ignore" && isSwitchedOff) ? choice : getDefaultLabelSetting(definition);
  }
  /** The account's main switch, which goes before what was once set for single labels. */
  #isAdultContentOff(): boolean {
    // Compared with false, so that an account without this record doesn't count as switched off.
    return findPreference(this.obj, ADULT_CONTENT_PREF_TYPE)?.enabled === false;
  }
  getLabelDefinitionAndLabeler(
    label: Label,
  ): { definition: LabelDefinition; labeler: LabelerView | null } | null {
    const builtIn = getGlobalLabelDefinition(label.val);
    // Built-in definitions go first, so no labeler can redefine their names. The labeler is null
    // then, even if one of the known labelers gave the label.
    return builtIn ? { definition: builtIn, labeler: null } : this.#labelerDefinition(label);
  }
  /**
   * Needs both a known labeler as the label's source and a definition of that value; otherwise the
   * label has no meaning here and gives null.
   */
  #labelerDefinition(label: Label): { definition: LabelDefinition; labeler: LabelerView } | null {
    const labeler = getLabelerForLabel(label, this.labelerDefs);
    const definition = labeler && getDefinitionForLabel(label, labeler);
    return labeler && definition ? { definition, labeler } : null;
  }

  // Moderation of posts and profiles

  readonly #decideBlur: moderation.DecideLabel = (label) =>
    this.#decision(label, this.getLabelDefinitionAndLabeler(label));
  /**
   * Skips the built-in definitions that `#decideBlur` tries first, so a label like `porn` can blur
   * without showing as a badge. Both are arrow functions, which keep `this` when they are handed
   * to the moderation helpers.
   */
  readonly #decideBadge: moderation.DecideLabel = (label) =>
    this.#decision(label, this.#labelerDefinition(label));
  #decision(
    label: Label,
    found: { definition: LabelDefinition; labeler: LabelerView | null } | null,
  ): LabelDecision | null {
    // Null means that nobody defines the label. A label set to "ignore" still yields a decision,
    // which the moderation helpers have to pass over.
    if (!found) return null;
    const visibility = this.getLabelVisibility(label, found.definition);
    return { visibility, label, labelDefinition: found.definition, labeler: found.labeler };
  }
  getBadgeLabelsForPost(post: moderation.LabeledPost): LabelDecision[] {
    return moderation.badgeLabelsForPost(post, this.#decideBadge);
  }
  getBadgeLabelsForProfile(profile: moderation.LabeledProfile): LabelDecision[] {
    return moderation.badgeLabelsForProfile(profile, this.#decideBadge);
  }
  /**
   * Of several labels that blur, one that hides goes before one that warns; null when none
   * applies.
   */
  getContentLabel(post: moderation.LabeledPost): LabelDecision | null {
    return moderation.blurLabelForPost(post, "content", this.#decideBlur);
  }
  /**
   * Labels on the author's account count here, but those on the profile record don't, so a
   * portrait alone doesn't cover somebody's posts. `getProfileBlurLabel` does take the latter.
   */
  getMediaLabel(post: moderation.LabeledPost): LabelDecision | null {
    return moderation.blurLabelForPost(post, "media", this.#decideBlur);
  }
  getProfileBlurLabel(profile: moderation.LabeledProfile | null | undefined): LabelDecision | null {
    return profile ? moderation.blurLabelForProfile(profile, this.#decideBlur) : null;
  }

  // Muted words

  /** Expired ones included. */
  getMutedWords(): MutedWord[] {
    return findPreference(this.obj, MUTED_WORDS_PREF_TYPE)?.items ?? [];
  }
  addMutedWord(fields: mutedWords.NewMutedWord): Preferences {
    return this.#changed((obj) => mutedWords.addMutedWord(obj, fields));
  }
  /** A word without an id is named by its value, here and in `updateMutedWord`. */
  removeMutedWord(idOrValue: string): Preferences {
    return this.#changed((obj) => mutedWords.removeMutedWord(obj, idOrValue));
  }
  updateMutedWord(idOrValue: string, fields: Partial<mutedWords.MutedWordFields>): Preferences {
    return this.#changed((obj) => mutedWords.updateMutedWord(obj, idOrValue, fields));
  }
  /**
   * Words that have expired are passed on with the rest; this method doesn't sort them out.
   */
  hasMutedWord(content: mutedWords.MutableContent): boolean {
    return mutedWords.contentHasMutedWord(this.getMutedWords(), content);
  }
  /**
   * Renames `langs` to `languages` for the matcher. Where the record is missing, all its members
   * are undefined and only the author is left to compare.
   */
  postHasMutedWord({ record, author }: Pick<PostView, "author" | "record">): boolean {
    return this.hasMutedWord({
      text: record?.text,
      facets: record?.facets,
      tags: record?.tags,
      embed: record?.embed,
      languages: record?.langs,
      author,
    });
  }
  /**
   * A quoted view keeps under `value` what a post keeps under `record`, so it is cast and judged
   * by the same rules.
   */
  quotedPostHasMutedWord({ value, author }: Pick<QuotedRecordView, "author" | "value">): boolean {
    return this.postHasMutedWord({ record: value as PostView["record"], author });
  }

  // Hidden posts

  isPostHidden(postUri: string): boolean {
    // Built once for each instance, which works because the records never change underneath it. It
    // includes posts hidden with other clients and spares a search through thousands of addresses
    // for each post shown.
    this.#hiddenPosts ??= new Set(clientRecords.hiddenPosts(this.obj));
    return this.#hiddenPosts.has(postUri);
  }
  /**
   * The oldest addresses are dropped where the list would grow too large for the server, so a post
   * hidden long ago can come back.
   */
  hidePost(postUri: string): Preferences {
    return this.#changed((obj) => clientRecords.hidePost(obj, postUri));
  }

  // What was searched for and picked lately

  getRecentSearches(): clientRecords.RecentSearch[] {
    return clientRecords.recentSearches(this.obj);
  }
  addRecentSearch(query: string | undefined): Preferences {
    // The query is trimmed, cut to 300 characters and moved to the front if it was there before;
    // five are kept. A blank one adds nothing, though the caller still gets a new instance.
    return this.#changed((obj) => clientRecords.addRecentSearch(obj, query, Date.now()));
  }
  removeRecentSearch(query: string): Preferences {
    return this.#changed((obj) => clientRecords.removeRecentSearch(obj, query));
  }
  /** DIDs, newest first. */
  getRecentSearchProfiles(): string[] {
    return clientRecords.recentSearchProfiles(this.obj);
  }
  /**
   * Keeps the ten opened last. A DID that is already listed moves to the front, and an empty one
   * is ignored.
   */
  addRecentSearchProfile(did: string): Preferences {
    return this.#changed((obj) => clientRecords.addRecentSearchProfile(obj, did));
  }
  removeRecentSearchProfile(did: string): Preferences {
    return this.removeRecentSearchProfiles([did]);
  }
  /**
   * Takes several at once, so that the records are cloned once and not for each DID.
   */
  removeRecentSearchProfiles(dids: readonly string[]): Preferences {
    return this.#changed((obj) => clientRecords.removeRecentSearchProfiles(obj, dids));
  }
  getRecentGifs(): GifObject[] {
    return clientRecords.recentGifs(this.obj);
  }
  /**
   * Stores only the formats and members that the client reads. A GIF without a usable format
   * leaves the list as it is, and a repeated one isn't listed twice.
   */
  addRecentGif(gif: GifObject): Preferences {
    return this.#changed((obj) => clientRecords.addRecentGif(obj, gif));
  }

  // Plugins

  /** The settings that the plugin stored, or null. */
  getPluginSettings(pluginId: string): unknown {
    // Stored null and no settings at all look the same to the caller.
    return clientRecords.findPluginSettings(this.obj, pluginId)?.data ?? null;
  }
  getPluginSettingsSize(): number {
    return clientRecords.measurePluginSettings(this.obj);
  }
  setPluginSettings(pluginId: string, data: unknown): Preferences {
    return this.#changed((obj) => clientRecords.setPluginSettings(obj, pluginId, data));
  }
  /**
   * Removes every record of the plugin, as a leftover duplicate would otherwise be read as its
   * settings.
   */
  clearPluginSettings(pluginId: string): Preferences {
    return this.#changed((obj) => clientRecords.clearPluginSettings(obj, pluginId));
  }
  /**
   * Entries that lack what a plugin needs are left out, so the result can be shorter than the
   * stored list.
   */
  getInstalledPlugins(): InstalledPlugin[] {
    return clientRecords.installedPlugins(this.obj);
  }
  setInstalledPlugins(plugins: InstalledPlugin[]): Preferences {
    return this.#changed((obj) => clientRecords.setInstalledPlugins(obj, plugins));
  }
}
