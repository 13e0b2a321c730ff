/*
 * Builds the operations that a user can run on a post: liking, reposting, bookmarking, hiding,
 * deleting and telling a feed what to show more or less of. Likes, reposts and bookmarks put a
 * patch over the shown post, write to the API, and then copy the confirmed result into the stores
 * through storeRelation. The user's own feeds and the bookmark list are changed after that, and
 * only from confirmed writes. Deleting uses no patch, so stored posts change only once the API
 * call has succeeded.
 */
import { addFeedItemToFeed, getQuotedPost, isEmptyPost } from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import { getCurrentTimestamp } from "../../core/utils.ts";
import type {
  BookmarkView,
  FeedInteraction,
  FeedViewPost,
  PostView,
  PostViewerState,
  Profile,
} from "../../core/wire.ts";
import type { ItemsChange } from "../dataStore.ts";
import { applyPostPatch, changeCount, isFakeUri, type PostPatch } from "../patches.ts";
import { writeForCertain } from "../writeForCertain.ts";
import {
  changeCell,
  changeEntry,
  countOwn,
  type MutationDeps,
  markDeleted,
  writeOptimistically,
} from "./deps.ts";
import { prepareCount } from "./postCounts.ts";
import { createRelation, deleteRelation } from "./relations.ts";

/**
 * A like or repost holds the URI of its record, while "bookmarked" holds a plain boolean. That is
 * why storeRelation takes string, boolean and undefined alike.
 */
type Relation = "like" | "repost" | "bookmarked";
type RelationCount = "likeCount" | "repostCount" | "bookmarkCount";
type FeedFeedback = "requestLess" | "requestMore";

const CLIENT_MARKS = new Set([
  "badgeLabels",
  "blurLabel",
  "contentLabel",
  "hasMutedWord",
  "isHidden",
  "mediaLabel",
  "parentAuthor",
]);

/** The server's view again: without what hydration and pending patches added for the screen. */
function withoutClientMarks(post: PostView): PostView {
  // A fake URI belongs to a like that is still pending, so the opposite patch takes it back; a
  // real URI leaves the post as it is.
  const unliked = isFakeUri(post.viewer?.like) ? applyPostPatch(post, { type: "removeLike" }) : post;
  // The check reads the original post but the patch goes on top of `unliked`, so a post with both
  // a pending like and a pending repost loses both.
  const plain = isFakeUri(post.viewer?.repost) ? applyPostPatch(unliked, { type: "deleteRepost" }) : unliked;
  // The replacer meets every key at every depth, so marks on the author or on an embedded post go
  // too. Returning undefined makes JSON.stringify leave the property out.
  const text = JSON.stringify(plain, (name, value: unknown) => {
    const isPending = (name === "following" || name === "blocking") && isFakeUri(value);
    return isPending || CLIENT_MARKS.has(name) ? undefined : value;
  });
  // Parsing yields a separate copy, so the view that the caller still shows is not changed.
  return JSON.parse(text);
}

