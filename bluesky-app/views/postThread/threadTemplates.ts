/*
 * Turns a thread into markup: the posts above, the focused post, then the prompt and the replies.
 * One number, maxChainCount, limits how much of it is drawn; it counts reply chains directly, and
 * posts above at five for each chain. The caller raises it and draws again, and the posts furthest
 * up and the hidden replies come last. A thread that is only prefilled has no replies yet and
 * shows skeletons in their place.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import "./hidden-replies-section.ts";
import "../../ui/posts/plugin-slot.ts";
import {
  canReplyToPost,
  doHideAuthorOnUnauthenticated,
  flattenParents,
  isPostView,
} from "../../core/dataHelpers.ts";
import { lockIconTemplate } from "../../core/icons.ts";
import { linkToPostFromUri } from "../../core/navigation.ts";
import type { Post, PostView } from "../../core/wire.ts";
import type { HydratedThread } from "../../dataLayer/derived.ts";
import { drawEach } from "../../ui/drawing/drawEach.ts";
import { drawWhenChanged } from "../../ui/drawing/drawWhenChanged.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { mutedParentToggleTemplate } from "../../ui/posts/coveredContent.ts";
import { largePostTemplate } from "../../ui/posts/largePost.ts";
import {
  isOwnPost,
  type PostSurroundings,
  type ReplyContext,
  type SmallPostOptions,
  smallPostTemplate,
} from "../../ui/posts/postCard.ts";
import { postSkeletonTemplate } from "../../ui/posts/postFeed.ts";
import { buildReplyChains, getHiddenReplies, getReplyContext } from "./replyChains.ts";

/**
 * Chains at positions 0 to 20 load their images at once, those from 21 on only when they come near
 * the window.
 */
const EAGER_CHAIN_COUNT = 21;
/** Posts above are drawn so many for each chain of replies: hardly any thread has to wait for some. */
const PARENTS_PER_CHAIN = 5;
/**
 * However many replies a post has, no more than this many skeletons stand in for them.
 */
const MAX_REPLY_SKELETONS = 10;
const SIGNED_OUT_MESSAGE =
  "This author has chosen to make their posts visible only to people who are signed in.";

/**
 * One set of options travels through all the templates here, so the limit and the prefill mean the
 * same to each of them.
 */
export interface ThreadOptions extends PostSurroundings {
  postUri: string;
  thread: HydratedThread;
  /** Where the post is known before its thread: from a feed, or only as the quote of another post. */
  prefill: "post" | "quote" | null;
  /** How many of the chains of replies to draw at first; what comes after them, and far above, waits too. */
  maxChainCount: number;
  onClickReply: () => unknown;
  /** The post is gone for this reader: deleted, hidden, or its author blocked. */
  onLosePost: () => unknown;
}

/**
 * Blocked and missing posts are no post views and give false, so they are drawn in their own way.
 * Without a value for isAuthenticated, the reader counts as a visitor.
 */
function isForSignedInOnly(post: Post, { isAuthenticated }: PostSurroundings): boolean {
  return !isAuthenticated && isPostView(post) && doHideAuthorOnUnauthenticated(post.author);
}

function slotTemplate(name: string, { postUri, pluginService }: ThreadOptions): TemplateResult {
  return html`<plugin-slot
    name=${`post-thread-view:${name}`}
    .pluginService=${pluginService}
    context-uri=${postUri}
  ></plugin-slot>`;
}

/** Nothing for a post that can't be drawn: the others can be read without it. */
function postTemplate(post: Post, options: ThreadOptions, more: Partial<SmallPostOptions>): TemplateResult[] {
  // The post goes through drawEach as a list of one, so the result is a list too. What the caller
  // passes in more is spread last and wins over the values set here.
  const { currentUser, isAuthenticated = false, postInteractionHandler, pluginService } = options;
  return drawEach([post], () =>
    smallPostTemplate({
      post,
      currentUser,
      isAuthenticated,
      postInteractionHandler,
      pluginService,
      isUserPost: isOwnPost(post, options),
      ...more,
    }),
  );
}

function signedOutParentTemplate(replyContext: ReplyContext): TemplateResult {
  // The line coming in from above is left out for the topmost post. The one going out is always
  // there, as something stands below a parent in any case.
  return html`<div class="post small-post signed-out-post">
    <div class="post-left">
      ${replyContext === "parent" ? html`<div class="thread-line thread-line-in"></div>` : nothing}
      <div class="signed-out-avatar">${lockIconTemplate()}</div>
      <div class="thread-line thread-line-out"></div>
    </div>
    <div class="post-right">${SIGNED_OUT_MESSAGE}</div>
  </div>`;
}

