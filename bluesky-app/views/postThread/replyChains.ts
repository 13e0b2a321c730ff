import {
  doHideAuthorOnUnauthenticated,
  getHidingLabel,
  isMutedPost,
  isPostView,
} from "../../core/dataHelpers.ts";
import type { Post, PostView } from "../../core/wire.ts";
import type { HydratedThread, HydratedThreadPost } from "../../dataLayer/derived.ts";
import type { ReplyContext } from "../../ui/posts/postCard.ts";

/** A reply whose post there is something to read of. */
export interface Reply extends HydratedThreadPost {
  post: PostView;
}

const hasWarning = (post: PostView) =>
  Boolean(post.contentLabel && post.contentLabel.visibility !== "ignore") || getHidingLabel(post) !== null;
const doPutReplyInHiddenSection = ({ post }: Reply) =>
  isMutedPost(post) || Boolean(post.isBlockedReply || post.isHidden) || hasWarning(post);

function hasPost(node: HydratedThread): node is Reply {
  return "post" in node && isPostView(node.post);
}

/** Replies that moderation keeps out of sight until the reader asks for them. */
export function getHiddenReplies(replies: readonly HydratedThread[]): Reply[] {
  return replies.filter(hasPost).filter(doPutReplyInHiddenSection);
}

function getShownReplies(replies: readonly HydratedThread[], isAuthenticated: boolean): Reply[] {
  const doShowReply = (reply: Reply) =>
    !doPutReplyInHiddenSection(reply) &&
    (isAuthenticated || !doHideAuthorOnUnauthenticated(reply.post.author));
  return replies.filter(hasPost).filter(doShowReply);
}

/** The reader's own like must not move a reply under their finger. */
function getLikesWithoutUser({ likeCount = 0, viewer }: PostView): number {
  return viewer?.like ? likeCount - 1 : likeCount;
}

/** The reply, followed at every level by the most liked answer. */
function buildReplyChain(reply: Reply, isAuthenticated: boolean): PostView[] {
  const chain: PostView[] = [];
  for (let next: Reply | undefined = reply; next; ) {
    chain.push(next.post);
    const answers: Reply[] = getShownReplies(next.replies ?? [], isAuthenticated);
    const mostLikes = Math.max(...answers.map(({ post }) => getLikesWithoutUser(post)));
    next = answers.find(({ post }) => getLikesWithoutUser(post) === mostLikes);
  }
  return chain;
}

/** What the reader has just written comes first, then the author's own replies, then the most liked. */
export function buildReplyChains(
  replies: readonly HydratedThread[],
  { mainPost, isAuthenticated }: { mainPost: Post; isAuthenticated: boolean },
): PostView[][] {
  const authorDid = isPostView(mainPost) ? mainPost.author.did : null;
  const chains = getShownReplies(replies, isAuthenticated)
    .map((reply) => {
      const isByAuthor = reply.post.author.did === authorDid;
      const likes = getLikesWithoutUser(reply.post);
      return { posts: buildReplyChain(reply, isAuthenticated), isByAuthor, likes };
    })
    .sort((a, b) => Number(b.isByAuthor) - Number(a.isByAuthor) || b.likes - a.likes)
    .map(({ posts }) => posts);
  const newest = chains.findIndex(([first]) => first?.viewer?.priorityReply);
  if (newest > 0) chains.unshift(...chains.splice(newest, 1));
  return chains;
}

/** Where a post of a drawn chain stands, which decides the lines above and below its avatar. */
export function getReplyContext(position: number, length: number): ReplyContext | null {
  if (length === 1) return null;
  if (position === 0) return "root";
  return position === length - 1 ? "reply" : "parent";
}
