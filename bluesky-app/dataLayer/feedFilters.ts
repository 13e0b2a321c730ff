/*
 * Builds the filter chain for each kind of feed and runs a page through it. Each exported function
 * picks its filters and their order, and a shared helper composes them and applies them to the
 * items. The order matters around deduplication, because an item removed earlier can't claim its
 * thread, while one removed later has already displaced its siblings.
 */
import type { PagedCollection } from "../core/wire.ts";
import { FeedFilter, type FeedItem } from "./feedFilters/feedFilter.ts";
import {
  DedupeFeed,
  FilterByFollowing,
  FilterEmptyPosts,
  FilterQuotePosts,
  FilterReplies,
  FilterReposts,
} from "./feedFilters/kindFilters.ts";
import {
  FilterBlockedPosts,
  FilterBlockedQuotes,
  FilterContentLabeledPosts,
  FilterHiddenPosts,
  FilterMutedPosts,
  FilterMutedQuotes,
  FilterPluginFilteredPosts,
  FilterUnauthorizedPosts,
  type PluginKeepFlags,
} from "./feedFilters/moderationFilters.ts";
import type { Preferences } from "./preferences.ts";

type Feed = PagedCollection<"feed", FeedItem>;

/**
 * The cursor is returned untouched, so a page can come back short or even empty and still lead on
 * to the next one.
 */
function filterFeed({ feed, cursor }: Feed, filters: FeedFilter[]): Feed {
  return { feed: FeedFilter.compose(...filters).filterFeedItems(feed), cursor };
}

/** The home timeline. Threads are reduced to one item before blocks and mutes are looked at. */
export function filterFollowingFeed(
  feed: Feed,
  currentUser: { did: string } | null,
  preferences: Preferences,
  keepFlags: PluginKeepFlags,
): Feed {
  // The preference may be missing; the optional chaining below then adds none of the three
  // switchable filters.
  const view = preferences.getFollowingFeedPreference();
  // The following and kind filters run before deduplication. Otherwise a reply that is about to be
  // dropped could be the first of its thread and take a later, wanted item with it.
  return filterFeed(feed, [
    new FilterByFollowing(currentUser),
    ...(view?.hideReposts ? [new FilterReposts()] : []),
    ...(view?.hideReplies ? [new FilterReplies()] : []),
    ...(view?.hideQuotePosts ? [new FilterQuotePosts()] : []),
    new FilterEmptyPosts(),
    new DedupeFeed(),
    new FilterBlockedQuotes(),
    new FilterBlockedPosts(),
    new FilterMutedQuotes(),
    new FilterMutedPosts(),
    new FilterHiddenPosts(),
    new FilterContentLabeledPosts(),
    new FilterPluginFilteredPosts(keepFlags),
  ]);
}

/** Custom feeds and list feeds. */
export function filterAlgorithmicFeed(
  feed: Feed,
  isAuthenticated: boolean,
  keepFlags: PluginKeepFlags,
): Feed {
  return filterFeed(feed, [
    new FilterEmptyPosts(),
    new FilterBlockedQuotes(),
    new FilterBlockedPosts(),
    new DedupeFeed(),
    new FilterMutedQuotes(),
    new FilterMutedPosts(),
    new FilterHiddenPosts(),
    new FilterContentLabeledPosts(),
    new FilterUnauthorizedPosts(isAuthenticated),
    new FilterPluginFilteredPosts(keepFlags),
  ]);
}

/** Profile feeds: whoever opens a profile wants to see its posts, muted or not. */
export function filterAuthorFeed(feed: Feed, isAuthenticated: boolean): Feed {
  // A reply stays on the profile even if its parent or root is gone, and reposts stay even if
  // their thread has already appeared.
  return filterFeed(feed, [
    new FilterEmptyPosts({ checkParents: false }),
    new DedupeFeed({ includeReposts: false }),
    new FilterHiddenPosts(),
    new FilterContentLabeledPosts(),
    new FilterUnauthorizedPosts(isAuthenticated),
  ]);
}

/**
 * Applies no mute, label or duplicate rule: what the reader saved stays as long as the post is
 * there.
 */
export function filterBookmarksFeed(feed: Feed): Feed {
  return filterFeed(feed, [new FilterEmptyPosts()]);
}
