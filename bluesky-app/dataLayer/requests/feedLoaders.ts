/*
 * Builds the loaders that fetch from the API and write the answers to the data store. Those that
 * page share one path: read the stored cursor, or take an empty one for a reload, fetch, store any
 * posts, then write the page together with the cursor it was asked for with. That cursor lets the
 * write drop a page that another one overtook. Pinned items take a different path: they are
 * resolved from the preferences and checked against them again after the requests.
 */
import { FOLLOWING_FEED_URI } from "../../core/config.ts";
import {
  formatTag,
  getLocalRefsFromDraft,
  getPostsFromFeed,
  isFeedGeneratorUri,
} from "../../core/dataHelpers.ts";
import type { PinnedItem, SavedFeed } from "../../core/wire.ts";
import { isPassing } from "../../network/api.ts";
import { readCollectionCursor, writePageToCollection } from "./collections.ts";
import type { PostLoaderDeps } from "./deps.ts";

export interface PageOptions {
  /** Starts again from the first page and replaces what is loaded. */
  reload?: boolean;
  limit?: number;
}
export interface FeedPageOptions extends PageOptions {
  /** False once the reader has gone on: another page may show the feed by then, and must not be started again. */
  isWanted?: () => boolean;
}
export interface FeedDescriptor {
  type: string;
  uri: string;
}
export type AuthorFeedType = "posts" | "replies" | "media" | "likes";
export type PostSort = "top" | "latest";

interface RequestOptions {
  limit: number;
  cursor: string;
  labelers: string[];
}

