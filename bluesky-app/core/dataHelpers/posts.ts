import type {
  BlockedPost,
  BlockedQuote,
  EmptyPost,
  ImagesEmbedView,
  NotFoundPost,
  Post,
  PostView,
  QuotedRecord,
  ThreadNode,
  UnavailablePost,
  VideoEmbedView,
} from "../wire.ts";

/** The client's own `$type` for a post that a block hid and whose record is confirmed gone. */
export const UNAVAILABLE_POST_TYPE = "__unavailablePost";

/** Whatever can stand where a post is expected. */
export type PostLike = Post | ThreadNode | QuotedRecord;

type Maybe<T> = T | null | undefined;

export function isPostView(post: Maybe<PostLike>): post is PostView {
  return post?.$type === "app.bsky.feed.defs#postView";
}
export function isBlockedPost(post: Maybe<PostLike>): post is BlockedPost {
  return post?.$type === "app.bsky.feed.defs#blockedPost";
}
export function isNotFoundPost(post: Maybe<PostLike>): post is NotFoundPost {
  return post?.$type === "app.bsky.feed.defs#notFoundPost";
}
export function isUnavailablePost(post: Maybe<PostLike>): post is UnavailablePost {
  return post?.$type === UNAVAILABLE_POST_TYPE;
}
export function isEmptyPost(post: Maybe<PostLike>): post is EmptyPost {
  return isBlockedPost(post) || isNotFoundPost(post) || isUnavailablePost(post);
}

export function createBlockedPost({ uri, author }: Pick<BlockedPost, "uri" | "author">): BlockedPost {
  return { $type: "app.bsky.feed.defs#blockedPost", uri, author, blocked: true };
}
export function createNotFoundPost(uri: string): NotFoundPost {
  return { $type: "app.bsky.feed.defs#notFoundPost", uri, notFound: true };
}
export function createUnavailablePost(uri: string): UnavailablePost {
  return { $type: UNAVAILABLE_POST_TYPE, uri };
}

export function canReplyToPost(post: Post): boolean {
  return !isEmptyPost(post) && !post.viewer?.replyDisabled;
}

/** The author of a blocked post or blocked quote has blocked the user. */
export function isBlockingUser(item: BlockedPost | BlockedQuote): boolean {
  return Boolean(item.author?.viewer?.blockedBy);
}
/** The user blocks the author of a blocked post or blocked quote. */
export function isBlockedByViewer(item: BlockedPost | BlockedQuote): boolean {
  return Boolean(item.author?.viewer?.blocking);
}

/** As people write it; the tag of a share brings its own sign. */
export function formatTag(tag: string): string {
  return tag.startsWith("$") ? tag : `#${tag}`;
}

export function isMutedPost(post: Post): boolean {
  if (isEmptyPost(post)) return false;
  return Boolean(post.author?.viewer?.muted || post.viewer?.hasMutedWord);
}

/** The post's own media, whether or not it also quotes something. */
function getMedia(post: Post) {
  const embed = isEmptyPost(post) ? undefined : post.embed;
  return embed?.$type === "app.bsky.embed.recordWithMedia#view" ? embed.media : embed;
}

export function getImagesFromPost(post: Post): ImagesEmbedView["images"] {
  const media = getMedia(post);
  return media?.$type === "app.bsky.embed.images#view" ? media.images : [];
}

export function getVideoFromPost(post: Post): VideoEmbedView | null {
  const media = getMedia(post);
  return media?.$type === "app.bsky.embed.video#view" ? media : null;
}
