/*
 * Builds the context menu of an account and opens it for a press. The exported function gives
 * openMenuWithPlugins the press, a callback that asks the plugin service for extra items, and a
 * callback that draws the menu from those items. Which entries show depends on whether the reader
 * is signed in, whether the account is their own and whether it is a labeler. Follow, mute, block,
 * list and report entries just call back into the options, so the caller does the real work and
 * keeps the profile up to date.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  getPermalinkForProfile,
  getPermalinkOrigin,
  linkToSearchPostsByProfile,
} from "../../core/navigation.ts";
import type { Profile } from "../../core/wire.ts";
import type { PluginMenuItem, ProfilePlugins } from "../drawing/collaborators.ts";
import { readPress } from "../menus/menuPosition.ts";
import {
  copyToClipboard,
  menuGroupTemplate,
  menuItemTemplate,
  openMenuWithPlugins,
  pluginMenuGroupsTemplate,
} from "../menus/menus.ts";

/**
 * The callbacks are optional, but their entries are drawn either way; a click without a callback
 * does nothing. The boolean handed over is the state wanted after the click, so a muted account
 * calls onClickMute with false.
 */
export interface ProfileMenuOptions {
  profile: Profile;
  isAuthenticated: boolean;
  isCurrentUser: boolean;
  isLabeler?: boolean | undefined;
  pluginService?: ProfilePlugins | null | undefined;
  onClickFollow?: ((profile: Profile, doFollow: boolean) => unknown) | undefined;
  onClickMute?: ((profile: Profile, doMute: boolean) => unknown) | undefined;
  onClickBlock?: ((profile: Profile, doBlock: boolean) => unknown) | undefined;
  onClickAddToLists?: ((profile: Profile) => unknown) | undefined;
  onClickReport?: ((profile: Profile) => unknown) | undefined;
}

function profileContextMenuTemplate(
  { profile, isAuthenticated, isCurrentUser, isLabeler = false, ...on }: ProfileMenuOptions,
  pluginItems: readonly PluginMenuItem[],
): TemplateResult {
  // A profile without viewer data counts as not followed, not muted and not blocked, so the menu
  // then offers the positive actions.
  const isFollowing = Boolean(profile.viewer?.following);
  const isMuted = Boolean(profile.viewer?.muted);
  const isBlocking = Boolean(profile.viewer?.blocking);
  // Signed-out readers and the account's own owner get no follow, mute, block, list or report
  // entry. The follow entry also needs isLabeler.
  const isOther = isAuthenticated && !isCurrentUser;
  // This has to be an absolute URL with its scheme, since new URL throws on a bare host name and
  // the menu would not be drawn.
  const origin = getPermalinkOrigin();
  return html`${menuGroupTemplate(
    {
      icon: "open-line",
      label: `Open in ${new URL(origin).hostname}`,
      onClick: () => window.open(getPermalinkForProfile(profile), "_blank", "noopener"),
    },
    {
      icon: "link-line",
      label: "Copy link to profile",
      onClick: () => copyToClipboard(getPermalinkForProfile(profile), "Link copied to clipboard"),
    },
  )}
  ${
    isAuthenticated
      ? menuItemTemplate({
          icon: "search-line",
          label: "Search posts",
          onClick: () => window.router.go(linkToSearchPostsByProfile(profile)),
        })
      : nothing
  }
  ${
    isOther && isLabeler
      ? menuItemTemplate({
          icon: isFollowing ? "user-minus-line" : "user-plus-line",
          label: isFollowing ? "Unfollow account" : "Follow account",
          onClick: () => on.onClickFollow?.(profile, !isFollowing),
        })
      : nothing
  }
  ${
    isOther
      ? menuGroupTemplate(
          {
            icon: "checkbox-list-line",
            label: "Add to Lists",
            onClick: () => on.onClickAddToLists?.(profile),
          },
          {
            icon: isMuted ? "speaker-volume-line" : "speaker-slash-line",
            label: isMuted ? "Unmute Account" : "Mute Account",
            onClick: () => on.onClickMute?.(profile, !isMuted),
          },
          {
            icon: isBlocking ? "user-check-line" : "user-x-line",
            label: isBlocking ? "Unblock Account" : "Block Account",
            onClick: () => on.onClickBlock?.(profile, !isBlocking),
          },
          { icon: "flag-line", label: "Report account", onClick: () => on.onClickReport?.(profile) },
        )
      : nothing
  }
  ${pluginMenuGroupsTemplate(pluginItems)}`;
}

export function openProfileContextMenu(event: Event, options: ProfileMenuOptions): Promise<void> {
  const { profile, pluginService } = options;
  // Without a plugin service the second callback gives undefined. The template closes over the
  // whole options object, while the plugin items come in as an argument.
  return openMenuWithPlugins(
    readPress(event),
    () => pluginService?.getProfileContextMenuItems(profile),
    (items) => profileContextMenuTemplate(options, items),
    { className: "profile-context-menu" },
  );
}