/** Feeds, and the collections that the account keeps. */
export function createFeedLoaders(deps: PostLoaderDeps) {
  const {
    api,
    dataStore,
    draftMediaStore,
    events,
    requireLabelers,
    requirePreferences,
    _loadPostDependencies,
    _storePostsWithParents,
  } = deps;

  function requestFeedPage({ type, uri }: FeedDescriptor, options: RequestOptions) {
    switch (type) {
      case "timeline":
        return api.getFollowingFeed(options);
      case "list":
        return api.getListFeed(uri, options);
      case "feed":
        return api.getFeed(uri, options);
      default:
        // `type` is a plain string, so an unknown one gets this far and rejects the loader before
        // anything is requested.
        throw new Error(`Unknown pinned item type: ${type}`);
    }
  }

  async function loadNextFeedPage(
    descriptor: FeedDescriptor,
    { reload = false, limit = 31, isWanted = () => true }: FeedPageOptions = {},
  ): Promise<void> {
    const { uri } = descriptor;
    const labelers = await requireLabelers();
    // A reload asks with "" even while "b" is stored. The two would not match at the write, which
    // is why `reload` is also passed on as `overwrite`.
    const cursor = reload ? "" : readCollectionCursor(dataStore.$feeds, uri);
    const page = await requestFeedPage(descriptor, { limit, cursor, labelers });
    const posts = getPostsFromFeed(page);
    await _loadPostDependencies(posts);
    // Comes before the collection is written, so that the feed doesn't change ahead of its posts.
    dataStore.setPosts(posts);
    // A reload overwrites without comparing cursors, so it has to be stopped here. A feed with
    // nothing stored still takes the page. The posts above stay stored either way.
    if (reload && !isWanted() && dataStore.$feeds.get(uri)) return;
    // Plugins decide what to hide before anybody sees the page.
    await events.emitAsync("feedLoaded", { feedURI: uri, feed: page, reload });
    // Other loads may have finished during the waits above. If two calls asked with "b" and the
    // first moved the cursor to "c", the second is dropped here.
    writePageToCollection(dataStore.$feeds, "feed", page, {
      key: uri,
      requestCursor: cursor,
      overwrite: reload,
    });
  }

  function requestAuthorFeedPage(did: string, feedType: AuthorFeedType, options: RequestOptions) {
    switch (feedType) {
      case "posts":
        return api.getAuthorFeed(did, { ...options, filter: "posts_and_author_threads", includePins: true });
      case "replies":
        return api.getAuthorFeed(did, { ...options, filter: "posts_with_replies", includePins: false });
      case "media":
        return api.getAuthorFeed(did, { ...options, filter: "posts_with_media", includePins: false });
      case "likes":
        return api.getActorLikes(did, options);
      default:
        throw new Error(`Unknown feed type: ${feedType}`);
    }
  }

  async function loadNextAuthorFeedPage(
    did: string,
    feedType: AuthorFeedType,
    { reload = false, limit = 31 }: PageOptions = {},
  ): Promise<void> {
    // Each feed type of an account pages on its own, with its own cursor.
    const key = `${did}-${feedType}`;
    const cursor = reload ? "" : readCollectionCursor(dataStore.$authorFeeds, key);
    const labelers = await requireLabelers();
    const page = await requestAuthorFeedPage(did, feedType, { limit, cursor, labelers });
    const posts = getPostsFromFeed(page);
    await _loadPostDependencies(posts);
    dataStore.setPosts(posts);
    writePageToCollection(dataStore.$authorFeeds, "feed", page, {
      key,
      requestCursor: cursor,
      overwrite: reload,
    });
  }

  async function loadHashtagFeed(
    hashtag: string,
    sort: PostSort,
    { reload = false, limit = 25 }: PageOptions = {},
  ): Promise<void> {
    // The sort is part of the key because a cursor of the "top" list means nothing in the "latest"
    // one.
    const key = `${hashtag}-${sort}`;
    const cursor = reload ? "" : readCollectionCursor(dataStore.$hashtagFeeds, key);
    const labelers = await requireLabelers();
    const page = await api.searchPosts(formatTag(hashtag), { sort, limit, cursor, labelers });
    await _storePostsWithParents(page.posts, labelers);
    writePageToCollection(dataStore.$hashtagFeeds, "posts", page, {
      key,
      requestCursor: cursor,
      overwrite: reload,
      // New posts push listed ones into the next page.
      dedupeBy: "uri",
    });
  }

  async function loadBookmarks({ reload = false, limit = 31 }: PageOptions = {}): Promise<void> {
    const cursor = reload ? "" : readCollectionCursor(dataStore.$bookmarks);
    const labelers = await requireLabelers();
    const page = await api.getBookmarks({ limit, cursor, labelers });
    await _storePostsWithParents(
      page.bookmarks.map((bookmark) => bookmark.item),
      labelers,
    );
    // Recent local changes are applied to the answer before it is stored. The last argument is
    // true when the page was asked for from the start: on a reload, a first load, or a load after
    // the last page.
    const bookmarks = dataStore.recentBookmarkChanges.applyTo("", page.bookmarks, !cursor);
    writePageToCollection(
      dataStore.$bookmarks,
      "bookmarks",
      { ...page, bookmarks },
      { requestCursor: cursor, overwrite: reload },
    );
  }

  async function loadDrafts({ reload = false }: PageOptions = {}): Promise<void> {
    const cursor = reload ? "" : readCollectionCursor(dataStore.$drafts);
    const page = await api.getDrafts({ cursor });
    const drafts = dataStore.recentDraftChanges.applyTo("", page.drafts, !cursor);
    writePageToCollection(
      dataStore.$drafts,
      "drafts",
      { ...page, drafts },
      { requestCursor: cursor, overwrite: reload },
    );
    // Runs after the drafts are written, so they stay listed if their media fails to load; the
    // loader then still rejects.
    await draftMediaStore.load(drafts.flatMap((view) => getLocalRefsFromDraft(view.draft)));
  }

  // Turns the pinned entries of the preferences into tabs, in the same order. When a request fails
  // in a way that a retry may mend, it stores the tabs it could build and then rejects.
  async function loadPinnedItems(): Promise<void> {
    const pinned = (await requirePreferences()).getPinnedFeeds();
    const valuesOf = (type: string) => pinned.filter((item) => item.type === type).map((item) => item.value);
    const feedUris = valuesOf("feed").filter(isFeedGeneratorUri);
    const listUris = valuesOf("list");
    // Feeds share one request and each list has its own. Settling them all keeps one failure from
    // discarding the other answers. With no feeds pinned, the empty array counts as a fulfilled
    // answer.
    const [generators, ...lists] = await Promise.allSettled([
      feedUris.length > 0 ? api.getFeedGenerators(feedUris) : [],
      ...listUris.map((uri) => api.getList(uri)),
    ] as const);
    const pinnedNow = (await requirePreferences()).getPinnedFeeds();
    // Compares by position, so a mere move counts: [a, b] against [b, a] differs at index 0. The
    // lengths are compared as well, since `every` would miss an entry added at the end.
    const isSame = ({ value }: SavedFeed, index: number) => value === pinnedNow[index]?.value;
    // Pinned, unpinned or moved meanwhile: this answer would bring the old tabs back.
    if (pinned.length !== pinnedNow.length || !pinned.every(isSame)) return loadPinnedItems();
    // Keyed by URI, because the answers are grouped by type while the tabs follow the pinned
    // order.
    const items = new Map<string, PinnedItem>();
    const hasFeeds = generators.status === "fulfilled";
    let failure: unknown = hasFeeds ? undefined : generators.reason;
    // After a failed request the generators stored earlier stand in; those not stored are skipped
    // below.
    const feeds = hasFeeds ? generators.value : feedUris.map((uri) => dataStore.$feedGenerators.get(uri));
    for (const feed of feeds) {
      if (!feed) continue;
      dataStore.$feedGenerators.set(feed.uri, feed);
      items.set(feed.uri, { type: "feed", data: feed });
    }
    for (const [index, uri] of listUris.entries()) {
      // Settled answers keep the order of the requests, so the index fits once the generators are
      // split off.
      const answer = lists[index];
      // A passing failure is remembered, the first one winning, and the list stored earlier is
      // used. With any other failure the list gets no tab, and the loader doesn't fail because of
      // it.
      if (answer?.status === "fulfilled") dataStore.setList(answer.value.list, uri);
      else if (isPassing(answer?.reason)) failure ??= answer?.reason;
      else continue;
      const list = dataStore.$lists.get(uri);
      if (list) items.set(uri, { type: "list", data: list });
    }
    const timeline: PinnedItem = {
      type: "timeline",
      data: { uri: FOLLOWING_FEED_URI, displayName: "Following" },
    };
    const pinnedItems = pinned.flatMap(({ type, value }) => {
      if (type === "timeline") return [timeline];
      const item = items.get(value);
      // An entry whose data wasn't found, or was found under another type, is left out.
      return item?.type === type ? [item] : [];
    });
    if (!failure) return dataStore.setPinnedItems(pinnedItems);
    // A tab that is missing comes with the next try, and may be the selected one.
    if (pinnedItems.length > 0) dataStore.$pinnedItems.set(pinnedItems);
    // Thrown even when some tabs were stored, so the caller learns that the set is incomplete.
    throw failure;
  }

  async function loadFeedGenerator(uri: string): Promise<void> {
    dataStore.$feedGenerators.set(uri, await api.getFeedGenerator(uri));
  }

  async function loadList(uri: string): Promise<void> {
    // One entry is enough, as only the list itself is taken from the answer.
    const { list } = await api.getList(uri, { limit: 1 });
    dataStore.setList(list, uri);
  }

  async function loadStarterPack(uri: string): Promise<void> {
    dataStore.$starterPacks.set(uri, await api.getStarterPack(uri));
  }

  async function loadTrends({ limit = 5 }: { limit?: number } = {}): Promise<void> {
    const { trends = [] } = await api.getTrends({ limit });
    const links = new Set<string>();
    dataStore.$trends.set(
      trends.filter(({ link }) => {
        // Checked before the link is added, so the first trend of a link stays: links a, b, a
        // leave a, b.
        const isNew = !links.has(link);
        links.add(link);
        return isNew;
      }),
    );
  }

  return {
    loadNextFeedPage,
    loadNextAuthorFeedPage,
    loadHashtagFeed,
    loadBookmarks,
    loadDrafts,
    loadPinnedItems,
    loadFeedGenerator,
    loadList,
    loadStarterPack,
    loadTrends,
  };
}
