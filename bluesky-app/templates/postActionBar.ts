/*
 * Draws the row of controls under a post and builds the three menus that open from it: repost,
 * share and a context menu. Nothing is stored here: icons, labels and counts are read from the
 * post at drawing, and a press on like, save or repost only tells a callback which state is
 * wanted, so the row changes when the caller draws it again with an updated post. Replying,
 * liking, saving and reposting lead to the sign-in dialog when isAuthenticated is false, while
 * sharing and the context menu open for everyone. The context menu also takes in items from
 * plugins.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../components/animated-button.ts";
import { canReplyToPost, getFeedGeneratorProxyUrl } from "../dataHelpers.ts";
import { richTextToString } from "../facetHelpers.ts";
import { SignInModal } from "../modals/signInModal.ts";
import { getPermalinkForPost, getPermalinkOrigin } from "../navigation.ts";
import { classnames, formatLargeNumber } from "../utils.ts";
import type { FeedGeneratorView, PostView, Profile, ProfileViewBasic } from "../wire.ts";
import type { PluginMenuItem, PostPlugins } from "./collaborators.ts";
import {
  bookmarkIconTemplate,
  heartIconTemplate,
  replyIconTemplate,
  repostIconTemplate,
  shareIconTemplate,
} from "./icons.ts";
import {
  copyToClipboard,
  getMenuPosition,
  menuGroupTemplate,
  menuItemTemplate,
  openContextMenu,
  openMenuWithPlugins,
  pluginMenuGroupsTemplate,
} from "./menus.ts";
import { openTranslator } from "./translator.ts";

export interface PostActionBarOptions {
  post: PostView;
  isAuthenticated: boolean;
  /**
   * Without it the quote item is disabled and no post counts as pinned.
   */
  currentUser: Profile | null | undefined;
  /**
   * For a signed-in user this decides between two sets of menu items: pin and delete for an own
   * post; hide, mute, block and report for another's.
   */
  isUserPost: boolean;
  /**
   * Handed back unchanged with "Show more" and "Show less", and to plugins; undefined becomes null
   * on the way.
   */
  feedContext?: string | null | undefined;
  feedGenerator?: FeedGeneratorView | null | undefined;
  onClickReply?: ((post: PostView) => unknown) | undefined;
  /**
   * The flag is the state wanted after the press, not the present one. The other do... flags below
   * work alike.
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
  /**
   * Adds "Show more like this" and "Show less like this" to the context menu, for signed-in users
   * only.
   */
  enableFeedFeedback?: boolean | undefined;
  pluginService?: PostPlugins | null | undefined;
}

const askToSignIn = () => void SignInModal.open();

/**
 * The rest parameter gathers the remaining options, so the callbacks are reached as on.onClick...
 * and may each be absent.
 */
function repostMenuTemplate({
  post,
  isAuthenticated,
  currentUser,
  ...on
}: PostActionBarOptions): TemplateResult {
  // The label and the wanted state come from this one value: a post with viewer.repost set reads
  // "Undo repost" and calls onClickRepost(post, false).
  const isReposted = Boolean(post.viewer?.repost);
  // A post without viewer data counts as quotable.
  const canQuote = !post.viewer?.embeddingDisabled;
  // An array inside a template gives the caller one TemplateResult to pass on instead of a list.
  return html`${[
    menuItemTemplate({
      icon: "repost",
      label: isReposted ? "Undo repost" : "Repost",
      onClick: () => (isAuthenticated ? on.onClickRepost?.(post, !isReposted) : askToSignIn()),
    }),
    menuItemTemplate({
      icon: "quote-line",
      label: canQuote ? "Quote post" : "Quote posts disabled",
      disabled: !canQuote || !currentUser,
      onClick: () => (isAuthenticated ? on.onClickQuotePost?.(post) : askToSignIn()),
    }),
  ]}`;
}

