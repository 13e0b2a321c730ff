/*
 * Shows the posts that quote a post, as a feed on the shared engagement screen. Unlike a list of
 * people, it needs the current user and the handler for interactions, which are passed through to
 * the posts.
 */
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { showEngagementScreen } from "./postEngagement.ts";

export function postQuotesView(call: ScreenCall): Promise<void> {
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = call.context;
  const { derived } = dataLayer;
  return showEngagementScreen(call, {
    id: "post-quotes-view",
    title: "Quotes",
    pageTitle: "Quoted by",
    count: "quoteCount",
    words: ["quote", "quotes"],
    loader: "loadPostQuotes",
    errorText: "Error loading quotes",
    list: ({ postUri, loadMore, failure }) => {
      const quotes = derived.$hydratedPostQuotes.get(postUri);
      // The feed expects items with a post inside, so each quote is wrapped. Without quotes the
      // feed stays undefined, which is not the same as an empty one.
      return postFeedTemplate({
        feed: quotes && { feed: quotes.posts.map((post) => ({ post })), cursor: quotes.cursor },
        currentUser: derived.$currentUser.get(),
        currentUserDid: derived.$currentUserDid.get(),
        isAuthenticated,
        coversMuted: true,
        postInteractionHandler: interactionHandlers.postInteractionHandler,
        onLoadMore: () => loadMore(quotes?.cursor ?? null),
        emptyMessage: "No quotes yet.",
        failure,
        pluginService,
      });
    },
  });
}
