import { FOLLOWING_FEED_URI } from "../../core/config.ts";
import { isFollowingFeedUri, isPostView } from "../../core/dataHelpers.ts";
import { ComputedMap, Signal } from "../../core/signals.ts";
import type {
  FeedGeneratorView,
  FeedInteraction,
  FeedViewPost,
  ListView,
  PagedCollection,
  PinnedItem,
  Post,
  PostView,
} from "../../core/wire.ts";
import {
  filterAlgorithmicFeed,
  filterAuthorFeed,
  filterBookmarksFeed,
  filterFollowingFeed,
} from "../feedFilters.ts";
import type { PostViews, ProfileViews, ViewInputs } from "./viewInputs.ts";

/** A home tab with what its title and address need. */
export type HydratedPinnedItem =
  | (Extract<PinnedItem, { type: "timeline" }> & { uri: string; displayName: string })
  | { type: "list"; data: ListView; uri: string; displayName: string }
  | (FeedGeneratorView & { type: "feed"; data: FeedGeneratorView });

export const TIMELINE: HydratedPinnedItem = {
  type: "timeline",
  data: { uri: FOLLOWING_FEED_URI, displayName: "Following" },
  uri: FOLLOWING_FEED_URI,
  displayName: "Following",
};

const NO_INTERACTIONS: readonly FeedInteraction[] = [];