function shareMenuTemplate(post: PostView): TemplateResult {
  // Worked out once, so that the opened page and the copied link are the same address.
  const permalink = getPermalinkForPost(post);
  return html`${[
    menuItemTemplate({
      icon: "open-line",
      label: `Open in ${new URL(getPermalinkOrigin()).hostname}`,
      onClick: () => window.open(permalink, "_blank", "noopener"),
    }),
    menuItemTemplate({
      icon: "link-line",
      label: "Copy link to post",
      onClick: () => copyToClipboard(permalink, "Link copied to clipboard"),
    }),
  ]}`;
}

/** With every shortened link written out. */
function getFullPostText({ record }: PostView): string {
  return richTextToString(record.text, record.facets);
}

function postContextMenuTemplate(
  options: PostActionBarOptions,
  pluginItems: PluginMenuItem[],
): TemplateResult {
  // Defaults stand in for undefined only. With them the feedback callbacks receive a string or
  // null for feedContext, as their types ask.
  const {
    post,
    isAuthenticated,
    currentUser,
    isUserPost,
    enableFeedFeedback = false,
    feedContext = null,
    ...on
  } = options;
  const { author, record } = post;
  // Without a current user or a pinned post the left side is undefined, which equals no post's
  // uri, so the label offers to pin.
  const isPinned = currentUser?.pinnedPost?.uri === post.uri;
  const isMuted = Boolean(author.viewer?.muted);
  const isBlocking = Boolean(author.viewer?.blocking);
  const isOthersPost = isAuthenticated && !isUserPost;
  // Each entry is either a group or the falsy value that stopped its chain, such as false, or ""
  // for a post without text. The order here is the order in the menu.
  const groups = [
    isAuthenticated &&
      isUserPost &&
      !record.reply &&
      menuGroupTemplate({
        icon: "pin-line",
        label: isPinned ? "Unpin from your profile" : "Pin to your profile",
        onClick: () => on.onClickPin?.(post, !isPinned),
      }),
    record.text &&
      menuGroupTemplate(
        {
          icon: "globe-earth-line",
          label: "Translate",
          // The full text is put together on the press, not while the menu is drawn.
          onClick: () => openTranslator(getFullPostText(post)),
        },
        {
          icon: "clipboard-line",
          label: "Copy post text",
          onClick: () => copyToClipboard(getFullPostText(post), "Post text copied to clipboard"),
        },
      ),
    isAuthenticated &&
      enableFeedFeedback &&
      menuGroupTemplate(
        {
          icon: "emoji-smile-line",
          label: "Show more like this",
          onClick: () => on.onClickShowMore?.(post, feedContext),
        },
        {
          icon: "emoji-sad-line",
          label: "Show less like this",
          // The same two arguments as for "Show more"; only the callback tells the two answers
          // apart.
          onClick: () => on.onClickShowLess?.(post, feedContext),
        },
      ),
    isOthersPost &&
      !post.viewer?.isHidden &&
      menuGroupTemplate({
        icon: "eye-off-line",
        label: `Hide ${record.reply ? "reply" : "post"} for me`,
        onClick: () => on.onClickHidePost?.(post),
      }),
    isOthersPost &&
      menuGroupTemplate(
        {
          icon: isMuted ? "speaker-volume-line" : "speaker-slash-line",
          label: isMuted ? "Unmute account" : "Mute account",
          // Mute and block act on the author, not on the post. For a muted author the item reads
          // "Unmute account" and passes false.
          onClick: () => on.onClickMute?.(author, !isMuted),
        },
        {
          icon: isBlocking ? "user-check-line" : "user-x-line",
          label: isBlocking ? "Unblock account" : "Block account",
          onClick: () => on.onClickBlock?.(author, !isBlocking),
        },
        { icon: "flag-line", label: "Report post", onClick: () => on.onClickReport?.(post) },
      ),
    isAuthenticated &&
      isUserPost &&
      menuGroupTemplate({
        icon: "delete-bin-line",
        label: "Delete post",
        itemStyle: "danger",
        onClick: () => on.onClickDelete?.(post),
      }),
  ];
  // The filter is needed because lit-html would write a false entry out as the word "false".
  // Plugin groups come after the built-in ones.
  return html`${groups.filter(Boolean)}${pluginMenuGroupsTemplate(pluginItems)}`;
}

