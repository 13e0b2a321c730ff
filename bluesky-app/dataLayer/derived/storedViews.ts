import { ComputedMap, Signal, type SignalMap } from "../../core/signals.ts";
import type { ContentLabelPreference } from "../preferences/labelSettings.ts";
import type { ViewInputs } from "./viewInputs.ts";

function same<Value>($stored: SignalMap<string, Value>): ComputedMap<string, NonNullable<Value> | null> {
  return new ComputedMap((key) => $stored.get(key));
}

function cursorOf($page: { get(): { cursor?: string | null } | null }): Signal.Computed<string | null> {
  return new Signal.Computed(() => $page.get()?.cursor ?? null);
}

/** What is shown just as it is stored. */
export function createStoredViews({ dataStore, $preferences }: ViewInputs) {
  return {
    $feedGenerators: same(dataStore.$feedGenerators),
    $lists: same(dataStore.$lists),
    $starterPacks: same(dataStore.$starterPacks),
    $actorFeeds: same(dataStore.$actorFeeds),
    $actorLists: same(dataStore.$actorLists),
    $listsWithMembershipByActor: same(dataStore.$listsWithMembershipByActor),
    $profileChatStatus: same(dataStore.$profileChatStatus),
    $labelerInfo: same(dataStore.$labelerInfo),
    $trends: new Signal.Computed(() => dataStore.$trends.get()),
    $chatActorStatus: new Signal.Computed(() => dataStore.$chatActorStatus.get()),
    $selectedFeedUri: new Signal.Computed(() => dataStore.$selectedFeedUri.get()),
    $feedSearchResults: new Signal.Computed(() => dataStore.$feedSearchResults.get()?.feeds ?? null),
    $gifResults: new Signal.Computed(() => dataStore.$gifResults.get()?.gifs ?? null),

    $profileSearchCursor: cursorOf(dataStore.$profileSearchResults),
    $feedSearchCursor: cursorOf(dataStore.$feedSearchResults),
    $gifCursor: cursorOf(dataStore.$gifResults),
    $postSearchCursorTop: cursorOf(dataStore.$postSearchResultsTop),
    $postSearchCursorLatest: cursorOf(dataStore.$postSearchResultsLatest),
    $convoListCursor: cursorOf(dataStore.$convoList),
    $convoRequestListCursor: cursorOf(dataStore.$convoRequestList),
    $notificationCursor: cursorOf(dataStore.$notifications),
    $mentionNotificationCursor: cursorOf(dataStore.$mentionNotifications),

    $recentGifs: new Signal.Computed(() => $preferences.get()?.getRecentGifs() ?? []),
    $labelerSettings: new ComputedMap(
      (labelerDid: string): ContentLabelPreference[] | null =>
        $preferences.get()?.getLabelerSettings(labelerDid) ?? null,
    ),
  };
}
