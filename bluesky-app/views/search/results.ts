/*
 * Draws the results of one search tab from the signals of the data layer. Each kind first asks
 * stateTemplate for something to stand in its place, such as a spinner, an error or a note that
 * nothing was found; only when that gives null is the list drawn. A failure therefore shows in two
 * ways: instead of the list when there is nothing to show, or handed to the list when earlier
 * results are there. The status is looked up by tab and query, with the same key that the loading
 * uses.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { formatHandle } from "../../core/dataHelpers.ts";
import { pinIconTemplate } from "../../core/icons.ts";
import { linkToFeed } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type { FeedGeneratorView, FeedViewPost, Post } from "../../core/wire.ts";
import { getServerMessage } from "../../network/api.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { feedsFeedTemplate, feedsListItemTemplate } from "../../ui/lists/feedRows.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";
import type { ViewContext } from "../../viewContext.ts";
import { profileListTemplate } from "../shared/profileList.ts";
import { getStatusKey, type SearchTab } from "./tabs.ts";

export interface SearchResultsOptions {
  context: ViewContext;
  query: string;
  onLoadMore: () => Promise<unknown>;
}

/** One object for each post, so that the list redraws only the posts that have changed. */
const feedItems = new WeakMap<Post, FeedViewPost>();
/**
 * The post itself is the key, so a post that comes as a new object gets a new item and is redrawn.
 * The map holds its keys weakly and does not keep old results in memory.
 */
function toFeedItem(post: Post): FeedViewPost {
  const item = feedItems.get(post) ?? { post };
  feedItems.set(post, item);
  return item;
}

/**
 * Top and latest are both searches for posts, so their messages read the same.
 */
const NOUNS = { top: "posts", latest: "posts", profiles: "profiles", feeds: "feeds" };

/**
 * The server's reason is added in brackets only if there is one: without it, a failed search for
 * people reads "Failed to search profiles." The request id goes along, so that the error belongs
 * to this tab and query.
 */
function failureTemplate(tab: SearchTab, { context, query }: SearchResultsOptions): TemplateResult | null {
  const { requests } = context.dataLayer;
  const requestId = getStatusKey(tab, query);
  const reason = getServerMessage(requests.statusStore.$statuses.get(requestId).error);
  const message = `Failed to search ${NOUNS[tab]}${reason ? ` (${reason})` : ""}.`;
  return requestErrorTemplate(requests, requestId, message);
}

/** What stands in the place of results that are on their way, that failed, or of which there are none. */
function stateTemplate(
  tab: SearchTab,
  options: SearchResultsOptions,
  { isLoaded, isEmpty }: { isLoaded: boolean; isEmpty: boolean },
): TemplateResult | null {
  const { context, query } = options;
  const noun = NOUNS[tab];
  const { loading, error } = context.dataLayer.requests.statusStore.$statuses.get(getStatusKey(tab, query));
  // The spinner is for the first load only. While a further page or a new search is loading,
  // results that are there stay on display.
  if (loading && !isLoaded && !error) {
    return html`<div class="search-state" role="status">
      <span class="spinner" aria-hidden="true"></span><span>Searching ${noun}…</span>
    </div>`;
  }
  // With results at hand the error is left to the list, so a further page that fails does not wipe
  // out what was found.
  if (error && isEmpty) return failureTemplate(tab, options);
  // Null, not an empty template, tells the callers to go on to the list, since they join the two
  // with ??.
  return isEmpty ? html`<div class="search-state">No ${noun} found.</div>` : null;
}

