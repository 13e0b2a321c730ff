/*
 * Puts the groups of views together into one class and gives them their shared inputs. The stores,
 * the sign-in state and the patched preferences go in through the constructor; each factory turns
 * them into views, some of them building on the views of others. The types that go with the views
 * are exported again from here.
 */
import { ReactiveStore, Signal } from "../core/signals.ts";
import { classWith } from "../core/utils.ts";
import type { DataStore } from "./dataStore.ts";
import { createConvoViews } from "./derived/convos.ts";
import { createDraftViews } from "./derived/drafts.ts";
import { createFeedViews } from "./derived/feeds.ts";
import { createNotificationViews } from "./derived/notifications.ts";
import { createPostViews } from "./derived/posts.ts";
import { createProfileViews } from "./derived/profiles.ts";
import { createStoredViews } from "./derived/storedViews.ts";
import { createThreadViews } from "./derived/threads.ts";
import type { ViewInputs } from "./derived/viewInputs.ts";
import type { HiddenFeedItemsStore } from "./hiddenFeedItemsStore.ts";
import type { DraftMediaStorage } from "./mutations/deps.ts";
import type { PatchStore } from "./patchStore.ts";
import type { PreferencesProvider } from "./preferencesProvider.ts";

export type { HydratedDraftPost, HydratedDraftView } from "./derived/drafts.ts";
export { type HydratedPinnedItem, TIMELINE } from "./derived/feeds.ts";
export type { HydratedNotification } from "./derived/notifications.ts";
export type { HydratedLike, RecentSearchProfile } from "./derived/profiles.ts";
export type { HydratedThread, HydratedThreadPost } from "./derived/threads.ts";

/**
 * The order matters: profile views take the post views, and feeds, threads, notifications and
 * conversations take both. Stored and draft views need the inputs alone. In the spreads, a later
 * group would replace an earlier member of the same name.
 */
function createViews(inputs: ViewInputs) {
  const postViews = createPostViews(inputs);
  const profileViews = createProfileViews({ ...inputs, ...postViews });
  const views = { ...inputs, ...postViews, ...profileViews };
  return {
    ...views,
    ...createStoredViews(inputs),
    ...createFeedViews(views),
    ...createThreadViews(views),
    ...createNotificationViews(views),
    ...createConvoViews(views),
    ...createDraftViews(inputs),
  };
}

/**
 * Fixes the store's name, so that the base class can be constructed without arguments.
 */
class DerivedStore extends ReactiveStore {
  constructor() {
    super("derived");
  }
}

/**
 * Everything that screens draw: the stored objects with the reader's pending changes, preferences and
 * moderation applied. A view is null until its data has been loaded, and computed when it is read.
 */
export class Derived extends classWith(createViews, DerivedStore) {
  readonly preferencesProvider: PreferencesProvider;

  constructor(
    dataStore: DataStore,
    patchStore: PatchStore,
    preferencesProvider: PreferencesProvider,
    hiddenFeedItemsStore: HiddenFeedItemsStore,
    isAuthenticated: boolean,
    draftMediaStore: DraftMediaStorage,
    userDid: string | null = null,
  ) {
    // Made before `super` because the views take it as an input, and therefore from the
    // parameters, as `this` can't be used yet. While the preferences are null they stay null, and
    // no patches are applied to them.
    const $preferences = new Signal.Computed(() => {
      const preferences = preferencesProvider.$preferences.get();
      return preferences && patchStore.applyPreferencePatches(preferences);
    });
    super({
      dataStore,
      patchStore,
      hiddenFeedItemsStore,
      isAuthenticated,
      userDid,
      draftMediaStore,
      $preferences,
    });
    // The views were given `$preferences`, with patches; this is the provider itself, whose own
    // preferences lack them.
    this.preferencesProvider = preferencesProvider;
  }
}
