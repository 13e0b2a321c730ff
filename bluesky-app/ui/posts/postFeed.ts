import { html, nothing, type TemplateResult } from "lit-html";
import "../lists/infinite-scroll-container.ts";
import { getHidingLabel, isBlockedPost, isEmptyPost, isPostView } from "../../core/dataHelpers.ts";
import { heartIconTemplate, replyIconTemplate, repostIconTemplate } from "../../core/icons.ts";
import { linkToPost } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type { FeedGeneratorView, FeedViewPost, Post, PostView } from "../../core/wire.ts";
import { drawEach } from "../drawing/drawEach.ts";
import { drawWhenChanged } from "../drawing/drawWhenChanged.ts";
import { drawWhenNear } from "../drawing/drawWhenNear.ts";
import { loadMoreHandler } from "../lists/paging.ts";
import { drawInGroups } from "../lists/rowGroups.ts";
import { mutedParentToggleTemplate } from "./coveredContent.ts";
import { isOwnPost, type PostSurroundings, type SmallPostOptions, smallPostTemplate } from "./postCard.ts";

const EAGER_IMAGE_ITEM_COUNT = 5;
const SKELETON_COUNT = 10;

export interface Feed {
  feed: FeedViewPost[];
  cursor: string | null;
}
export interface PostFeedOptions extends PostSurroundings {
  feed?: Feed | null | undefined;
  feedGenerator?: FeedGeneratorView | null | undefined;
  /** Posts that the reader does not want more of; a word of thanks stands in their place. */
  hiddenPostUris?: readonly string[];
  /** For lists in which anybody's posts turn up: those of muted accounts or with a label set to "Hide" stay closed. */
  coversMuted?: boolean;
  onLoadMore?: (() => Promise<unknown>) | undefined;
  emptyMessage?: string | null;
  showEndMessage?: boolean;
  /** What went wrong with the next page, or with the first one: it stands where the posts end. */
  failure?: unknown;
}

export function postSkeletonTemplate(): TemplateResult {
  return html`<div class="post small-post post-skeleton" aria-hidden="true">
    <div class="post-left"><div class="skeleton skeleton-avatar"></div></div>
    <div class="post-right">
      <div class="skeleton skeleton-line short"></div>
      <div class="skeleton skeleton-line"></div>
      <div class="skeleton skeleton-line"></div>
      <div class="post-action-bar">${replyIconTemplate()}${repostIconTemplate()}${heartIconTemplate()}</div>
    </div>
  </div>`;
}

function feedSkeletonTemplate(): TemplateResult {
  return html`<div class="feed" aria-busy="true">${Array.from({ length: SKELETON_COUNT }, postSkeletonTemplate)}</div>`;
}

function feedFeedbackMessageTemplate(post: Post): TemplateResult {
  return html`<div class="feed-feedback-message" data-post-uri=${post.uri}>
    Thank you for your feedback! It has been sent to the feed operator.
  </div>`;
}

function postTemplate(
  options: SmallPostOptions & { isCovered?: boolean },
  hiddenPostUris: readonly string[],
): unknown {
  const { post, isCovered = false } = options;
  if (hiddenPostUris.includes(post.uri)) return feedFeedbackMessageTemplate(post);
  if (!isCovered || !isPostView(post)) return smallPostTemplate(options);
  const children = smallPostTemplate({ ...options, ignoreMuteWarning: true });
  return mutedParentToggleTemplate({ post, children });
}

interface ItemContext extends PostSurroundings {
  hiddenPostUris: readonly string[];
  coversMuted: boolean;
  lazyLoadImages: boolean;
}

/** The root and the parent of a reply, as far as there is something to read. */
function replyContextTemplate(
  reply: NonNullable<FeedViewPost["reply"]>,
  parent: PostView,
  context: ItemContext,
): TemplateResult {
  const { root, grandparentAuthor = null } = reply;
  const { hiddenPostUris, ...surroundings } = context;
  const hasRoot = Boolean(root) && !isEmptyPost(root);
  const isGrandparentRoot = Boolean(root) && parent.record.reply?.parent.uri === root.uri;
  const hasThreadLink = hasRoot && !isGrandparentRoot;
  const repliesToTombstone = !hasRoot && isGrandparentRoot;
  const showReplyToLabel = hasRoot
    ? Boolean(grandparentAuthor) && hasThreadLink
    : Boolean(grandparentAuthor) || repliesToTombstone;
  const parentPost = (post: Post, options: Partial<SmallPostOptions>) =>
    postTemplate(
      { ...surroundings, ...options, post, isUserPost: isOwnPost(post, context), isCovered: true },
      hiddenPostUris,
    );
  const isParentRoot = hasRoot && root.uri === parent.uri;
  return html`${hasRoot ? parentPost(root, { replyContext: "root" }) : nothing}
  ${
    isParentRoot
      ? nothing
      : html`${
          hasThreadLink && isPostView(root)
            ? html`<a class="view-full-thread" href=${linkToPost(root)}
                ><span class="thread-line-gap" aria-hidden="true"></span><span>View full thread</span></a
              >`
            : nothing
        }
        ${parentPost(parent, {
          replyContext: hasRoot ? "parent" : "root",
          showReplyToLabel,
          replyToAuthor: grandparentAuthor,
          replyToBlocked: repliesToTombstone && isBlockedPost(root),
        })}`
  }`;
}

