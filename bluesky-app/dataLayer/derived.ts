import { ComputedMap, Signal, type SignalMap } from "../signals.ts";
import { DerivedDrafts } from "./derived/drafts.ts";
import type { ContentLabelPreference } from "./preferences/labelSettings.ts";

export type { HydratedDraftPost, HydratedDraftView } from "./derived/drafts.ts";
export type { HydratedPinnedItem } from "./derived/feeds.ts";
export type { HydratedNotification } from "./derived/notifications.ts";
export type { HydratedLike, RecentSearchProfile } from "./derived/profiles.ts";
export type { HydratedThread, HydratedThreadPost } from "./derived/threads.ts";

/**
 * Everything that screens draw: the stored objects with the reader's pending changes, preferences and
 * moderation applied. A view is null until its data has been loaded, and computed when it is read.
 */
export class Derived extends DerivedDrafts {
  readonly $feedGenerators = this.#same(this.dataStore.$feedGenerators);
  readonly $lists = this.#same(this.dataStore.$lists);
  readonly $starterPacks = this.#same(this.dataStore.$starterPacks);
  readonly $actorFeeds = this.#same(this.dataStore.$actorFeeds);
  readonly $actorLists = this.#same(this.dataStore.$actorLists);
  readonly $listsWithMembershipByActor = this.#same(this.dataStore.$listsWithMembershipByActor);
  readonly $profileChatStatus = this.#same(this.dataStore.$profileChatStatus);
  readonly $labelerInfo = this.#same(this.dataStore.$labelerInfo);
  readonly $groupConvoMemberList = this.#same(this.dataStore.$convoMemberLists);
  readonly $trends = new Signal.Computed(() => this.dataStore.$trends.get());
  readonly $chatActorStatus = new Signal.Computed(() => this.dataStore.$chatActorStatus.get());
  readonly $selectedFeedUri = new Signal.Computed(() => this.dataStore.$selectedFeedUri.get());
  readonly $feedSearchResults = new Signal.Computed(
    () => this.dataStore.$feedSearchResults.get()?.feeds ?? null,
  );
  readonly $gifResults = new Signal.Computed(() => this.dataStore.$gifResults.get()?.gifs ?? null);

  readonly $profileSearchCursor = this.#cursor(this.dataStore.$profileSearchResults);
  readonly $feedSearchCursor = this.#cursor(this.dataStore.$feedSearchResults);
  readonly $gifCursor = this.#cursor(this.dataStore.$gifResults);
  readonly $postSearchCursorTop = this.#cursor(this.dataStore.$postSearchResultsTop);
  readonly $postSearchCursorLatest = this.#cursor(this.dataStore.$postSearchResultsLatest);
  readonly $convoListCursor = this.#cursor(this.dataStore.$convoList);
  readonly $convoRequestListCursor = this.#cursor(this.dataStore.$convoRequestList);
  readonly $notificationCursor = this.#cursor(this.dataStore.$notifications);
  readonly $mentionNotificationCursor = this.#cursor(this.dataStore.$mentionNotifications);

  readonly $recentGifs = new Signal.Computed(() => this.$preferences.get()?.getRecentGifs() ?? []);
  readonly $labelerSettings = new ComputedMap(
    (labelerDid: string): ContentLabelPreference[] | null =>
      this.$preferences.get()?.getLabelerSettings(labelerDid) ?? null,
  );

  #same<Value>($stored: SignalMap<string, Value>): ComputedMap<string, NonNullable<Value> | null> {
    return new ComputedMap((key) => $stored.get(key));
  }

  #cursor($page: { get(): { cursor?: string | null } | null }): Signal.Computed<string | null> {
    return new Signal.Computed(() => $page.get()?.cursor ?? null);
  }
}
