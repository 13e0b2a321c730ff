import { FOLLOWING_FEED_URI } from "../../config.ts";
import { isFollowingFeedUri, isPostView } from "../../dataHelpers.ts";
import { ComputedMap, Signal } from "../../signals.ts";
import type {
  FeedGeneratorView,
  FeedInteraction,
  FeedViewPost,
  ListView,
  PinnedItem,
  Post,
  PostView,
} from "../../wire.ts";
import type { SearchResults } from "../dataStore.ts";
import {
  filterAlgorithmicFeed,
  filterAuthorFeed,
  filterBookmarksFeed,
  filterFollowingFeed,
} from "../feedFilters.ts";
import { DerivedProfiles } from "./profiles.ts";

/** A home tab with what its title and address need. */
export type HydratedPinnedItem =
  | (Extract<PinnedItem, { type: "timeline" }> & { uri: string; displayName: string })
  | { type: "list"; data: ListView; uri: string; displayName: string }
  | (FeedGeneratorView & { type: "feed"; data: FeedGeneratorView });

const NO_INTERACTIONS: readonly FeedInteraction[] = [];

/** Feeds, searches and bookmarks: pages of posts, and what is left out of them. */
export class DerivedFeeds extends DerivedProfiles {
  readonly $hydratedFeeds = new ComputedMap((feedUri: string) => {
    const page = this.dataStore.$feeds.get(feedUri);
    const preferences = this.$preferences.get();
    if (!page || !preferences) return null;
    const feed = { feed: this.#hydrateItems(page.feed, true), cursor: page.cursor };
    const keepFlags = this.hiddenFeedItemsStore.$items.get(feedUri) ?? {};
    return isFollowingFeedUri(feedUri)
      ? filterFollowingFeed(feed, this.$currentUser.get(), preferences, keepFlags)
      : filterAlgorithmicFeed(feed, this.isAuthenticated, keepFlags);
  });

  /** By DID and tab, as in "did:plc:abc-replies". */
  readonly $hydratedAuthorFeeds = new ComputedMap((key: string) => {
    const stored = this.dataStore.$authorFeeds.get(key);
    if (!stored) return null;
    const patches = this.patchStore.$authorFeedPatches.get(key) ?? [];
    const page = patches.reduce(
      (patched, { body }) => this.patchStore.applyAuthorFeedPatch(patched, body),
      stored,
    );
    const items = this.#hydrateItems(page.feed, false);
    const isRepliesTab = key.endsWith("-replies");
    const feed = isRepliesTab ? items.filter((item) => item.reply && !item.reason) : items;
    return filterAuthorFeed({ feed, cursor: page.cursor }, this.isAuthenticated);
  });

  /** By tag and order, as in "cats-latest". */
  readonly $hydratedHashtagFeeds = new ComputedMap((key: string) => {
    const page = this.dataStore.$hashtagFeeds.get(key);
    if (!page) return null;
    const feed = this.#hydrateOutsideThread(page.posts).map((post): FeedViewPost => ({ post }));
    return { feed, cursor: page.cursor };
  });

  readonly $hydratedPostQuotes = new ComputedMap((postUri: string) => {
    const page = this.dataStore.$postQuotes.get(postUri);
    return page && { posts: this.#hydrateOutsideThread(page.posts), cursor: page.cursor };
  });

  readonly $hydratedBookmarks = new Signal.Computed(() => {
    const page = this.dataStore.$bookmarks.get();
    if (!page) return null;
    const posts = this.#hydrateOutsideThread(page.bookmarks.map((bookmark) => bookmark.item));
    return filterBookmarksFeed({ feed: posts.map((post) => ({ post })), cursor: page.cursor });
  });

  readonly $postSearchResultsTop = new Signal.Computed(() =>
    this.hydratePostSearchResults(this.dataStore.$postSearchResultsTop),
  );
  readonly $postSearchResultsLatest = new Signal.Computed(() =>
    this.hydratePostSearchResults(this.dataStore.$postSearchResultsLatest),
  );

  /** What the reader wants to see less of; the screens leave these posts out. */
  readonly $showLessInteractions = new ComputedMap(
    (feedUri: string): readonly FeedInteraction[] =>
      this.dataStore.$showLessInteractions.get(feedUri) ?? NO_INTERACTIONS,
  );

  readonly $hydratedPinnedItems = new Signal.Computed(
    () => this.dataStore.$pinnedItems.get()?.map((item) => this.#hydratePinnedItem(item)) ?? null,
  );

  hydratePostSearchResults($results: Signal.State<SearchResults<"posts", PostView> | null>): Post[] | null {
    const results = $results.get();
    return results && this.#hydrateOutsideThread(results.posts);
  }

  #hydrateOutsideThread(posts: readonly Post[]): Post[] {
    return posts.map((post) => this.getPostWithParentAuthor(post.uri)).filter((post) => post !== null);
  }

  #hydrateItems(items: readonly FeedViewPost[], withContext: boolean): FeedViewPost[] {
    return items.map((item) => this.#hydrateItem(item, withContext)).filter((item) => item !== null);
  }

  /** By stored item. A list that draws by identity then redraws only the items that a change touched. */
  readonly #hydratedItems = new WeakMap<FeedViewPost, FeedViewPost>();

  #hydrateItem(item: FeedViewPost, withContext: boolean): FeedViewPost | null {
    const post = this.$hydratedPosts.get(item.post.uri);
    if (!post) return null;
    const root = item.reply && this.#hydrateReference(item.reply.root);
    const parent = item.reply && this.#hydrateReference(item.reply.parent);
    const last = this.#hydratedItems.get(item);
    if (last?.post === post && last.reply?.root === root && last.reply?.parent === parent) return last;
    const hydrated: FeedViewPost = {
      ...(withContext ? { feedContext: item.feedContext } : {}),
      post,
      ...(item.reason ? { reason: item.reason } : {}),
      ...(item.reply && root && parent ? { reply: { ...item.reply, root, parent } } : {}),
    };
    this.#hydratedItems.set(item, hydrated);
    return hydrated;
  }

  #hydrateReference(post: Post): Post {
    return isPostView(post) ? (this.$hydratedPosts.get(post.uri) ?? post) : post;
  }

  #hydratePinnedItem(item: PinnedItem): HydratedPinnedItem {
    switch (item.type) {
      case "timeline":
        return { ...item, uri: FOLLOWING_FEED_URI, displayName: "Following" };
      case "list":
        return { ...item, uri: item.data.uri, displayName: item.data.name };
      default: {
        const data = this.dataStore.$feedGenerators.get(item.data.uri) ?? item.data;
        return { type: "feed", data, ...data };
      }
    }
  }
}