/**
 * The items of plugins are asked for in one callback and the menu is built from them in another,
 * so openMenuWithPlugins decides when each happens. Without a plugin service the first callback
 * returns undefined.
 */
function openPostContextMenu(event: Event, options: PostActionBarOptions): Promise<void> {
  const { post, pluginService, feedGenerator = null, feedContext = null } = options;
  const context = { feedGenerator, feedContext, feedProxyUrl: getFeedGeneratorProxyUrl(feedGenerator) };
  return openMenuWithPlugins(
    event,
    () => pluginService?.getPostContextMenuItems(post, context),
    (items) => postContextMenuTemplate(options, items),
    { className: "post-context-menu" },
  );
}

/**
 * A count of 0 draws no element at all, so an untouched post shows bare icons.
 */
const countTemplate = (count: number) =>
  count > 0 ? html`<span class="post-action-count">${formatLargeNumber(count)}</span>` : nothing;

/** The name of a control tells its count too: a label takes the place of everything written inside. */
const nameWithCount = (name: string, count: number) =>
  count > 0 ? `${name}, ${formatLargeNumber(count)}` : name;

/** The row of controls under a post. */
export function postActionBarTemplate(options: PostActionBarOptions): TemplateResult {
  const { post, isAuthenticated, onClickReply, onClickLike, onClickBookmark } = options;
  // One button serves both reposting and quoting, so it shows their sum: 3 reposts and 2 quotes
  // give 5. A missing count adds 0.
  const repostCount = (post.repostCount ?? 0) + (post.quoteCount ?? 0);
  const isReposted = Boolean(post.viewer?.repost);
  const isLiked = Boolean(post.viewer?.like);
  const isBookmarked = post.viewer?.bookmarked === true;
  // Wraps an action into a click handler. The handler reads isAuthenticated from the drawing it
  // belongs to.
  const whenSignedIn = (act: () => unknown) => (event: Event) => {
    // Comes before the sign-in check, so that elements around the bar do not take the click as
    // theirs in either case.
    event.stopPropagation();
    if (isAuthenticated) act();
    else askToSignIn();
  };
  // Built apart from the row because it is placed there under the post's uri as key. When the same
  // row is drawn for another post, lit-html then makes a new element, and nothing the old button
  // held, such as a running animation, passes to the other post.
  const likeButton = html`<animated-button
    button-class="post-action like-button"
    label=${nameWithCount("Like", post.likeCount ?? 0)}
    ?is-active=${isLiked}
    @click=${whenSignedIn(() => onClickLike?.(post, !isLiked))}
    >${heartIconTemplate({ filled: isLiked })}<span class="post-action-count-holder"
      >${countTemplate(post.likeCount ?? 0)}</span
    ></animated-button
  >`;
  // Keyed like the like button, but without a count, so its label stays the same and only
  // is-active and the icon tell the state.
  const bookmarkButton = html`<animated-button
    button-class="post-action bookmark-button"
    label="Save post"
    ?is-active=${isBookmarked}
    @click=${whenSignedIn(() => onClickBookmark?.(post, !isBookmarked))}
    >${bookmarkIconTemplate({ filled: isBookmarked })}</animated-button
  >`;
  // The menus are built on the press from the options of the latest drawing. The repost handler
  // calls whenSignedIn inside another function because the action itself gets no event, yet needs
  // it to place the menu.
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
          whenSignedIn(() => openContextMenu(getMenuPosition(event), repostMenuTemplate(options)))(event)}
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
          openContextMenu(getMenuPosition(event), shareMenuTemplate(post));
        }}
      >${shareIconTemplate()}</button>
      <button
        type="button"
        class="post-action text-button more-button"
        aria-label="More"
        aria-haspopup="menu"
        @click=${(event: Event) => {
          event.stopPropagation();
          void openPostContextMenu(event, options);
        }}
      >...</button>
    </div>
  </div>`;
}