/** Feeds, searches and bookmarks: pages of posts, and what is left out of them. */
export function createFeedViews(views: ViewInputs & PostViews & ProfileViews) {
  const {
    $currentUser,
    $hydratedPosts,
    $preferences,
    dataStore,
    getPostWithParentAuthor,
    hiddenFeedItemsStore,
    isAuthenticated,
    patchStore,
    userDid,
  } = views;

  const $hydratedFeeds = new ComputedMap((feedUri: string) => {
    const page = dataStore.$feeds.get(feedUri);
    const preferences = $preferences.get();
    if (!page || !preferences) return null;
    const items = page.feed.filter((item) => !isUnwantedRepost(item));
    const feed = { feed: hydrateItems(items, true), cursor: page.cursor };
    const keepFlags = hiddenFeedItemsStore.$items.get(feedUri) ?? {};
    return isFollowingFeedUri(feedUri)
      ? filterFollowingFeed(feed, userDid ? { did: userDid } : $currentUser.get(), preferences, keepFlags)
      : filterAlgorithmicFeed(feed, isAuthenticated, keepFlags);
  });

  /** By DID and tab, as in "did:plc:abc-replies". */
  const $hydratedAuthorFeeds = new ComputedMap((key: string) => {
    const stored = dataStore.$authorFeeds.get(key);
    if (!stored) return null;
    const patches = patchStore.$authorFeedPatches.get(key) ?? [];
    const page = patches.reduce(
      (patched, { body }) => patchStore.applyAuthorFeedPatch(patched, body),
      stored,
    );
    const items = hydrateItems(page.feed, false);
    const isRepliesTab = key.endsWith("-replies");
    const feed = isRepliesTab ? items.filter((item) => item.reply && !item.reason) : items;
    return filterAuthorFeed({ feed, cursor: page.cursor }, isAuthenticated);
  });

  /** By tag and order, as in "cats-latest". */
  const $hydratedHashtagFeeds = new ComputedMap((key: string) => {
    const page = dataStore.$hashtagFeeds.get(key);
    if (!page) return null;
    const feed = hydrateOutsideThread(page.posts).map((post): FeedViewPost => ({ post }));
    return { feed, cursor: page.cursor };
  });

  const $hydratedPostQuotes = new ComputedMap((postUri: string) => {
    const page = dataStore.$postQuotes.get(postUri);
    return page && { posts: hydrateOutsideThread(page.posts), cursor: page.cursor };
  });

  const $hydratedBookmarks = new Signal.Computed(() => {
    const page = dataStore.$bookmarks.get();
    if (!page) return null;
    const posts = hydrateOutsideThread(page.bookmarks.map((bookmark) => bookmark.item));
    return filterBookmarksFeed({ feed: posts.map((post) => ({ post })), cursor: page.cursor });
  });

  const $postSearchResultsTop = new Signal.Computed(() =>
    hydratePostSearchResults(dataStore.$postSearchResultsTop),
  );
  const $postSearchResultsLatest = new Signal.Computed(() =>
    hydratePostSearchResults(dataStore.$postSearchResultsLatest),
  );

  /** What the reader wants to see less of; the screens leave these posts out. */
  const $showLessInteractions = new ComputedMap(
    (feedUri: string): readonly FeedInteraction[] =>
      dataStore.$showLessInteractions.get(feedUri) ?? NO_INTERACTIONS,
  );

  const $hydratedPinnedItems = new Signal.Computed(() => {
    const pinned = dataStore.$pinnedItems.get()?.map((item) => hydratePinnedItem(item)) ?? null;
    // An account that has pinned nothing still reads the people whom it follows.
    return pinned?.length === 0 && isAuthenticated ? [TIMELINE] : pinned;
  });

  function hydratePostSearchResults(
    $results: Signal.State<PagedCollection<"posts", PostView> | null>,
  ): Post[] | null {
    const results = $results.get();
    return results && hydrateOutsideThread(results.posts);
  }

  function hydrateOutsideThread(posts: readonly Post[]): Post[] {
    return posts.map((post) => getPostWithParentAuthor(post.uri)).filter((post) => post !== null);
  }

  /** Whom the reader mutes or blocks is no longer heard in what they repost. */
  function isUnwantedRepost({ reason }: FeedViewPost): boolean {
    if (reason?.$type !== "app.bsky.feed.defs#reasonRepost" || !reason.by) return false;
    const { viewer } = patchStore.$patchedProfiles.get(reason.by.did) ?? reason.by;
    return Boolean(viewer?.muted || viewer?.blocking);
  }

  function hydrateItems(items: readonly FeedViewPost[], withContext: boolean): FeedViewPost[] {
    return items.map((item) => hydrateItem(item, withContext)).filter((item) => item !== null);
  }

  /** By stored item. A list that draws by identity then redraws only the items that a change touched. */
  const hydratedItems = new WeakMap<FeedViewPost, FeedViewPost>();

  function hydrateItem(item: FeedViewPost, withContext: boolean): FeedViewPost | null {
    const post = $hydratedPosts.get(item.post.uri);
    if (!post) return null;
    const root = item.reply && hydrateReference(item.reply.root);
    const parent = item.reply && hydrateReference(item.reply.parent);
    const last = hydratedItems.get(item);
    if (last?.post === post && last.reply?.root === root && last.reply?.parent === parent) return last;
    const hydrated: FeedViewPost = {
      ...(withContext ? { feedContext: item.feedContext } : {}),
      post,
      ...(item.reason ? { reason: item.reason } : {}),
      ...(item.reply && root && parent ? { reply: { ...item.reply, root, parent } } : {}),
    };
    hydratedItems.set(item, hydrated);
    return hydrated;
  }

  function hydrateReference(post: Post): Post {
    return isPostView(post) ? ($hydratedPosts.get(post.uri) ?? post) : post;
  }

  function hydratePinnedItem(item: PinnedItem): HydratedPinnedItem {
    switch (item.type) {
      case "timeline":
        return TIMELINE;
      case "list":
        return { ...item, uri: item.data.uri, displayName: item.data.name };
      default: {
        const data = dataStore.$feedGenerators.get(item.data.uri) ?? item.data;
        return { type: "feed", data, ...data };
      }
    }
  }

  return {
    $hydratedFeeds,
    $hydratedAuthorFeeds,
    $hydratedHashtagFeeds,
    $hydratedPostQuotes,
    $hydratedBookmarks,
    $postSearchResultsTop,
    $postSearchResultsLatest,
    $showLessInteractions,
    $hydratedPinnedItems,
    hydratePostSearchResults,
  };
}