/** What the user does with a post, and what the feeds that show it learn from that. */
export function createPostMutations(deps: MutationDeps) {
  const { api, dataStore, patchStore, preferencesProvider } = deps;
  const { $posts, $authorFeeds, $bookmarks, $currentUser } = dataStore;

  // Nothing is patched until the returned function is called. That call adds the patch and hands
  // back its removal by id, so other patches on the same post stay in place.
  const patchPost = (uri: string, type: PostPatch["type"]) => () => {
    const id = patchStore.addPostPatch(uri, { type });
    return () => patchStore.removePostPatch(uri, id);
  };

  // Gives undefined both for a post that isn't stored and for the placeholder of a deleted one.
  const latestViewer = (uri: string): PostViewerState | undefined => {
    const post = $posts.get(uri);
    return post && !isEmptyPost(post) ? post.viewer : undefined;
  };

  // Asks the API instead of the store, because the relation may have been made or removed
  // elsewhere. A post that doesn't come back gives undefined.
  const findNewestViewer = async ({ uri }: PostView) => (await api.getPosts([uri]))[0]?.viewer;

  // Liking and unliking pass the same description, and with it the same key, so both are
  // recognizable as being about one relation. It is built anew for each call, so `looksFirst` is
  // decided when the user acts.
  const likeOf = (post: PostView) => ({
    key: `like-${post.uri}`,
    readStored: () => latestViewer(post.uri)?.like,
    findNewest: async () => (await findNewestViewer(post))?.like,
    looksFirst: dataStore.isPostOld(post.uri),
    create: () => api.createLikeRecord(post),
  });
  const repostOf = (post: PostView) => ({
    key: `repost-${post.uri}`,
    readStored: () => latestViewer(post.uri)?.repost,
    findNewest: async () => (await findNewestViewer(post))?.repost,
    looksFirst: dataStore.isPostOld(post.uri),
    create: () => api.createRepostRecord(post),
  });

  /** Writes what the server confirmed, unless a reload has already brought it. */
  function storeRelation(
    post: PostView,
    relation: Relation,
    value: string | boolean | undefined,
    count: RelationCount,
  ): void {
    // Returns the very same object when there is nothing to change, which the caller uses as its
    // test. With likeCount 10 and no like, a new URI gives 11; running it again finds that URI and
    // leaves 11 alone.
    const update = (view: PostView): PostView => {
      const shown = view.viewer?.[relation];
      // A new value must match exactly, but for a removal false, undefined and a missing viewer
      // all count as already removed.
      if (value ? shown === value : !shown) return view;
      // The count moves only when the relation appears or disappears. Replacing one record URI
      // with another keeps the number.
      const counts = Boolean(shown) === Boolean(value) ? {} : changeCount(view, count, value ? 1 : -1);
      return { ...view, ...counts, viewer: { ...view.viewer, [relation]: value } };
    };
    // Kept even when the post isn't stored or is deleted. The function may therefore meet views
    // that already contain the change, which its early return leaves alone.
    dataStore.recentPostChanges.add(post.uri, update);
    // The fallback is the view that the caller held, which may carry pending patches and screen
    // marks; these must not be stored as if the server had confirmed them.
    const latest = untrack(() => $posts.get(post.uri)) ?? withoutClientMarks(post);
    // A deleted post stays deleted.
    if (isEmptyPost(latest)) return;
    const updated = update(latest);
    // An unchanged object means that the store already agrees, so it isn't written again.
    if (updated !== latest) $posts.set(post.uri, updated);
  }

  // Feeds are stored under the account's DID and the tab, as in "did:plc:me-likes". Without a
  // signed-in user there is no such key, and nothing happens.
  function changeOwnFeed(
    tab: "likes" | "posts",
    change: (feed: FeedViewPost[], user: Profile) => FeedViewPost[],
  ): void {
    const user = untrack(() => $currentUser.get());
    if (!user) return;
    changeEntry($authorFeeds, `${user.did}-${tab}`, (page) => {
      const feed = change(page.feed, user);
      // `change` signals "nothing to do" by returning the array it was given; the page then keeps
      // its identity too.
      return feed === page.feed ? page : { ...page, feed };
    });
  }

  // The same function is kept for later and run on the loaded list, so it must cope with a list
  // that already has the change. Its second argument tells whether the list starts at the newest
  // bookmark.
  function changeBookmarks(change: ItemsChange<BookmarkView>): void {
    dataStore.recentBookmarkChanges.add("", change);
    changeCell($bookmarks, (page) => ({ ...page, bookmarks: change(page.bookmarks, true) }));
  }

  /** Recorded first: the post leaves the feed at once, and comes back when the feed's operator can't be told. */
  async function sendFeedback(
    event: FeedFeedback,
    postUri: string,
    feedUri: string,
    feedContext: string | null | undefined,
    feedProxyUrl: string | null | undefined,
  ): Promise<void> {
    // A missing or empty feedContext is left out of the object altogether instead of being sent as
    // null.
    const interaction: FeedInteraction = {
      item: postUri,
      event: `app.bsky.feed.defs#${event}`,
      ...(feedContext ? { feedContext } : {}),
    };
    const $sent = event === "requestLess" ? dataStore.$showLessInteractions : dataStore.$showMoreInteractions;
    // Read afresh each time, because other feedback may be recorded while the request is on its
    // way.
    const readSent = () => untrack(() => $sent.get(feedUri)) ?? [];
    $sent.set(feedUri, [...readSent(), interaction]);
    // Without a proxy URL there is nobody to tell, so the feedback stays recorded and the call
    // succeeds.
    if (!feedProxyUrl) return;
    try {
      await api.sendInteractions([interaction], feedProxyUrl);
    } catch (error) {
      console.error("Failed to send feed feedback", error);
      // Compares by object identity, so only this call's entry is taken back, even if equal
      // feedback for the same post was recorded twice.
      $sent.set(
        feedUri,
        readSent().filter((other) => other !== interaction),
      );
      // The caller still has to learn of the failure, after the record has been taken back.
      throw error;
    }
  }

  return {
    addLike: (post: PostView): Promise<void> =>
      createRelation(deps, likeOf(post), {
        patch: patchPost(post.uri, "addLike"),
        // Runs with the confirmed record. The liked post goes to the top of the user's likes
        // unless a reload has already put it there.
        store: ({ uri }) => {
          storeRelation(post, "like", uri, "likeCount");
          changeOwnFeed("likes", (feed) =>
            feed.some((item) => item.post.uri === post.uri) ? feed : [{ post }, ...feed],
          );
        },
      }),

    /** The post stays in the feed of likes until the next load: the user may want it back. */
    removeLike: (post: PostView): Promise<void> =>
      deleteRelation(deps, likeOf(post), {
        patch: patchPost(post.uri, "removeLike"),
        shownUri: post.viewer?.like,
        // The URI comes from the helper and replaces the one in the view, which may be fake or out
        // of date because the view was taken from the screen.
        remove: (like) => api.deleteLikeRecord({ ...post, viewer: { ...post.viewer, like } }),
        store: () => storeRelation(post, "like", undefined, "likeCount"),
      }),

    createRepost: (post: PostView): Promise<void> =>
      createRelation(deps, repostOf(post), {
        patch: patchPost(post.uri, "createRepost"),
        store: ({ uri, cid }) => {
          storeRelation(post, "repost", uri, "repostCount");
          changeOwnFeed("posts", (feed, user) => {
            // Only a repost by this user counts. The post itself, or somebody else's repost of it,
            // may stand in the same feed without preventing the new entry.
            const isOwnRepost = ({ post: { uri: itemUri }, reason }: FeedViewPost) =>
              itemUri === post.uri &&
              reason?.$type === "app.bsky.feed.defs#reasonRepost" &&
              reason.by.did === user.did;
            if (feed.some(isOwnRepost)) return feed;
            const indexedAt = getCurrentTimestamp();
            return addFeedItemToFeed(
              { post, reason: { $type: "app.bsky.feed.defs#reasonRepost", by: user, uri, cid, indexedAt } },
              feed,
            );
          });
        },
      }),

    deleteRepost: (post: PostView): Promise<void> =>
      deleteRelation(deps, repostOf(post), {
        patch: patchPost(post.uri, "deleteRepost"),
        shownUri: post.viewer?.repost,
        remove: (repost) => api.deleteRepostRecord({ ...post, viewer: { ...post.viewer, repost } }),
        // Matches the repost record and not the post, so the user's original post stays in the
        // feed when only its repost is removed.
        store: (repost) => {
          storeRelation(post, "repost", undefined, "repostCount");
          changeOwnFeed("posts", (feed) =>
            feed.filter(
              ({ reason }) => reason?.$type !== "app.bsky.feed.defs#reasonRepost" || reason.uri !== repost,
            ),
          );
        },
      }),

    addBookmark: (post: PostView): Promise<void> =>
      writeOptimistically(deps, {
        key: `bookmark-${post.uri}`,
        patch: patchPost(post.uri, "addBookmark"),
        // The stores are touched only after the API call has resolved; a rejection skips both
        // changes.
        write: async () => {
          await api.createBookmark(post);
          storeRelation(post, "bookmarked", true, "bookmarkCount");
          const { uri, cid } = post;
          // A list that doesn't begin at the start is left alone, or the new bookmark would turn
          // up again in the middle. One already present isn't added twice.
          changeBookmarks((bookmarks, isStart) =>
            !isStart || bookmarks.some(({ item }) => item.uri === uri)
              ? bookmarks
              : [{ item: { ...post }, subject: { uri, cid } }, ...bookmarks],
          );
        },
      }),

    removeBookmark: (post: PostView): Promise<void> =>
      writeOptimistically(deps, {
        key: `bookmark-${post.uri}`,
        patch: patchPost(post.uri, "removeBookmark"),
        write: async () => {
          await api.deleteBookmark(post);
          storeRelation(post, "bookmarked", false, "bookmarkCount");
          // Unlike adding, removing ignores where the list starts, since the bookmark may be in
          // any part of it.
          changeBookmarks((bookmarks) => bookmarks.filter(({ item }) => item.uri !== post.uri));
        },
      }),

    /** The preferences keep the post hidden once the patch has gone. */
    async hidePost({ uri }: Pick<PostView, "uri">): Promise<void> {
      // The patch goes on before the preferences are written and comes off whether that succeeds
      // or fails. On success the saved preferences already hide the post by then.
      const removePatch = patchPost(uri, "hidePost")();
      // Returning the same preferences for a post that is already hidden avoids a second entry.
      const change = () =>
        preferencesProvider.changePreferences(
          (preferences) => (preferences.isPostHidden(uri) ? preferences : preferences.hidePost(uri)),
          { logFailedWrite: true },
        );
      await untrack(change).finally(removePatch);
    },

    async deletePost(post: Pick<PostView, "uri">): Promise<void> {
      // The reply parent and the quoted post are known only from the stored copy, so they are read
      // before the deletion. A post that isn't stored yields no URIs for the two counts.
      const stored = untrack(() => $posts.get(post.uri));
      const known = stored && !isEmptyPost(stored) ? stored : null;
      const quoted = known && getQuotedPost(known);
      const counts = [
        prepareCount(deps, known?.record?.reply?.parent.uri, "replyCount", -1),
        prepareCount(deps, quoted?.uri, "quoteCount", -1),
      ];
      // A rejection ends the method here, with counts and stored post untouched.
      await writeForCertain(() => api.deletePost(post));
      for (const count of counts) count();
      countOwn(deps, "postsCount", -1);
      markDeleted(deps, post.uri);
    },

    sendShowLessInteraction: (
      postUri: string,
      feedUri: string,
      feedContext?: string | null,
      feedProxyUrl?: string | null,
    ): Promise<void> => sendFeedback("requestLess", postUri, feedUri, feedContext, feedProxyUrl),

    sendShowMoreInteraction: (
      postUri: string,
      feedUri: string,
      feedContext?: string | null,
      feedProxyUrl?: string | null,
    ): Promise<void> => sendFeedback("requestMore", postUri, feedUri, feedContext, feedProxyUrl),
  };
}
