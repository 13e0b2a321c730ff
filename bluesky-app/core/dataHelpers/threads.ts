import type { PostView, ThreadNode, ThreadViewPost } from "../wire.ts";

function hasPost(node: ThreadNode): node is ThreadViewPost {
  return "post" in node && Boolean(node.post);
}

/** Threads are chains of one kind of node, stored or hydrated. */
function parentOf<Node extends { $type?: string }>(node: Node): Node | undefined {
  return "parent" in node ? (node.parent as Node | undefined) : undefined;
}

/** The nodes above, the topmost first. */
export function flattenParents<Node extends { $type?: string }>(thread: Node): Node[] {
  const parents: Node[] = [];
  for (let parent = parentOf(thread); parent; parent = parentOf(parent)) parents.push(parent);
  return parents.reverse();
}

/** The posts above, the topmost first; blocked and missing ones are left out. */
export function getParentPosts(thread: ThreadNode): PostView[] {
  return flattenParents(thread)
    .filter(hasPost)
    .map((parent) => parent.post);
}

/** The posts of all replies, each before its own replies. */
export function getNestedReplyPosts(thread: ThreadNode): PostView[] {
  const posts: PostView[] = [];
  const collect = (node: ThreadNode) => {
    for (const reply of ("replies" in node && node.replies) || []) {
      if (hasPost(reply)) posts.push(reply.post);
      collect(reply);
    }
  };
  collect(thread);
  return posts;
}

export function getPostsFromPostThread(thread: ThreadNode): PostView[] {
  const posts = new Map<string, PostView>();
  const own = hasPost(thread) ? [thread.post] : [];
  for (const post of [...own, ...getParentPosts(thread), ...getNestedReplyPosts(thread)]) {
    if (!posts.has(post.uri)) posts.set(post.uri, post);
  }
  return [...posts.values()];
}

/** Above the direct parent the given thread itself is changed: it has just arrived and nobody else holds it. */
export function replaceTopParent(thread: ThreadViewPost, newParent: ThreadNode | undefined): ThreadViewPost {
  if (!thread.parent) throw new Error("No parent found");
  if (!parentOf(thread.parent)) return { ...thread, parent: newParent };
  let below: ThreadNode = thread;
  let top: ThreadNode = thread.parent;
  for (let next = parentOf(top); next; next = parentOf(top)) {
    below = top;
    top = next;
  }
  if (hasPost(below)) below.parent = newParent;
  return thread;
}

/** The strong reference that a reply to this post names as its root. */
export function getReplyRootFromPost(post: PostView): { uri: string; cid: string } {
  return post.record?.reply?.root ?? { uri: post.uri, cid: post.cid };
}
