/*
 * Builds the operations that change the account's preferences, such as pins, muted words, recent
 * searches and labelers. Each one hands preferencesProvider a function from the current
 * preferences to the new ones. Changes that must be visible at once go through changeWithPatch,
 * which uses one patch for both the screen and the saved version. After a change of pins,
 * followSavedFeeds brings the loaded home tabs in line with the saved ones.
 */
import { FOLLOWING_FEED_URI } from "../../core/config.ts";
import { valueForPinnedItem } from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import type { GifObject, LabelerView, MutedWord, PinnedItem, Profile, SavedFeed } from "../../core/wire.ts";
import type { PreferencePatch } from "../patches.ts";
import type { Preferences } from "../preferences.ts";
import type { MutationDeps } from "./deps.ts";

/**
 * A function instead of a finished result, so that a change can build on whatever others have been
 * made before its turn.
 */
type ChangePreferences = (preferences: Preferences) => Preferences;
type MutedWordFields = Parameters<Preferences["addMutedWord"]>[0];

/** Home tabs and the other choices that the account's preferences keep. */
export function createPreferenceMutations(deps: MutationDeps) {
  const { dataStore, patchStore, preferencesProvider } = deps;

  // For changes without a patch: they aren't shown ahead of the provider. Untracked, so a caller
  // inside a computation doesn't come to depend on the preferences.
  const change = (changePreferences: ChangePreferences): Promise<void> =>
    untrack(() => preferencesProvider.changePreferences(changePreferences));

  /** Shows the change at once and until it is saved or refused. Of quick taps on one `subject` the last one counts. */
  async function changeWithPatch(body: PreferencePatch, subject?: string): Promise<void> {
    const id = patchStore.addPreferencePatch(body);
    // The saved change is made by the same patch logic as the shown one, so the two can't drift
    // apart.
    const makeChange: ChangePreferences = (preferences) => patchStore.applyPreferencePatch(preferences, body);
    // Without a subject the option is left out, and the change isn't grouped with others.
    const options = { logFailedWrite: true, ...(subject ? { subject } : {}) };
    try {
      await untrack(() => preferencesProvider.changePreferences(makeChange, options));
      // Waits for the write, so the tabs are built from saved pins, and runs before the patch is
      // removed. A refused write skips it.
      if (body.type === "pinFeed" || body.type === "unpinFeed") followSavedFeeds();
    } finally {
      // After success the preferences contain the change themselves; after a refusal the view
      // falls back to what was saved.
      patchStore.removePreferencePatch(id);
    }
  }

  // A feed or list that the store doesn't have gives null, and the caller then leaves it out.
  function buildPinnedItem({ type, value }: SavedFeed): PinnedItem | null {
    if (type === "feed") {
      const data = dataStore.$feedGenerators.get(value);
      return data && { type, data };
    }
    if (type === "list") {
      const data = dataStore.$lists.get(value);
      return data && { type, data };
    }
    // Other clients may save what this one has no tab for.
    if (type !== "timeline") return null;
    // The timeline has no record of its own to look up, so its tab is put together here.
    return { type, data: { uri: FOLLOWING_FEED_URI, displayName: "Following" } };
  }

  /** The home tabs, once loaded, show what is pinned now; an item that isn't loaded itself can't be shown. */
  function followSavedFeeds(): void {
    untrack(() => {
      const loaded = dataStore.$pinnedItems.get();
      const pinned = preferencesProvider.$preferences.get()?.getPinnedFeeds();
      // Tabs that haven't been loaded stay that way, since a partial list would pass for the
      // loaded one.
      if (!loaded || !pinned) return;
      // Tabs that exist are reused by their saved value, so only newly pinned items depend on the
      // feed and list stores.
      const items = new Map(loaded.map((item) => [valueForPinnedItem(item), item]));
      // The order is that of the saved pins. With tabs following, a, b and pins following, b, d
      // the result is following, b, d, provided that the generator of d is stored.
      dataStore.setPinnedItems(
        pinned
          .map((savedFeed) => items.get(savedFeed.value) ?? buildPinnedItem(savedFeed))
          .filter((item) => item !== null),
      );
    });
  }

  return {
    // Pinning and unpinning use the URI as a common subject, so quick taps back and forth end as
    // the last one says.
    pinFeed: (feedUri: string): Promise<void> =>
      changeWithPatch({ type: "pinFeed", feedUri, entryType: "feed" }, feedUri),
    // A list travels in the field `feedUri` as well; only `entryType` tells it apart from a feed.
    pinList: (listUri: string): Promise<void> =>
      changeWithPatch({ type: "pinFeed", feedUri: listUri, entryType: "list" }, listUri),
    unpinFeed: (feedUri: string): Promise<void> => changeWithPatch({ type: "unpinFeed", feedUri }, feedUri),
    unpinList: (listUri: string): Promise<void> =>
      changeWithPatch({ type: "unpinFeed", feedUri: listUri }, listUri),

    /**
     * Takes the saved-feeds values that stay pinned, in their new order. What is pinned but couldn't be shown stays
     * too, and what was unpinned elsewhere meanwhile is not pinned again.
     */
    async setPinnedItems(values: readonly string[]): Promise<void> {
      await untrack(() =>
        preferencesProvider.changePreferences(
          (preferences) => {
            // Read inside the callback, so tabs and pins are compared as they are when the change
            // is made.
            const shown = dataStore.$pinnedItems.get()?.map(valueForPinnedItem);
            const pinned = preferences.getPinnedFeeds().map((savedFeed) => savedFeed.value);
            // Keeps the requested order but drops what is no longer pinned.
            const kept = values.filter((value) => pinned.includes(value));
            // Pins following, a, broken with tabs following, a and the values [following] give
            // broken here: a was visible and left out, broken never was. If no tabs are loaded,
            // nothing counts as unseen. The last condition prevents duplicates.
            const unseen = pinned.filter((value) => shown && !shown.includes(value) && !kept.includes(value));
            return preferences.setPinnedItems([...kept, ...unseen]);
          },
          { logFailedWrite: true },
        ),
      );
      followSavedFeeds();
    },

    addRecentSearch: (query: string): Promise<void> =>
      change((preferences) => preferences.addRecentSearch(query)),
    // Removing is patched so that the entry disappears at once. It names no subject, so each
    // removal is a change of its own.
    removeRecentSearch: (q: string): Promise<void> => changeWithPatch({ type: "removeRecentSearch", q }),
    addRecentSearchProfile: (did: string): Promise<void> =>
      change((preferences) => preferences.addRecentSearchProfile(did)),
    removeRecentSearchProfile: (did: string): Promise<void> =>
      changeWithPatch({ type: "removeRecentSearchProfile", did }),
    removeRecentSearchProfiles: (dids: readonly string[]): Promise<void> =>
      change((preferences) => preferences.removeRecentSearchProfiles(dids)),
    addRecentGif: (gif: GifObject): Promise<void> => change((preferences) => preferences.addRecentGif(gif)),

    addMutedWord: (fields: MutedWordFields): Promise<void> =>
      change((preferences) => preferences.addMutedWord(fields)),
    removeMutedWord: (id: NonNullable<MutedWord["id"]>): Promise<void> =>
      change((preferences) => preferences.removeMutedWord(id)),
    updateMutedWord: (id: NonNullable<MutedWord["id"]>, fields: Partial<MutedWordFields>): Promise<void> =>
      change((preferences) => preferences.updateMutedWord(id, fields)),

    // Shares the DID as its subject with unsubscribing, so only the last of several quick taps has
    // to win.
    subscribeLabeler: (profile: Pick<Profile, "did">, labelerInfo: LabelerView): Promise<void> =>
      changeWithPatch({ type: "subscribeLabeler", did: profile.did, labelerInfo }, profile.did),
    unsubscribeLabeler: (profile: Pick<Profile, "did">): Promise<void> =>
      changeWithPatch({ type: "unsubscribeLabeler", did: profile.did }, profile.did),
    // The subject joins labeler and label, as in "null porn", so quick changes to one label don't
    // swallow those to another.
    updateLabelerSetting: (setting: {
      labelerDid: string | null;
      label: string;
      visibility: string;
    }): Promise<void> =>
      changeWithPatch({ type: "setContentLabelPref", ...setting }, `${setting.labelerDid} ${setting.label}`),
  };
}
