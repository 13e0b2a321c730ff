import { html, type TemplateResult } from "lit-html";
import { doHideAuthorOnUnauthenticated, getFeedGeneratorProxyUrl } from "../../core/dataHelpers.ts";
import { getPermalinkForPost, getPermalinkOrigin } from "../../core/navigation.ts";
import { richTextToString } from "../../core/richText/facetHelpers.ts";
import type { PostView } from "../../core/wire.ts";
import type { PluginMenuItem } from "../drawing/collaborators.ts";
import type { MenuPosition, PressedButton } from "../menus/menuPosition.ts";
import {
  copyToClipboard,
  menuGroupTemplate,
  menuItemTemplate,
  openContextMenu,
  openMenuWithPlugins,
  pluginMenuGroupsTemplate,
} from "../menus/menus.ts";
import { SignInModal } from "../modals/signInModal.ts";
import type { PostActionBarOptions } from "./postActionBar.ts";
import { openTranslator } from "./translator.ts";

const askToSignIn = () => void SignInModal.open();

function repostMenuTemplate({
  post,
  isAuthenticated,
  currentUser,
  ...on
}: PostActionBarOptions): TemplateResult {
  const isReposted = Boolean(post.viewer?.repost);
  const canQuote = !post.viewer?.embeddingDisabled;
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
  const isPinned = currentUser?.pinnedPost?.uri === post.uri;
  const isMuted = Boolean(author.viewer?.muted);
  const isBlocking = Boolean(author.viewer?.blocking);
  const isOthersPost = isAuthenticated && !isUserPost;
  const isForMembers = !isAuthenticated && doHideAuthorOnUnauthenticated(author);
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
      !isForMembers &&
      menuGroupTemplate(
        {
          icon: "globe-earth-line",
          label: "Translate",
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
  return html`${groups.filter(Boolean)}${pluginMenuGroupsTemplate(pluginItems)}`;
}

export const openRepostMenu = (position: MenuPosition, options: PostActionBarOptions) =>
  openContextMenu(position, repostMenuTemplate(options));

export const openShareMenu = (position: MenuPosition, post: PostView) =>
  openContextMenu(position, shareMenuTemplate(post));

export function openPostMenu(press: PressedButton, options: PostActionBarOptions): Promise<void> {
  const { post, pluginService, feedGenerator = null, feedContext = null } = options;
  const context = { feedGenerator, feedContext, feedProxyUrl: getFeedGeneratorProxyUrl(feedGenerator) };
  return openMenuWithPlugins(
    press,
    () => pluginService?.getPostContextMenuItems(post, context),
    (items) => postContextMenuTemplate(options, items),
    { className: "post-context-menu" },
  );
}
