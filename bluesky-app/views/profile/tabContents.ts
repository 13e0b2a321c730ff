/*
 * Chooses and fills the content of one profile tab: labels, feeds, lists or posts. Data and
 * request errors come from the data layer, and further pages are asked for through the page's
 * loader. Changing a label setting is the one thing written from here.
 */
import { showToast } from "../../core/page/toasts.ts";
import type { LabelerView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { feedGeneratorListItemTemplate, feedsFeedTemplate } from "../../ui/lists/feedRows.ts";
import { listFeedTemplate } from "../../ui/lists/listRows.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ViewContext } from "../../viewContext.ts";
import { labelerSettingsTemplate } from "./labelerSettings.ts";
import type { ProfileLoader } from "./loading.ts";
import type { ProfileTab } from "./tabs.ts";

/**
 * labelerInfo is null for an account that is not a labeler.
 */
interface TabContentOptions {
  did: string;
  context: ViewContext;
  loader: ProfileLoader;
  labelerInfo: LabelerView | null;
  isSubscribed: boolean;
}

/**
 * Called for each tab at each drawing, hidden ones included, so it only reads what is stored and
 * starts no request itself.
 */
export function tabContentTemplate(tab: ProfileTab, options: TabContentOptions): unknown {
  const { did, context, loader, labelerInfo, isSubscribed } = options;
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  const { derived, requests, mutations } = dataLayer;
  if (tab === "labeler-settings") {
    return labelerSettingsTemplate({
      labelerInfo,
      isSubscribed,
      labelerSettings: derived.$labelerSettings.get(did),
      // The promise can be dropped, because updateLabelerSetting handles its own failure.
      onClick: (label, visibility) =>
        void updateLabelerSetting(mutations, { labelerDid: did, label, visibility }),
    });
  }
  if (tab === "feeds") {
    const page = derived.$actorFeeds.get(did);
    const currentUserDid = derived.$currentUserDid.get();
    return feedsFeedTemplate({
      items: page?.feeds,
      renderItem: (feedGenerator) => feedGeneratorListItemTemplate({ feedGenerator, currentUserDid }),
      emptyMessage: "No custom feeds.",
      failure: requestErrorTemplate(requests, `loadActorFeeds-${did}`, "Error loading feeds"),
      hasMore: page?.cursor,
      // Called without reload, so it does not ask for the list anew.
      onLoadMore: () => loader.loadFeeds(),
    });
  }
  if (tab === "lists") {
    const page = derived.$actorLists.get(did);
    return listFeedTemplate({
      lists: page?.lists,
      cursor: page?.cursor,
      onLoadMore: () => loader.loadLists(),
      failure: requestErrorTemplate(requests, `loadActorLists-${did}`, "Error loading lists"),
    });
  }
  // The tabs left over are post feeds, stored by account and tab, as in "did:plc:ann-posts".
  return postFeedTemplate({
    feed: derived.$hydratedAuthorFeeds.get(`${did}-${tab}`),
    currentUser: derived.$currentUser.get(),
    currentUserDid: derived.$currentUserDid.get(),
    isAuthenticated,
    postInteractionHandler: interactionHandlers.postInteractionHandler,
    // While a page of this feed is under way, the loader returns that same promise, so repeated
    // calls send one request.
    onLoadMore: () => loader.loadAuthorFeed(tab),
    showEndMessage: true,
    failure: requestErrorTemplate(requests, `loadNextAuthorFeedPage-${did}-${tab}`, "Error loading posts"),
    pluginService,
  });
}

/**
 * Tells the reader of a failure in a toast and does not throw it on.
 */
async function updateLabelerSetting(
  mutations: DataLayer["mutations"],
  setting: Parameters<DataLayer["mutations"]["updateLabelerSetting"]>[0],
): Promise<void> {
  try {
    await mutations.updateLabelerSetting(setting);
  } catch (error) {
    console.error("Failed to update labeler setting", error);
    showToast("Failed to update labeler setting", { style: "error" });
  }
}
