/*
 * Draws one post of a list as a card that links to the post, along with parts that other drawings
 * can share: tombstones, body, warnings, the reply label and the callbacks of the action bar. A
 * post that is blocked, not found or unavailable ends early as a tombstone; any other goes on to
 * the card. There the body is made first, then wrapped in at most one warning, and placed between
 * the header and the action bar. Nothing is kept between drawings, and user actions go out through
 * the handler in the options.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../controls/container-link.ts";
import "../disclosures/moderation-warning.ts";
import "../text/plugin-rich-text.ts";
import {
  doHideAuthorOnUnauthenticated,
  getDisplayName,
  isBlockedPost,
  isNotFoundPost,
  isPostView,
  isUnavailablePost,
} from "../../core/dataHelpers.ts";
import {
  cornerDownRightIconTemplate,
  infoIconTemplate,
  pinIconTemplate,
  repostIconTemplate,
  trashCanIconTemplate,
} from "../../core/icons.ts";
import { linkToPost, linkToProfile } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type { FeedGeneratorView, Post, PostView, Profile, ProfileViewBasic } from "../../core/wire.ts";
import type { PostActions, PostPlugins } from "../drawing/collaborators.ts";
import { avatarTemplate } from "../people/avatar.ts";
import { getTextLanguage } from "../text/textLanguage.ts";
import { authorBadgesTemplate } from "./badges.ts";
import { moderationWarningTemplate } from "./coveredContent.ts";
import { postActionBarTemplate } from "./postActionBar.ts";
import { postEmbedTemplate } from "./postEmbed.ts";
import { postHeaderTextTemplate } from "./postHeaderText.ts";

/** Where a post stands in a drawn chain, which decides the lines above and below its avatar. */
export type ReplyContext = "root" | "parent" | "reply";
/**
 * The context is null when the feed gave none for the post.
 */
export type FeedFeedback = (post: PostView, feedContext: string | null) => unknown;

/** What every post of a list gets alike. */
export interface PostSurroundings {
  currentUser?: Profile | null | undefined;
  /** Known before the profile is. */
  currentUserDid?: string | null | undefined;
  isAuthenticated?: boolean;
  /**
   * May be absent, in which case the bound callbacks do nothing, or be an object that must not be
   * read before a click.
   */
  postInteractionHandler?: PostActions | undefined;
  onClickShowLess?: FeedFeedback | undefined;
  onClickShowMore?: FeedFeedback | undefined;
  enableFeedFeedback?: boolean | undefined;
  pluginService?: PostPlugins | null | undefined;
}
/**
 * Flags left out count as false. The two ignore flags lift the content warning and the reader's
 * own warnings separately.
 */
export interface SmallPostOptions extends PostSurroundings {
  post: Post;
  isUserPost?: boolean;
  replyContext?: ReplyContext | null | undefined;
  repostAuthor?: ProfileViewBasic | null | undefined;
  /**
   * Has no effect on muted words or hidden posts: with this flag alone, a spam label gives way to
   * "Hidden by muted word" if that applies too.
   */
  ignoreContentWarning?: boolean;
  ignoreMuteWarning?: boolean;
  isPinned?: boolean;
  feedContext?: string | null | undefined;
  feedGenerator?: FeedGeneratorView | null | undefined;
  showReplyToLabel?: boolean;
  replyToAuthor?: ProfileViewBasic | null | undefined;
  replyToBlocked?: boolean;
  lazyLoadImages?: boolean;
}

/**
 * The kind is checked first because tombstones need not have an author. With no current DID known,
 * the comparison fails and the post counts as somebody else's.
 */
export const isOwnPost = (post: Post, { currentUserDid }: PostSurroundings): boolean =>
  isPostView(post) && post.author.did === currentUserDid;

/**
 * Takes no post at all, so a tombstone cannot show or link to anything of the one it replaces.
 */
function tombstoneTemplate(icon: TemplateResult, text: string): TemplateResult {
  return html`<div class="post small-post post-tombstone">${icon}<span>${text}</span></div>`;
}
export const blockedPostTemplate = (): TemplateResult => tombstoneTemplate(infoIconTemplate(), "Blocked");
export const notFoundPostTemplate = (): TemplateResult =>
  tombstoneTemplate(trashCanIconTemplate(), "Post not found");
export const unavailablePostTemplate = (): TemplateResult =>
  tombstoneTemplate(infoIconTemplate(), "Post unavailable");