function signedOutMainPostTemplate(): TemplateResult {
  // Takes the place of the whole focused post, so neither its text nor its author reaches the
  // page.
  return html`<div class="post large-post signed-out-post">
    <div class="large-post-top">
      <div class="signed-out-avatar">${lockIconTemplate()}</div>
      <div aria-hidden="true">
        <div class="skeleton-line short"></div>
        <div class="skeleton-line short"></div>
      </div>
    </div>
    <p>${SIGNED_OUT_MESSAGE}</p>
  </div>`;
}

/** How many of the posts above wait until more is drawn. */
export function countWaitingParents({
  thread,
  maxChainCount,
}: Pick<ThreadOptions, "thread" | "maxChainCount">) {
  // With 150 posts above and a limit of 20, 100 may be drawn and 50 wait. At a limit of 40 there
  // is room for 200, and the result is 0 instead of a negative number.
  return Math.max(0, flattenParents(thread).length - maxChainCount * PARENTS_PER_CHAIN);
}

function parentsTemplate(options: ThreadOptions): unknown {
  // The list runs from the top of the conversation downwards, so those that wait are the ones
  // furthest from the focused post.
  const waitingCount = countWaitingParents(options);
  return flattenParents(options.thread).map((parent, position) => {
    // It has its place already, so that those below keep theirs.
    if (position < waitingCount) return nothing;
    // The position counts the waiting posts too. The first one drawn below them is therefore a
    // "parent" with a line upwards, and stays one when the others appear.
    const replyContext = position === 0 ? "root" : "parent";
    const post = "post" in parent ? parent.post : parent;
    if (isForSignedInOnly(post, options)) return signedOutParentTemplate(replyContext);
    // Drawing is put into a function, so that drawWhenChanged decides whether it has to run.
    const draw = () => {
      // They stand above the window at first.
      const how = { replyContext, ignoreMuteWarning: true, lazyLoadImages: true } as const;
      const children = postTemplate(post, options, how);
      // The card itself gives no mute warning; a readable post is wrapped in the toggle, which
      // gets the card as its children. Blocked and missing posts go without it.
      return isPostView(post) ? mutedParentToggleTemplate({ post, children }) : children;
    };
    return drawWhenChanged(post, [post, replyContext, options.currentUser], draw);
  });
}

/** A reply says what it answers, but the network has not sent that post along. */
function missingParentTemplate(mainPost: Post, { thread, prefill }: ThreadOptions): unknown {
  const parentUri = isPostView(mainPost) ? mainPost.record.reply?.parent?.uri : undefined;
  // While the thread is only prefilled, the parent may still arrive with it, so the link would
  // come too early.
  if (!parentUri || prefill || ("parent" in thread && thread.parent)) return nothing;
  return html`<a class="load-parent-post" href=${linkToPostFromUri(parentUri)}>Load parent post</a>`;
}

function replyPromptTemplate({ currentUser, onClickReply }: ThreadOptions): TemplateResult | typeof nothing {
  // Without a current user there is nobody to write as, and no avatar to show.
  if (!currentUser) return nothing;
  return html`<button type="button" class="post-thread-reply-prompt" @click=${() => onClickReply()}>
    ${avatarTemplate({ author: currentUser, clickAction: "none" })}<span>Write your reply</span>
  </button>`;
}

function replyChainTemplate(
  posts: readonly PostView[],
  options: ThreadOptions,
  { lazyLoadImages }: { lazyLoadImages: boolean },
): unknown {
  const draw = () =>
    posts.map((post, index) =>
      postTemplate(post, options, { replyContext: getReplyContext(index, posts.length), lazyLoadImages }),
    );
  // The first post stands for the chain. Should the chain be empty, the array itself takes its
  // place, so that the key is never undefined.
  return drawWhenChanged(posts[0] ?? posts, [...posts, options.currentUser], draw);
}

