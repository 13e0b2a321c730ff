import { guard } from "lit-html/directives/guard.js";
import { addFromModule, getRelativeTimeBase } from "../../core/utils.ts";
import type { FeedGeneratorView } from "../../core/wire.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { feedErrorTemplate } from "../shared/feedError.ts";
import type { DrawnFeeds } from "./drawnFeeds.ts";
import type { HomeFeeds } from "./feeds.ts";
import { acceptsFeedback } from "./seenPosts.ts";

/** Of the timeline and of lists, which have no maker's server, posts read nothing but the address. */
const asFeedGenerator = (item: HydratedPinnedItem) => item as FeedGeneratorView;

const withFeedback = (send: (feedback: typeof import("./feedback.ts")) => unknown) =>
  void addFromModule(() => import("./feedback.ts"), send);

export interface FeedSurroundings extends Pick<ScreenCall, "root" | "context"> {
  feeds: HomeFeeds;
  drawnFeeds: DrawnFeeds;
}

/** Drawn anew only when something of this feed has changed: a like in one must not cost a look at all others. */
export function feedContentsTemplate(
  item: HydratedPinnedItem,
  { root, context, feeds, drawnFeeds }: FeedSurroundings,
): unknown {
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = context;
  const { derived, requests, mutations } = dataLayer;
  const { uri } = item;
  const { error, loading } = requests.statusStore.$statuses.get(`loadNextFeedPage-${uri}`);
  const isRetrying = error !== null && loading;
  const feed = derived.$hydratedFeeds.get(uri);
  const isComplete = drawnFeeds.isDrawnWhole(uri);
  const currentUser = derived.$currentUser.get();
  const showLessInteractions = derived.$showLessInteractions.get(uri);
  const inputs = [item, feed, isComplete, currentUser, showLessInteractions, error, isRetrying];
  return guard([...inputs, getRelativeTimeBase()], () =>
    postFeedTemplate({
      feed: isComplete ? feed : drawnFeeds.takeFirstPosts(feed),
      currentUser,
      currentUserDid: derived.$currentUserDid.get(),
      isAuthenticated,
      feedGenerator: asFeedGenerator(item),
      hiddenPostUris: showLessInteractions.flatMap((interaction) => interaction.item ?? []),
      postInteractionHandler: interactionHandlers.postInteractionHandler,
      enableFeedFeedback: acceptsFeedback(item),
      onClickShowLess: (post, feedContext) =>
        withFeedback(({ handleShowLess }) => handleShowLess(root, { post, feedContext, item, mutations })),
      onClickShowMore: (post, feedContext) =>
        withFeedback(({ handleShowMore }) => handleShowMore({ post, feedContext, item, mutations })),
      onLoadMore: isComplete ? () => feeds.loadPage(uri) : undefined,
      showEndMessage: isComplete,
      failure: feedErrorTemplate(requests, uri, "creator" in item ? item.creator : null),
      pluginService,
    }),
  );
}