function feedItemTemplate(
  item: FeedViewPost,
  feedGenerator: FeedGeneratorView | null,
  context: ItemContext,
): TemplateResult {
  const { post, reply, reason } = item;
  const { hiddenPostUris, coversMuted, ...surroundings } = context;
  const repostAuthor = reason?.$type === "app.bsky.feed.defs#reasonRepost" ? reason.by : null;
  const isPinned = reason?.$type === "app.bsky.feed.defs#reasonPin";
  const parent = isPostView(reply?.parent) ? reply.parent : null;
  const showsReplyContext = parent !== null && !repostAuthor && !isPinned;
  const isReply = isPostView(post) && Boolean(post.record.reply);
  return html`${reply && parent && showsReplyContext ? replyContextTemplate(reply, parent, context) : nothing}
  ${postTemplate(
    {
      ...surroundings,
      post,
      replyContext: showsReplyContext ? "reply" : null,
      isUserPost: isOwnPost(post, context),
      isCovered:
        coversMuted && isPostView(post) && Boolean(post.author.viewer?.muted || getHidingLabel(post)),
      isPinned,
      repostAuthor,
      showReplyToLabel: isReply && !showsReplyContext,
      replyToAuthor: parent?.author ?? (isReply ? post.parentAuthor : null),
      replyToBlocked: isBlockedPost(reply?.parent),
      feedContext: item.feedContext ?? null,
      feedGenerator,
    },
    hiddenPostUris,
  )}`;
}

/** A timeline: its posts with what they answer, and more as the reader comes near the end. */
export function postFeedTemplate(options: PostFeedOptions): TemplateResult {
  const {
    feed,
    feedGenerator = null,
    hiddenPostUris = [],
    coversMuted = false,
    onLoadMore,
    emptyMessage = null,
    showEndMessage = false,
    failure,
  } = options;
  if (!feed) return failure ? html`<div class="feed">${failure}</div>` : feedSkeletonTemplate();
  const canLoadMore = Boolean(feed.cursor && onLoadMore);
  if (feed.feed.length === 0 && !canLoadMore) {
    const message = html`<div class="feed-end-message empty-state">${emptyMessage ?? "This feed is empty."}</div>`;
    return html`<div class="feed">${failure ?? message}</div>`;
  }
  const { currentUser, currentUserDid, isAuthenticated, postInteractionHandler, pluginService } = options;
  const { onClickShowLess, onClickShowMore, enableFeedFeedback } = options;
  const surroundings: PostSurroundings = {
    currentUser,
    currentUserDid,
    isAuthenticated: isAuthenticated ?? false,
    postInteractionHandler,
    onClickShowLess,
    onClickShowMore,
    enableFeedFeedback,
    pluginService,
  };
  const around = [currentUser, isAuthenticated, enableFeedFeedback, feedGenerator, hiddenPostUris.join(" ")];
  const items = drawEach(keyItems(feed.feed), ({ key, item, position }) => {
    const { post, reply, reason, feedContext } = item;
    const shown = [
      post,
      reply?.root,
      reply?.parent,
      reply?.grandparentAuthor,
      reason,
      feedContext,
      ...around,
    ];
    const lazyLoadImages = position >= EAGER_IMAGE_ITEM_COUNT;
    const content = drawWhenChanged(item, shown, () =>
      feedItemTemplate(item, feedGenerator, { ...surroundings, hiddenPostUris, coversMuted, lazyLoadImages }),
    );
    return {
      key,
      content: html`<div
        class="feed-item"
        data-post-uri=${post.uri}
        data-feed-generator-uri=${feedGenerator?.uri ?? ""}
      >${drawWhenNear(content)}</div>`,
    };
  });
  return html`<div class="feed">
    <infinite-scroll-container
      lookahead="2500px"
      page=${feed.cursor ?? nothing}
      ?disabled=${!canLoadMore}
      @load-more=${loadMoreHandler(feed.cursor, onLoadMore)}
    >
      ${drawInGroups(items)}
      <div class=${classnames("feed-end", { loading: Boolean(feed.cursor) && !failure })}>
        ${failure ?? nothing}
        ${feed.cursor && !failure ? html`<div class="spinner" role="status" aria-label="Loading"></div>` : nothing}
        ${!feed.cursor && showEndMessage ? html`<div class="feed-end-message">End of feed</div>` : nothing}
      </div>
    </infinite-scroll-container>
  </div>`;
}

/** The post's address; a post that stands in the feed more than once also needs the number of its appearance. */
function keyItems(feed: readonly FeedViewPost[]): { key: string; item: FeedViewPost; position: number }[] {
  const appearances = new Map<string, number>();
  return feed.map((item, position) => {
    const { uri } = item.post;
    const count = appearances.get(uri) ?? 0;
    appearances.set(uri, count + 1);
    return { key: count === 0 ? uri : `${uri}#${count}`, item, position };
  });
}