/** The post's text, with whatever plugins make of it, and its embed. */
export function postBodyTemplate({
  post,
  surface,
  lazyLoadImages = false,
  isAuthenticated = false,
  pluginService,
}: {
  post: PostView;
  surface: "smallPost" | "largePost";
  lazyLoadImages?: boolean;
  isAuthenticated?: boolean;
  pluginService?: PostPlugins | null | undefined;
}): TemplateResult {
  // An empty text draws no text element, so a post with only an embed leaves no blank one behind.
  const { text = "", facets, langs } = post.record;
  // Tells plugins which drawing they are in and whose post it is, with null standing for an author
  // without a DID.
  const transformContext = { surface, uri: post.uri, did: post.author.did ?? null };
  return html`${
    text
      ? html`<plugin-rich-text
          lang=${getTextLanguage(langs)}
          .pluginService=${pluginService}
          .text=${text}
          .facets=${facets}
          .transformContext=${transformContext}
          truncate-urls
        ></plugin-rich-text>`
      : nothing
  }${
    post.embed
      ? html`<div class="post-embed">
          ${postEmbedTemplate({
            embed: post.embed,
            mediaLabel: post.mediaLabel,
            lazyLoadImages,
            isAuthenticated,
            pluginService,
          })}
        </div>`
      : nothing
  }`;
}

/** Clicks on the warning and the revealed text stay inside; links still reach the page's link handling. */
function keepClickInside(event: Event): void {
  // The target can lie deep inside a link, hence closest and not a comparison with the target
  // itself. A link's click must keep bubbling, because the page's handler is what turns it into
  // navigation within the app.
  if (event.target instanceof Element && event.target.closest("a")) return;
  // Without this, opening the warning would also count as a click on the card and leave the list
  // for the post.
  event.stopPropagation();
}

/** A warning of the reader's own making: a muted word, or a post that they hid. */
export function hiddenWarningTemplate(label: string, children: unknown): TemplateResult {
  // The click handler sits on the warning itself, so it covers the bar and the revealed children
  // alike.
  const warning = html`<moderation-warning
    class="post-muted-warning"
    label=${label}
    icon-style="closed-eye"
    @click=${keepClickInside}
    >${children}</moderation-warning
  >`;
  // Keyed by the reason: if "Hidden by muted word" becomes "Post hidden by you", a new and closed
  // element replaces the one the reader had opened.
  return html`${keyed(label, warning)}`;
}

/**
 * Picks at most one warning, in a fixed order, or returns the children unwrapped. A post with a
 * spam label that also has a muted word shows "Spam"; if content warnings are ignored, the same
 * post shows "Hidden by muted word".
 */
export function contentWarningTemplate({
  post,
  ignoreContentWarning = false,
  ignoreMuteWarning = false,
  children,
}: {
  post: PostView;
  ignoreContentWarning?: boolean;
  ignoreMuteWarning?: boolean;
  children: unknown;
}): unknown {
  const { contentLabel, viewer } = post;
  // A label whose visibility is "ignore" falls through to the checks below and does not end the
  // search for a reason.
  if (!ignoreContentWarning && contentLabel && contentLabel.visibility !== "ignore") {
    // Here isAuthorLabel means that the label is about the author's account, not that the author
    // applied it: the label's uri is compared with the author's DID. A spam label on the account
    // then reads "Spam (Account)".
    return moderationWarningTemplate({
      ...contentLabel,
      className: "post-content-warning",
      isAuthorLabel: contentLabel.label.uri === post.author.did,
      children,
    });
  }
  if (!ignoreMuteWarning && viewer?.hasMutedWord)
    return hiddenWarningTemplate("Hidden by muted word", children);
  // Comes after the muted word, so a post that is both muted and hidden names the word. The same
  // flag lifts both.
  if (!ignoreMuteWarning && viewer?.isHidden) return hiddenWarningTemplate("Post hidden by you", children);
  return children;
}

/**
 * The direction is taken from the name itself, so a right-to-left name does not disturb the
 * sentence around it.
 */
const profileLinkTemplate = (profile: ProfileViewBasic) =>
  html`<a dir="auto" href=${linkToProfile(profile)} data-hover-did=${profile.did}>${getDisplayName(profile)}</a>`;

export function replyToLabelTemplate({
  currentUser,
  replyToAuthor,
  replyToBlocked = false,
}: Pick<SmallPostOptions, "currentUser" | "replyToAuthor" | "replyToBlocked">): TemplateResult {
  // The default serves a parent whose author is not known. A blocked parent is checked before the
  // author, so that no name appears even if one was passed in.
  let whom: unknown = "a post";
  if (replyToBlocked) whom = "a blocked post";
  else if (replyToAuthor) {
    // Signed out there is no DID to compare with, so the author is named and linked.
    whom = replyToAuthor.did === currentUser?.did ? "you" : profileLinkTemplate(replyToAuthor);
  }
  return html`<div class="post-label reply-to-label">
    ${cornerDownRightIconTemplate()}<span>Replied to ${whom}</span>
  </div>`;
}

/**
 * Compares by DID and not by object, since the reposter and the current user come as different
 * types from different places.
 */
function repostLabelTemplate(
  repostAuthor: ProfileViewBasic,
  currentUser: Profile | null | undefined,
): TemplateResult {
  return html`<div class="post-label">
    ${repostIconTemplate()}<span
      >Reposted by ${repostAuthor.did === currentUser?.did ? "you" : profileLinkTemplate(repostAuthor)}</span
    >
  </div>`;
}

/**
 * The callbacks of the action bar. They read the handler only when something is clicked: without an account it
 * is one that fails on any use.
 */
