/*
 * Builds the view of the post at the centre of a thread. largePostTemplate sorts out posts that
 * cannot be shown and hands the rest to focusedPostTemplate, which lays out author, labels, body,
 * time, counts and buttons. The same options object travels down the whole way, so the button
 * handlers read their callbacks from it when they are clicked. Handlers that change something wait
 * for postInteractionHandler and then tell the caller through an after-callback, which can clear
 * the post away or leave the page.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import {
  doHideAuthorOnUnauthenticated,
  isBlockedPost,
  isNotFoundPost,
  isUnavailablePost,
} from "../../core/dataHelpers.ts";
import { linkToPostLikes, linkToPostQuotes, linkToPostReposts } from "../../core/navigation.ts";
import { formatFullTimestamp, formatLargeNumber } from "../../core/utils.ts";
import type { Post, PostView, ProfileViewBasic } from "../../core/wire.ts";
import { avatarTemplate } from "../people/avatar.ts";
import { authorBadgesTemplate, whoCanReplyBadgeTemplate } from "./badges.ts";
import { postActionBarTemplate } from "./postActionBar.ts";
import {
  bindPostActions,
  blockedPostTemplate,
  hiddenWarningTemplate,
  notFoundPostTemplate,
  type PostSurroundings,
  postBodyTemplate,
  type ReplyContext,
  unavailablePostTemplate,
} from "./postCard.ts";
import { postHeaderTextTemplate } from "./postHeaderText.ts";

/**
 * What a caller wants done once an action has succeeded. Null and undefined both mean that nothing
 * follows, and a promise it returns is not awaited.
 */
type AfterAction = ((post: PostView) => unknown) | null | undefined;
export interface LargePostOptions extends PostSurroundings {
  post: Post;
  isUserPost?: boolean;
  onClickReply?: (post: PostView) => unknown;
  replyContext?: ReplyContext | null | undefined;
  showActions?: boolean;
  afterDelete?: AfterAction;
  afterHide?: AfterAction;
  afterBlock?: AfterAction;
}

/**
 * A muted word wins over a post hidden by hand when both apply, so one warning is drawn, not two
 * nested ones. A muted author is not looked at here.
 */
export function mutedWarningTemplate({ post, children }: { post: PostView; children: unknown }): unknown {
  if (post.viewer?.hasMutedWord) return hiddenWarningTemplate("Post hidden by muted word", children);
  if (post.viewer?.isHidden) return hiddenWarningTemplate("Post hidden by you", children);
  return children;
}

/**
 * A count that is undefined becomes 0 through the defaults and is then dropped. With 1 repost, 2
 * quotes and no likes the row reads "1 repost" and "2 quotes". Saves have no page to link to, so
 * they become plain text.
 */
export function postActionCountsTemplate({
  repostCount = 0,
  quoteCount = 0,
  likeCount = 0,
  bookmarkCount = 0,
  post,
}: Partial<Record<"repostCount" | "quoteCount" | "likeCount" | "bookmarkCount", number | undefined>> & {
  post: PostView;
}): TemplateResult | typeof nothing {
  const counts = [
    { count: repostCount, word: "repost", href: linkToPostReposts(post) },
    { count: quoteCount, word: "quote", href: linkToPostQuotes(post) },
    { count: likeCount, word: "like", href: linkToPostLikes(post) },
    { count: bookmarkCount, word: "save", href: null },
  ].filter(({ count }) => count > 0);
  // Without this an empty row would still take its place in the layout.
  if (counts.length === 0) return nothing;
  return html`<div class="post-action-counts">
    ${counts.map(({ count, word, href }) => {
      const text = html`<strong>${formatLargeNumber(count)}</strong> ${count === 1 ? word : `${word}s`}`;
      return href ? html`<a href=${href}>${text}</a>` : html`<span>${text}</span>`;
    })}
  </div>`;
}

/** The post that a thread is about. */
export function largePostTemplate(options: LargePostOptions): TemplateResult {
  const { post, isAuthenticated = false } = options;
  // These three checks narrow Post to PostView, so they must stand before the first read of
  // post.author.
  if (isBlockedPost(post)) return blockedPostTemplate();
  if (isNotFoundPost(post)) return notFoundPostTemplate();
  if (isUnavailablePost(post)) return unavailablePostTemplate();
  // A caller that leaves out isAuthenticated is treated as a visitor, so such an author stays
  // hidden by default.
  if (!isAuthenticated && doHideAuthorOnUnauthenticated(post.author)) return unavailablePostTemplate();
  // Another post in the same place gets new elements, so that a warning opened for the last one
  // does not stay open.
  return html`${keyed(post.uri, focusedPostTemplate(post, options))}`;
}

function focusedPostTemplate(post: PostView, options: LargePostOptions): TemplateResult {
  const { isAuthenticated = false, replyContext, showActions = true, pluginService } = options;
  const { author, contentLabel } = post;
  // A copy, because the push below would otherwise add the content label to the post's own array
  // again on each render.
  const badgeLabels = [...(post.badgeLabels ?? [])];
  if (contentLabel && contentLabel.visibility !== "ignore") badgeLabels.push(contentLabel);
  // The line joins this picture to the post above it, so it is drawn only when the context says
  // that there is one.
  const hasLineAbove = replyContext === "parent" || replyContext === "reply";
  return html`<div class="post large-post">
    <div class="large-post-top">
      <div class="post-left">
        ${hasLineAbove ? html`<div class="thread-line thread-line-in"></div>` : nothing}
        ${avatarTemplate({ author })}
      </div>
      ${postHeaderTextTemplate({ author, includeTime: false })}
    </div>
    ${authorBadgesTemplate({ badgeLabels, did: author.did, pluginService })}
    <div class="post-body">
      ${mutedWarningTemplate({
        post,
        children: postBodyTemplate({ post, surface: "largePost", isAuthenticated, pluginService }),
      })}
    </div>
    <div class="large-post-time">
      <time datetime=${post.indexedAt}>${formatFullTimestamp(post.indexedAt)}</time>
      ${whoCanReplyBadgeTemplate({ post })}
    </div>
    ${showActions ? actionsTemplate(post, options) : nothing}
  </div>`;
}

/**
 * The handlers written out here stand after the spread of bindPostActions and so replace any of
 * the same name. Without a postInteractionHandler the awaited result is undefined and no
 * after-callback runs. Unblocking has no follow-up either, and afterBlock receives the post, not
 * the blocked profile.
 */
function actionsTemplate(post: PostView, options: LargePostOptions): TemplateResult {
  const { repostCount, quoteCount, likeCount, bookmarkCount } = post;
  return html`${postActionCountsTemplate({ repostCount, quoteCount, likeCount, bookmarkCount, post })}
  ${postActionBarTemplate({
    post,
    isUserPost: options.isUserPost ?? false,
    isAuthenticated: options.isAuthenticated ?? false,
    currentUser: options.currentUser,
    pluginService: options.pluginService,
    ...bindPostActions(options),
    onClickReply: options.onClickReply,
    onClickHidePost: async (hidden: PostView) => {
      if (await options.postInteractionHandler?.handleHidePost(hidden)) options.afterHide?.(hidden);
    },
    onClickBlock: async (profile: ProfileViewBasic, doBlock: boolean) => {
      const isDone = await options.postInteractionHandler?.handleBlockAuthor(profile, doBlock);
      if (isDone && doBlock) options.afterBlock?.(post);
    },
    onClickDelete: async (deleted: PostView) => {
      if (await options.postInteractionHandler?.handleDeletePost(deleted)) options.afterDelete?.(deleted);
    },
  })}`;
}
