/*
 * Publishes threads, stores drafts on the server and their media on the device, and carries the
 * results over into the cached feeds, threads, counts and draft list. Each operation waits for its
 * request before it changes those feeds and lists or the media, so a refusal leaves them as they
 * were. The functions share the stores in deps and keep no state of their own. Media errors are
 * logged and not thrown, since the server has accepted the draft by then.
 */
import { FOLLOWING_FEED_URI } from "../../core/config.ts";
import {
  addFeedItemToFeed,
  createNotFoundPost,
  hasOnlyOwnPosts,
  isEmptyPost,
  parseUri,
} from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import type { Draft, DraftView, FeedViewPost, Post, PostView, ThreadNode } from "../../core/wire.ts";
import type { ThreadChange } from "../dataStore.ts";
import { changeCell, changeEntry, countOwn, type MutationDeps, markDeleted } from "./deps.ts";
import { prepareCount } from "./postCounts.ts";

/**
 * Taken from the creator's own signature, so that the two can't drift apart.
 */
type NewThread = Parameters<MutationDeps["postCreator"]["createThread"]>[0];

/** An image or video that a draft names by its path on this device. */
export interface DraftMediaEntry {
  /**
   * Also the key in the media store, by which a file that is already there is recognised.
   */
  path: string;
  source: Blob | string;
}

