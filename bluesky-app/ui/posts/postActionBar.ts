/*
 * Draws the row of controls under a post and routes each press. Like and bookmark hand the caller
 * the state that is wanted next, while repost, share and the last button open menus that receive
 * the post or the whole options object. A reader without an account who presses reply, repost,
 * like or bookmark gets the sign-in modal instead. Nothing is stored here: counts and pressed
 * states come from the post passed in, so a change shows only once the caller draws again with a
 * new post. The modal and the menus are loaded when first needed.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "./animated-button.ts";
import { canReplyToPost } from "../../core/dataHelpers.ts";
import {
  bookmarkIconTemplate,
  heartIconTemplate,
  replyIconTemplate,
  repostIconTemplate,
  shareIconTemplate,
} from "../../core/icons.ts";
import { classnames, formatLargeNumber, withModule } from "../../core/utils.ts";
import type { FeedGeneratorView, PostView, Profile, ProfileViewBasic } from "../../core/wire.ts";
import type { PostPlugins } from "../drawing/collaborators.ts";
import { getMenuPosition, readPress } from "../menus/menuPosition.ts";
import type * as PostMenus from "./postMenus.ts";

/**
 * Only reply, like and bookmark are called from this module. The other callbacks travel inside the
 * options object to the repost menu and the post menu, so one that is left out here is missing
 * there too.
 */
export interface PostActionBarOptions {
  post: PostView;
  isAuthenticated: boolean;
  currentUser: Profile | null | undefined;
  isUserPost: boolean;
  feedContext?: string | null | undefined;
  feedGenerator?: FeedGeneratorView | null | undefined;
  onClickReply?: ((post: PostView) => unknown) | undefined;
  /**
   * The boolean in these callbacks is the state to reach, not the present one: true asks for the
   * repost, false asks for its removal.
   */
  onClickRepost?: (post: PostView, doRepost: boolean) => unknown;
  onClickQuotePost?: (post: PostView) => unknown;
  onClickLike?: (post: PostView, doLike: boolean) => unknown;
  onClickBookmark?: (post: PostView, doBookmark: boolean) => unknown;
  onClickShowMore?: ((post: PostView, feedContext: string | null) => unknown) | undefined;
  onClickShowLess?: ((post: PostView, feedContext: string | null) => unknown) | undefined;
  onClickHidePost?: (post: PostView) => unknown;
  onClickMute?: (profile: ProfileViewBasic, doMute: boolean) => unknown;
  onClickBlock?: (profile: ProfileViewBasic, doBlock: boolean) => unknown;
  onClickReport?: (post: PostView) => unknown;
  onClickDelete?: (post: PostView) => unknown;
  onClickPin?: (post: PostView, doPin: boolean) => unknown;
  enableFeedFeedback?: boolean | undefined;
  pluginService?: PostPlugins | null | undefined;
}

/**
 * The result is discarded with void, so a click handler returns at once and does not wait for the
 * modal's module.
 */
const askToSignIn = () =>
  void withModule(
    () => import("../modals/signInModal.ts"),
    ({ SignInModal }) => SignInModal.open(),
  );
/**
 * The menus module is otherwise imported only as a type, which is erased at build time. The
 * dynamic import here is what keeps it out of the first load.
 */
const withMenus = (open: (menus: typeof PostMenus) => unknown) =>
  void withModule(() => import("./postMenus.ts"), open);

/**
 * Zero draws nothing instead of a "0", and so would a negative count.
 */
const countTemplate = (count: number) =>
  count > 0 ? html`<span class="post-action-count">${formatLargeNumber(count)}</span>` : nothing;

/** The name of a control tells its count too: a label takes the place of everything written inside. */
const nameWithCount = (name: string, count: number) =>
  count > 0 ? `${name}, ${formatLargeNumber(count)}` : name;

