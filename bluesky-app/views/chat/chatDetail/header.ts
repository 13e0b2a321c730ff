import { html, nothing, type TemplateResult } from "lit-html";
import "../../../ui/controls/app-icon.ts";
import { getDisplayName, getGroupConvoDetails, hasValidHandle } from "../../../core/dataHelpers.ts";
import { moreMenuIconTemplate } from "../../../core/icons.ts";
import {
  getPermalinkForConvo,
  getPermalinkOrigin,
  linkToGroupChatDetails,
  linkToProfile,
} from "../../../core/navigation.ts";
import type { Router } from "../../../core/router.ts";
import type { ChatProfile, ConvoView } from "../../../core/wire.ts";
import { headerTemplate } from "../../../ui/controls/header.ts";
import { getMenuPosition } from "../../../ui/menus/menuPosition.ts";
import {
  type MenuItem,
  menuGroupTemplate,
  menuItemTemplate,
  openContextMenu,
} from "../../../ui/menus/menus.ts";
import { getOtherMembers } from "../../../ui/messages/people.ts";
import { avatarGroupTemplate, avatarTemplate } from "../../../ui/people/avatar.ts";

interface ChatHeaderOptions {
  convoId: string;
  convo: ConvoView | null;
  currentUserDid: string | null;
  canViewGroupDetails: boolean;
  isMuteSaving: boolean;
  router: Pick<Router, "go">;
  onToggleMute: (convo: ConvoView, muted: boolean) => unknown;
  onLeave: (convo: ConvoView) => unknown;
}

/** The person on the other side of a direct conversation. */
function getOtherMember(convo: ConvoView | null, currentUserDid: string | null): ChatProfile | null {
  if (!convo || !currentUserDid || getGroupConvoDetails(convo)) return null;
  return getOtherMembers(convo, currentUserDid)[0] ?? null;
}

function openChatMenu(event: Event, options: ChatHeaderOptions): void {
  const { convoId, convo, currentUserDid, canViewGroupDetails, isMuteSaving, router } = options;
  const isGroup = convo !== null && getGroupConvoDetails(convo) !== null;
  const other = getOtherMember(convo, currentUserDid);
  const direct = isGroup ? null : convo;
  const aboutOther: MenuItem[] = [];
  if (other) {
    aboutOther.push({
      icon: "user-line",
      label: "Go to profile",
      onClick: () => router.go(linkToProfile(other)),
    });
  }
  if (direct) {
    aboutOther.push({
      icon: direct.muted ? "bell-line" : "bell-off-line",
      label: direct.muted ? "Unmute conversation" : "Mute conversation",
      disabled: isMuteSaving,
      onClick: () => options.onToggleMute(direct, !direct.muted),
    });
  }
  const items = html`${menuItemTemplate({
    icon: "open-line",
    label: `Open in ${new URL(getPermalinkOrigin()).host}`,
    onClick: () => window.open(getPermalinkForConvo(convoId), "_blank", "noopener"),
  })}
  ${
    isGroup && canViewGroupDetails
      ? menuItemTemplate({
          icon: "settings-cog-line",
          label: "Group chat settings",
          onClick: () => router.go(linkToGroupChatDetails(convoId)),
        })
      : nothing
  }
  ${aboutOther.length > 0 ? menuGroupTemplate(...aboutOther) : nothing}
  ${
    direct
      ? menuItemTemplate({
          icon: "door-exit-line",
          label: "Leave conversation",
          itemStyle: "danger",
          onClick: () => options.onLeave(direct),
        })
      : nothing
  }`;
  openContextMenu(getMenuPosition(event), items);
}

function getTitles(options: ChatHeaderOptions): { title: string | null; subtitle: string | null } {
  const { convo, currentUserDid } = options;
  const group = convo && getGroupConvoDetails(convo);
  if (group) {
    const { name, memberCount } = group;
    return { title: name || null, subtitle: `${memberCount} ${memberCount === 1 ? "member" : "members"}` };
  }
  const other = getOtherMember(convo, currentUserDid);
  if (!other) return { title: null, subtitle: null };
  return { title: getDisplayName(other), subtitle: hasValidHandle(other) ? `@${other.handle}` : null };
}

export function chatHeaderTemplate(options: ChatHeaderOptions): TemplateResult {
  const { convoId, convo, currentUserDid } = options;
  const isGroup = convo !== null && getGroupConvoDetails(convo) !== null;
  const other = getOtherMember(convo, currentUserDid);
  const pictureTemplate = () => {
    if (isGroup) return avatarGroupTemplate({ authors: getOtherMembers(convo, currentUserDid) });
    return other ? avatarTemplate({ author: other }) : nothing;
  };
  return headerTemplate({
    ...getTitles(options),
    avatarTemplate: isGroup || other ? pictureTemplate : null,
    titleRightItemTemplate: () =>
      convo?.muted ? html`<app-icon icon="bell-off" role="img" aria-label="Muted"></app-icon>` : nothing,
    titleHref: isGroup && options.canViewGroupDetails ? linkToGroupChatDetails(convoId) : null,
    backButtonFallbackRoute: "/messages",
    rightItemTemplate: () =>
      html`<button
        type="button"
        class="icon-button"
        aria-label="Conversation actions"
        aria-haspopup="menu"
        @click=${(event: Event) => openChatMenu(event, options)}
      >
        ${moreMenuIconTemplate()}
      </button>`,
  });
}
