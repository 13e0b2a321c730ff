import type { FeedViewPost, Post, ProfileViewBasic } from "../wire.ts";
import { isPostView } from "./posts.ts";
import { parseUri } from "./uris.ts";

type Reply = NonNullable<FeedViewPost["reply"]>;
type ReplyAuthor = Pick<ProfileViewBasic, "did" | "viewer">;

function authorOf(post: Post | undefined): ReplyAuthor | undefined {
  // A blocked post names its author by DID and block state alone.
  return post && "author" in post ? (post.author as ReplyAuthor) : undefined;
}

export function getReplyAuthors(reply: Reply): {
  parentAuthor?: ReplyAuthor;
  grandparentAuthor?: ProfileViewBasic;
  rootAuthor?: ReplyAuthor;
} {
  return {
    parentAuthor: authorOf(reply.parent),
    grandparentAuthor: reply.grandparentAuthor,
    rootAuthor: authorOf(reply.root),
  };
}

/** What the items of one thread have in common. */
export function getRootUri(feedItem: FeedViewPost): string {
  return feedItem.reply?.root?.uri ?? feedItem.post.uri;
}

/** Every post of a feed page, those that its replies answer included. */
export function getPostsFromFeed({ feed }: { feed: readonly FeedViewPost[] }): Post[] {
  const posts = new Map<string, Post>();
  const add = (post: Post) => {
    if (!posts.has(post.uri)) posts.set(post.uri, post);
  };
  for (const { post, reply } of feed) {
    add(post);
    if (isPostView(reply?.root)) add(reply.root);
    if (isPostView(reply?.parent)) add(reply.parent);
  }
  return [...posts.values()];
}

/** Whether it holds, from its start to its end, nothing that anybody else has written: as long as one follows nobody. */
export function hasOnlyOwnPosts(
  { feed, cursor }: { feed: readonly FeedViewPost[]; cursor?: string | null },
  did: string | null | undefined,
): boolean {
  return !cursor && feed.every(({ post }) => parseUri(post.uri).repo === did);
}

export function isPinnedPost(feedItem: FeedViewPost): boolean {
  return feedItem.reason?.$type === "app.bsky.feed.defs#reasonPin";
}

/** Puts a new item first, but below the pinned post. */
export function addFeedItemToFeed(feedItem: FeedViewPost, feed: readonly FeedViewPost[]): FeedViewPost[] {
  const pinned = feed.find(isPinnedPost);
  return [...(pinned ? [pinned] : []), feedItem, ...feed.filter((item) => !isPinnedPost(item))];
}

function withoutReason({ reason: _, ...item }: FeedViewPost): FeedViewPost {
  return item;
}

export function pinPostInFeed(feed: readonly FeedViewPost[], post: Post): FeedViewPost[] {
  return [
    { post, reason: { $type: "app.bsky.feed.defs#reasonPin" } },
    ...feed
      .filter((item) => item.post.uri !== post.uri)
      .map((item) => (isPinnedPost(item) ? withoutReason(item) : item)),
  ];
}

/** The post keeps its place until the feed is loaded again. */
export function unpinPostInFeed(feed: readonly FeedViewPost[], post: Pick<Post, "uri">): FeedViewPost[] {
  return feed.map((item) => (isPinnedPost(item) && item.post.uri === post.uri ? withoutReason(item) : item));
}

export function getPostUriFromRepost(repost: { value: { subject: { uri: string } } }): string {
  return repost.value.subject.uri;
}