/** New posts and threads, and the drafts that become them. */
export function createThreadMutations(deps: MutationDeps) {
  const { api, dataStore, draftMediaStore, postCreator } = deps;
  const { $posts, $postThreads, $authorFeeds, $feeds, $drafts } = dataStore;

  // A full post gets the $type that tells it from not-found and blocked posts in a feed item's
  // reply. An empty post is passed on as it stands.
  function findReferenced(uri: string): Post {
    const post = untrack(() => $posts.get(uri));
    if (!post) return createNotFoundPost(uri);
    return isEmptyPost(post) ? post : { ...post, $type: "app.bsky.feed.defs#postView" };
  }

  /** The replies tab shows only items that say what they answer. */
  function toFeedItem(post: PostView): FeedViewPost {
    const reply = post.record?.reply;
    if (!reply) return { post };
    return {
      post,
      reply: { root: findReferenced(reply.root.uri), parent: findReferenced(reply.parent.uri) },
    };
  }

  // The feed is found by the repo in the post's uri, so did:plc:me and "replies" give the key
  // did:plc:me-replies.
  function addToAuthorFeed(post: PostView, tab: "posts" | "replies"): void {
    const { repo } = parseUri(post.uri);
    changeEntry($authorFeeds, `${repo}-${tab}`, (page) => ({
      ...page,
      feed: addFeedItemToFeed(toFeedItem(post), page.feed),
    }));
  }

  async function _saveDraftMedia(media: readonly DraftMediaEntry[]): Promise<void> {
    const saved = untrack(() => draftMediaStore.$media.get());
    for (const { path, source } of media) {
      // A path known to be missing has null here and is tried again; only one with a stored file
      // is skipped.
      if (saved[path]) continue;
      try {
        await draftMediaStore.save(path, source);
      } catch (error) {
        // The store marks the path as missing; who asked for the save looks there.
        console.error("Failed to save draft media locally", error);
      }
    }
  }

  // Each path has its own try, so one that fails doesn't keep the others on the device.
  async function _deleteDraftMedia(localRefs: readonly string[]): Promise<void> {
    for (const path of localRefs) {
      try {
        await draftMediaStore.delete(path);
      } catch (error) {
        console.error("Failed to delete draft media", error);
      }
    }
  }

  /** The drafts dialog then loads the list afresh. */
  function _invalidateCachedDrafts(): void {
    if (untrack(() => $drafts.get())) $drafts.set(null);
  }

  return {
    async createThread(thread: NewThread): Promise<{ uris: string[]; posts: PostView[] | null }> {
      const { replyTo } = thread;
      // Prepared before the request but carried out only after it, so a refused thread counts
      // nowhere. A reply of two posts makes three entries; those of posts without a quote, like
      // that of a thread without replyTo, get an undefined uri.
      const counts = [
        prepareCount(deps, replyTo?.uri, "replyCount", 1),
        ...thread.posts.map((post) => prepareCount(deps, post.quotedRecord?.uri, "quoteCount", 1)),
      ];
      const { uris, posts: created, replacedUris } = await postCreator.createThread(thread);
      for (const uri of replacedUris) markDeleted(deps, uri);
      for (const count of counts) count();
      // Counted by the uris, which are there even when the posts couldn't be read back.
      countOwn(deps, "postsCount", uris.length);
      if (!created) return { uris, posts: null };
      const posts = created.map((post) => ({ ...post, viewer: { ...post.viewer, priorityReply: true } }));
      // Has to come before the feeds are changed: the second post answers the first, and its feed
      // item looks the first one up in the store.
      dataStore.setPosts(posts);

      const [first, ...later] = posts;
      if (first && replyTo) {
        const reply = { $type: "app.bsky.feed.defs#threadViewPost" as const, post: first, replies: [] };
        const isReply = (node: ThreadNode) => "post" in node && node.post.uri === first.uri;
        // Can be applied repeatedly with the same outcome, as it runs on the loaded thread and on
        // later answers: [earlier] becomes [new, earlier], and [earlier, new] becomes that as
        // well.
        const addReply: ThreadChange = (node) => {
          if (!("post" in node)) return node;
          const listed = node.replies ?? [];
          const others = listed.filter((other) => !isReply(other));
          // A node that is already listed is preferred to the bare one, because it may have
          // replies of its own.
          return { ...node, replies: [listed.find(isReply) ?? reply, ...others] };
        };
        // The thread may still be on its way.
        dataStore.recentThreadChanges.add(replyTo.uri, addReply);
        changeEntry($postThreads, replyTo.uri, addReply);
      }
      if (first) addToAuthorFeed(first, replyTo ? "replies" : "posts");
      if (first && !replyTo) {
        // Others find it among the newer posts when they load their timeline anew.
        changeEntry($feeds, FOLLOWING_FEED_URI, (page) =>
          hasOnlyOwnPosts(page, parseUri(first.uri).repo)
            ? { ...page, feed: addFeedItemToFeed({ post: first }, page.feed) }
            : page,
        );
      }
      for (const post of later) addToAuthorFeed(post, "replies");
      return { uris, posts };
    },

    async createDraft({
      draft,
      media,
    }: {
      draft: Draft;
      media: readonly DraftMediaEntry[];
    }): Promise<string> {
      // The server comes first, so that a refused draft leaves no files behind.
      const { id } = await api.createDraft(draft);
      await _saveDraftMedia(media);
      _invalidateCachedDrafts();
      return id;
    },

    async updateDraft({
      draftId,
      draft,
      media,
      pruneLocalRefs,
    }: {
      draftId: string;
      draft: Draft;
      media: readonly DraftMediaEntry[];
      /** Paths that the draft no longer names. */
      pruneLocalRefs: readonly string[];
    }): Promise<void> {
      await api.updateDraft(draftId, draft);
      await _saveDraftMedia(media);
      // Old files go last: until the server has taken the new version, the stored draft still
      // names them.
      await _deleteDraftMedia(pruneLocalRefs);
      _invalidateCachedDrafts();
    },

    async deleteDraft({
      draftId,
      localRefs,
    }: {
      draftId: string;
      localRefs: readonly string[];
    }): Promise<void> {
      await api.deleteDraft(draftId);
      // What was sent of it lies under its id.
      await _deleteDraftMedia([...localRefs, draftId]);
      // Used for the loaded page and for the recorded change alike; a second run finds nothing
      // more to remove.
      const remove = (drafts: DraftView[]) => drafts.filter(({ id }) => id !== draftId);
      dataStore.recentDraftChanges.add("", remove);
      changeCell($drafts, (page) => ({ ...page, drafts: remove(page.drafts) }));
    },

    _saveDraftMedia,
    _deleteDraftMedia,
    _invalidateCachedDrafts,
  };
}