export function bindPostActions(options: { postInteractionHandler?: PostActions | undefined }) {
  // The closures hold the options object, not the handler, because taking the handler's methods
  // out here would already read it. Results are passed back, so a caller can wait for them;
  // without a handler the result is undefined.
  return {
    onClickLike: (post: PostView, doLike: boolean) =>
      options.postInteractionHandler?.handleLike(post, doLike),
    onClickRepost: (post: PostView, doRepost: boolean) =>
      options.postInteractionHandler?.handleRepost(post, doRepost),
    onClickQuotePost: (post: PostView) => options.postInteractionHandler?.handleQuotePost(post),
    onClickBookmark: (post: PostView, doBookmark: boolean) =>
      options.postInteractionHandler?.handleBookmark(post, doBookmark),
    onClickHidePost: (post: PostView) => options.postInteractionHandler?.handleHidePost(post),
    onClickMute: (profile: ProfileViewBasic, doMute: boolean) =>
      options.postInteractionHandler?.handleMuteAuthor(profile, doMute),
    // Mute and block act on a profile, while the others act on a post.
    onClickBlock: (profile: ProfileViewBasic, doBlock: boolean) =>
      options.postInteractionHandler?.handleBlockAuthor(profile, doBlock),
    onClickDelete: (post: PostView) => options.postInteractionHandler?.handleDeletePost(post),
    onClickPin: (post: PostView, doPin: boolean) =>
      options.postInteractionHandler?.handlePinPost(post, doPin),
    onClickReport: (post: PostView) => options.postInteractionHandler?.handleReport(post),
  };
}

/** One post of a list. */
export function smallPostTemplate(options: SmallPostOptions): TemplateResult {
  const { post } = options;
  // The three checks must come before the card: they narrow the union to a full post view, and
  // cardTemplate reads author and record without asking.
  if (isBlockedPost(post)) return blockedPostTemplate();
  if (isNotFoundPost(post)) return notFoundPostTemplate();
  if (isUnavailablePost(post)) return unavailablePostTemplate();
  // Warnings and players read what they show once: another post in the same place needs elements of its own.
  return html`${keyed(post.uri, cardTemplate(post, options))}`;
}

function cardTemplate(post: PostView, options: SmallPostOptions): TemplateResult {
  const {
    currentUser,
    isAuthenticated = false,
    replyContext,
    repostAuthor,
    lazyLoadImages = false,
    pluginService,
  } = options;
  const { author } = post;
  // Author and action bar are still drawn in this case; the notice takes the place of text and
  // embed alone, and postBodyTemplate is not called.
  const needsSignIn = !isAuthenticated && doHideAuthorOnUnauthenticated(author);
  const body = needsSignIn
    ? html`<div class="post-sign-in-notice">${infoIconTemplate()}<span>Sign-in required</span></div>`
    : postBodyTemplate({ post, surface: "smallPost", lazyLoadImages, isAuthenticated, pluginService });
  // A parent is in both conditions, since the chain runs through it: root has a line below, parent
  // has both, reply has one above. Without a context neither is drawn.
  const hasLineAbove = replyContext === "parent" || replyContext === "reply";
  const hasLineBelow = replyContext === "root" || replyContext === "parent";
  // The whole card is a link, so controls inside it that do something else must stop their clicks
  // from bubbling. Warnings wrap whatever body was chosen, the sign-in notice included. Reply
  // leads to the post's own page instead of opening a composer, and the bound handlers are spread
  // last without naming reply, so they leave that choice in place.
  return html`<container-link
    class=${classnames("post small-post", replyContext ? `reply-context-${replyContext}` : null)}
    href=${linkToPost(post)}
  >
    <div class="post-left">
      ${hasLineAbove ? html`<div class="thread-line thread-line-in"></div>` : nothing}
      ${avatarTemplate({ author, lazyLoad: lazyLoadImages })}
      ${hasLineBelow ? html`<div class="thread-line thread-line-out"></div>` : nothing}
    </div>
    <div class="post-right">
      ${options.isPinned ? html`<div class="post-label">${pinIconTemplate()}<span>Pinned</span></div>` : nothing}
      ${repostAuthor ? repostLabelTemplate(repostAuthor, currentUser) : nothing}
      ${postHeaderTextTemplate({ author, timestamp: post.indexedAt })}
      ${authorBadgesTemplate({ badgeLabels: post.badgeLabels, did: author.did, pluginService })}
      ${options.showReplyToLabel ? replyToLabelTemplate(options) : nothing}
      <div class="post-body">${contentWarningTemplate({ ...options, post, children: body })}</div>
      ${postActionBarTemplate({
        post,
        isUserPost: options.isUserPost ?? false,
        isAuthenticated,
        currentUser,
        feedContext: options.feedContext,
        feedGenerator: options.feedGenerator,
        enableFeedFeedback: options.enableFeedFeedback,
        pluginService,
        onClickReply: () => window.router.go(linkToPost(post)),
        onClickShowLess: options.onClickShowLess,
        onClickShowMore: options.onClickShowMore,
        ...bindPostActions(options),
      })}
    </div>
  </container-link>`;
}