/** The row of controls under a post. */
export function postActionBarTemplate(options: PostActionBarOptions): TemplateResult {
  const { post, isAuthenticated, onClickReply, onClickLike, onClickBookmark } = options;
  // Quotes count as reposts on this button: 3 reposts and 2 quotes show as 5. Either count may be
  // absent and then adds 0.
  const repostCount = (post.repostCount ?? 0) + (post.quoteCount ?? 0);
  const isReposted = Boolean(post.viewer?.repost);
  const isLiked = Boolean(post.viewer?.like);
  const isBookmarked = post.viewer?.bookmarked === true;
  // The sign-in check runs at the press, not at the drawing. Propagation is stopped first in both
  // cases, so that a link element around the bar does not take the same click as a wish to open
  // the post.
  const whenSignedIn = (act: () => unknown) => (event: Event) => {
    event.stopPropagation();
    if (isAuthenticated) act();
    else askToSignIn();
  };
  // The wanted state is the opposite of the drawn one: on a liked post the press passes false. The
  // element is keyed by the post's URI below, so a redraw of the same post updates it in place,
  // while another post gets a new one instead of inheriting its state.
  const likeButton = html`<animated-button
    button-class="post-action like-button"
    label=${nameWithCount("Like", post.likeCount ?? 0)}
    ?is-active=${isLiked}
    @click=${whenSignedIn(() => onClickLike?.(post, !isLiked))}
    >${heartIconTemplate({ filled: isLiked })}<span class="post-action-count-holder"
      >${countTemplate(post.likeCount ?? 0)}</span
    ></animated-button
  >`;
  const bookmarkButton = html`<animated-button
    button-class="post-action bookmark-button"
    label="Save post"
    ?is-active=${isBookmarked}
    @click=${whenSignedIn(() => onClickBookmark?.(post, !isBookmarked))}
    >${bookmarkIconTemplate({ filled: isBookmarked })}</animated-button
  >`;
  // Share and the last button have no sign-in check, so their menus open for everyone; the post
  // menu finds isAuthenticated in the options. Positions are read before the menus module is
  // requested, because an event's currentTarget is null once its dispatch is over.
  return html`<div class="post-action-bar">
    <div class="post-actions-primary">
      <button
        type="button"
        class="post-action reply-button"
        aria-label=${nameWithCount("Reply", post.replyCount ?? 0)}
        ?disabled=${!canReplyToPost(post)}
        @click=${() => (isAuthenticated ? onClickReply?.(post) : askToSignIn())}
      >${replyIconTemplate()}${countTemplate(post.replyCount ?? 0)}</button>
      <button
        type="button"
        class=${classnames("post-action repost-button", { reposted: isReposted })}
        aria-label=${nameWithCount("Repost or quote", repostCount)}
        aria-pressed=${String(isReposted)}
        aria-haspopup="menu"
        @click=${(event: Event) =>
          whenSignedIn(() => {
            const position = getMenuPosition(event);
            withMenus(({ openRepostMenu }) => openRepostMenu(position, options));
          })(event)}
      >${repostIconTemplate()}${countTemplate(repostCount)}</button>
      ${keyed(post.uri, likeButton)}
    </div>
    <div class="post-actions-secondary">
      ${keyed(post.uri, bookmarkButton)}
      <button
        type="button"
        class="post-action share-button"
        aria-label="Share"
        aria-haspopup="menu"
        @click=${(event: Event) => {
          event.stopPropagation();
          const position = getMenuPosition(event);
          withMenus(({ openShareMenu }) => openShareMenu(position, post));
        }}
      >${shareIconTemplate()}</button>
      <button
        type="button"
        class="post-action text-button more-button"
        aria-label="More"
        aria-haspopup="menu"
        @click=${(event: Event) => {
          event.stopPropagation();
          const press = readPress(event);
          withMenus(({ openPostMenu }) => openPostMenu(press, options));
        }}
      >...</button>
    </div>
  </div>`;
}