function postThreadRepliesTemplate(
  replies: readonly HydratedThread[],
  mainPost: Post,
  options: ThreadOptions,
): TemplateResult {
  const { isAuthenticated = false, maxChainCount } = options;
  // Hidden replies get what the open chains leave of the limit: with 5 chains, 30 hidden replies
  // and a limit of 20, 15 hidden ones are drawn.
  const hiddenReplies = getHiddenReplies(replies);
  // All chains are built and sorted before the list is cut, so a higher limit adds chains at the
  // end and doesn't reorder those already there.
  const chains = buildReplyChains(replies, { mainPost, isAuthenticated });
  // Counts what exists and not what is drawn. Replies that are all hidden still make it a post
  // with replies.
  const hasReplies = chains.length > 0 || hiddenReplies.length > 0;
  // Keyed by the address of the first post, so that a chain keeps its elements when the order
  // changes, for instance when a new reply goes to the front.
  const drawnChains = chains.slice(0, maxChainCount).map((posts, position) => ({
    key: posts[0]?.uri,
    content: replyChainTemplate(posts, options, { lazyLoadImages: position >= EAGER_CHAIN_COUNT }),
  }));
  return html`${hasReplies ? slotTemplate("replies-header", options) : slotTemplate("replies-empty", options)}
    ${repeat(
      drawnChains,
      ({ key }) => key,
      ({ content }) => html`<div class="post-thread-reply-chain">${content}</div>`,
    )}
    ${
      hiddenReplies.length > 0 && chains.length < maxChainCount
        ? html`<hidden-replies-section>
            ${hiddenReplies.slice(0, maxChainCount - chains.length).map(
              ({ post }) => html`<div class="post-thread-reply-chain">
                ${postTemplate(post, options, {
                  ignoreContentWarning: true,
                  ignoreMuteWarning: true,
                  lazyLoadImages: true,
                })}
              </div>`,
            )}
          </hidden-replies-section>`
        : nothing
    }
    ${slotTemplate("after-replies", options)}
    <div class="post-thread-end"></div>`;
}

function belowMainPostTemplate(mainPost: Post, options: ThreadOptions): TemplateResult {
  const { thread, prefill } = options;
  // Undefined means that the replies haven't come, an empty list that there are none: the first
  // leads to skeletons, the second to the slot for a post without replies.
  const replies = "replies" in thread ? thread.replies : undefined;
  // The count known from the post decides how many skeletons there are: 3 replies give 3, 200 give
  // 10, and an unknown count gives none.
  const replyCount = (isPostView(mainPost) && mainPost.replyCount) || 0;
  // A post known only as a quote gets no prompt until a fuller copy has come; its actions are held
  // back in the same way.
  return html`${prefill !== "quote" && canReplyToPost(mainPost) ? replyPromptTemplate(options) : nothing}
  ${
    replies
      ? postThreadRepliesTemplate(replies, mainPost, options)
      : Array.from({ length: Math.min(replyCount, MAX_REPLY_SKELETONS) }, postSkeletonTemplate)
  }`;
}

export function threadSkeletonTemplate(): TemplateResult {
  return html`<div class="post-thread" aria-busy="true">${Array.from({ length: 3 }, postSkeletonTemplate)}</div>`;
}

/** A post with what it answers above it and what answers it below. */
export function threadTemplate(options: ThreadOptions): TemplateResult {
  const { thread, prefill, currentUser, isAuthenticated = false, onLosePost } = options;
  // A thread that is blocked or missing is itself the node to draw, as it has no post inside.
  const mainPost = "post" in thread ? thread.post : thread;
  // For a visitor who may not read the post, its replies and the prompt are left out along with
  // it.
  const isHidden = isForSignedInOnly(mainPost, options);
  // Taken from the post's own record, so the focused post is marked as a reply even if its parent
  // was not sent along.
  const hasParent = isPostView(mainPost) && Boolean(mainPost.record.reply?.parent);
  return html`<div class="post-thread">
    ${slotTemplate("top", options)} ${parentsTemplate(options)} ${missingParentTemplate(mainPost, options)}
    ${slotTemplate("before-main", options)}
    <div class="post-thread-main-section">
      ${
        isHidden
          ? signedOutMainPostTemplate()
          : largePostTemplate({
              post: mainPost,
              currentUser,
              isAuthenticated,
              isUserPost: isOwnPost(mainPost, options),
              replyContext: hasParent ? "reply" : null,
              showActions: prefill !== "quote",
              onClickReply: () => options.onClickReply(),
              afterDelete: onLosePost,
              afterHide: onLosePost,
              afterBlock: onLosePost,
              postInteractionHandler: options.postInteractionHandler,
              pluginService: options.pluginService,
            })
      }
      ${slotTemplate("after-main", options)} ${isHidden ? nothing : belowMainPostTemplate(mainPost, options)}
    </div>
  </div>`;
}
