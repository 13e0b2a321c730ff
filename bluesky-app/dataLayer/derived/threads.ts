import { createUnavailablePost } from "../../core/dataHelpers.ts";
import { ComputedMap } from "../../core/signals.ts";
import type { EmptyPost, Post, ThreadNode, ThreadViewPost } from "../../core/wire.ts";
import type { PostViews, ViewInputs } from "./viewInputs.ts";

/** One post of a thread. A post whose author the reader blocks stands here as its placeholder. */
export interface HydratedThreadPost {
  $type?: "app.bsky.feed.defs#threadViewPost";
  /** `isHidden` when the network sets this reply aside. */
  post: Post;
  parent?: HydratedThread;
  replies?: HydratedThread[];
}
export type HydratedThread = HydratedThreadPost | EmptyPost;

const SET_ASIDE = { isHidden: true };

function hasPost(node: ThreadNode): node is ThreadViewPost {
  return "post" in node && Boolean(node.post);
}

/** A post with the conversation around it. */
export function createThreadViews(views: ViewInputs & PostViews) {
  const { $hydratedPosts, dataStore } = views;

  /** Null until both the thread and the list of its set-aside replies are loaded. */
  const $hydratedPostThreads = new ComputedMap((postUri: string): HydratedThread | null => {
    const thread = dataStore.$postThreads.get(postUri);
    const others = dataStore.$postThreadOthers.get(postUri);
    if (!thread || !others) return null;
    if (!hasPost(thread)) return thread;
    const node = hydratePostThreadNode(thread, new Set(others.map((item) => item.uri)));
    if (!node || !("post" in node) || !thread.parent) return node;
    return { ...node, parent: hydratePostThreadParent(thread.parent) };
  });

  function hydratePostThreadNode(
    node: ThreadNode,
    hiddenReplyUris: ReadonlySet<string>,
  ): HydratedThread | null {
    if (!hasPost(node)) return node;
    const post = $hydratedPosts.get(node.post.uri);
    if (!post) return null;
    const replies = node.replies?.map((reply) => hydratePostThreadNode(reply, hiddenReplyUris));
    return {
      post: hiddenReplyUris.has(post.uri) ? { ...post, ...SET_ASIDE } : post,
      ...(replies ? { replies: replies.filter((reply) => reply !== null) } : {}),
    };
  }

  function hydratePostThreadParent(parent: ThreadNode): HydratedThread {
    if (!hasPost(parent)) {
      const isGone = dataStore.$unavailablePosts.get(parent.uri) !== null;
      return isGone ? createUnavailablePost(parent.uri) : parent;
    }
    const { uri } = parent.post;
    return {
      $type: "app.bsky.feed.defs#threadViewPost",
      post: $hydratedPosts.get(uri) ?? createUnavailablePost(uri),
      ...(parent.parent ? { parent: hydratePostThreadParent(parent.parent) } : {}),
    };
  }

  return { $hydratedPostThreads, hydratePostThreadNode, hydratePostThreadParent };
}