function postSearchResultsTemplate(tab: "top" | "latest", options: SearchResultsOptions): TemplateResult {
  const { dataLayer, isAuthenticated, interactionHandlers, pluginService } = options.context;
  const { derived } = dataLayer;
  // Results and cursor must come from the same tab: with the cursor of the other one, the list
  // would misjudge whether more is to come.
  const [$posts, $cursor] =
    tab === "top"
      ? [derived.$postSearchResultsTop, derived.$postSearchCursorTop]
      : [derived.$postSearchResultsLatest, derived.$postSearchCursorLatest];
  const posts = $posts.get();
  const cursor = $cursor.get();
  // A page without posts but with a cursor does not count as empty, because the next page may
  // still have some. So [] with a cursor draws the list, which can load on, while [] without one
  // says that no posts were found.
  const isEmpty = !posts || (posts.length === 0 && !cursor);
  return (
    stateTemplate(tab, options, { isLoaded: posts !== null, isEmpty }) ??
    postFeedTemplate({
      feed: { feed: (posts ?? []).map(toFeedItem), cursor },
      currentUser: derived.$currentUser.get(),
      currentUserDid: derived.$currentUserDid.get(),
      isAuthenticated,
      coversMuted: true,
      postInteractionHandler: interactionHandlers.postInteractionHandler,
      onLoadMore: options.onLoadMore,
      failure: failureTemplate(tab, options),
      pluginService,
    })
  );
}

function profileSearchResultsTemplate(options: SearchResultsOptions): unknown {
  const { derived } = options.context.dataLayer;
  const profiles = derived.$profileSearchResults.get();
  const hasMore = derived.$profileSearchCursor.get();
  // Same rule as for posts: no profiles yet, or none and no further page.
  const isEmpty = !profiles || (profiles.length === 0 && !hasMore);
  return (
    stateTemplate("profiles", options, { isLoaded: profiles !== null, isEmpty }) ??
    profileListTemplate(options.context, {
      profiles,
      hasMore,
      onLoadMore: options.onLoadMore,
      failure: failureTemplate("profiles", options),
    })
  );
}

function pinButtonTemplate({ context }: SearchResultsOptions, feed: FeedGeneratorView): unknown {
  const preferences = context.dataLayer.derived.$preferences.get();
  // Without preferences it is not known whether the feed is pinned, so no button is offered that
  // might do the opposite of what it says.
  if (!preferences) return nothing;
  const isPinned = preferences.isFeedPinned(feed.uri);
  return html`<button
    type="button"
    class=${classnames("rounded-button small-button pin-feed-button", { pinned: isPinned, "primary-button": !isPinned })}
    @click=${(event: Event) => {
      event.stopPropagation();
      return context.interactionHandlers.feedInteractionHandler.handlePinFeed(feed.uri, !isPinned);
    }}
  >${isPinned ? nothing : pinIconTemplate()}${isPinned ? "Unpin feed" : "Pin feed"}</button>`;
}

function feedSearchResultsTemplate(options: SearchResultsOptions): unknown {
  const { derived } = options.context.dataLayer;
  const feeds = derived.$feedSearchResults.get();
  const hasMore = derived.$feedSearchCursor.get();
  const isEmpty = !feeds || (feeds.length === 0 && !hasMore);
  return (
    stateTemplate("feeds", options, { isLoaded: feeds !== null, isEmpty }) ??
    feedsFeedTemplate({
      items: feeds,
      // The button is made inside each row, so every row looks up its own feed in the preferences.
      renderItem: (feed) =>
        feedsListItemTemplate({
          href: linkToFeed(feed),
          avatar: feed.avatar,
          fallbackAvatar: "/img/feed-avatar-fallback.svg",
          title: feed.displayName,
          creatorLine: `by ${formatHandle(feed.creator)}`,
          description: feed.description,
          rightItem: pinButtonTemplate(options, feed),
        }),
      hasMore,
      onLoadMore: options.onLoadMore,
      failure: failureTemplate("feeds", options),
    })
  );
}

/**
 * After the two checks just "top" and "latest" are left, which share one template and differ in
 * the signals they read.
 */
export function searchResultsTemplate(tab: SearchTab, options: SearchResultsOptions): unknown {
  if (tab === "profiles") return profileSearchResultsTemplate(options);
  if (tab === "feeds") return feedSearchResultsTemplate(options);
  return postSearchResultsTemplate(tab, options);
}
