/*
 * Draws the card of an invitation to a group chat, with its name, members, owner and one action
 * button. The preview is first checked for being available; deriveJoinLinkAction then boils it
 * down to one action, which gives the button its label, icon and class. The button does not join
 * or open anything itself: it sends a bubbling event with the action type and the preview, and a
 * listener further up carries it out.
 */
import { html, type TemplateResult } from "lit-html";
import { formatHandle, getDisplayName, isAvailableJoinLinkPreview } from "../../core/dataHelpers.ts";
import {
  checkIconTemplate,
  chevronRightIconTemplate,
  infoIconTemplate,
  linkIconTemplate,
  lockIconTemplate,
  userPlusIconTemplate,
} from "../../core/icons.ts";
import { linkToProfile } from "../../core/navigation.ts";
import type { JoinLinkPreview } from "../../core/wire.ts";
import { avatarGroupTemplate } from "../people/avatar.ts";

type JoinLinkActionType = "copy" | "open" | "full" | "follow-required" | "requested" | "request" | "join";
/**
 * Picks those kinds of preview that have a memberCount. The functions below rely on this and must
 * not be called before the availability check.
 */
type AvailablePreview = Extract<JoinLinkPreview, { memberCount: number }>;

/**
 * The keys are the names that actions use for their icons, and the type of JoinLinkAction.icon is
 * taken from them, so an unknown name fails type checking.
 */
const ACTION_ICONS = {
  link: linkIconTemplate,
  "arrow-right": chevronRightIconTemplate,
  join: userPlusIconTemplate,
  check: checkIconTemplate,
  hand: lockIconTemplate,
};
interface JoinLinkAction {
  type: JoinLinkActionType;
  label: string;
  icon: keyof typeof ACTION_ICONS;
  side?: "left" | "right";
  disabled?: boolean;
}

/** What the reader can do with an invitation, by their relation to the group. */
function deriveJoinLinkAction(preview: AvailablePreview, currentConvoId: string | null): JoinLinkAction {
  // The order of the checks matters, as the first match wins. Membership comes first, so a member
  // can still open a chat that is full. Inside that very chat, opening it would be pointless, so
  // the link is offered for copying.
  const convoId = preview.convo?.id;
  if (convoId) {
    return convoId === currentConvoId
      ? { type: "copy", label: "Copy link", icon: "link" }
      : { type: "open", label: "Open chat", icon: "arrow-right", side: "right" };
  }
  // With 50 members and a limit of 50 the chat is full. This comes before the rules on who may
  // join, so a full chat says so to everyone who is not in it.
  if (preview.memberCount >= preview.memberLimit) {
    return { type: "full", label: "This chat is full", icon: "hand", disabled: true };
  }
  // followedBy in the owner's viewer data tells whether the owner follows the reader. Without
  // viewer data the reader counts as not followed.
  if (preview.joinRule === "followedByOwner" && !preview.owner.viewer?.followedBy) {
    const label = "Only people the chat owner follows can join";
    return { type: "follow-required", label, icon: "hand", disabled: true };
  }
  // An earlier request is looked at before requireApproval; the other way round, someone who is
  // already waiting would be asked to request again. The button stays enabled and sends
  // "requested".
  if (preview.viewer?.requestedAt) return { type: "requested", label: "Requested", icon: "check" };
  if (preview.requireApproval) return { type: "request", label: "Request to join", icon: "join" };
  return { type: "join", label: "Join", icon: "join" };
}

function actionButtonTemplate(action: JoinLinkAction, preview: AvailablePreview): TemplateResult {
  const icon = ACTION_ICONS[action.icon]();
  const onClick = (event: Event) => {
    // The click itself stops here, so a message or post around the card does not react to it. The
    // custom event sent below is a separate one and does bubble.
    event.stopPropagation();
    if (action.disabled) return;
    const detail = { actionType: action.type, preview };
    // Sent from the button and not from whatever was clicked inside it. currentTarget is set only
    // while the handler runs, so this can't be moved behind an await.
    event.currentTarget?.dispatchEvent(new CustomEvent("chat-join-link:click", { bubbles: true, detail }));
  };
  return html`<button
    type="button"
    class=${`rounded-button primary-button chat-join-link-action chat-join-link-${action.type}`}
    ?disabled=${action.disabled ?? false}
    @click=${onClick}
  >
    ${action.side === "right" ? [html`<span>${action.label}</span>`, icon] : [icon, html`<span>${action.label}</span>`]}
  </button>`;
}

function ownerRowTemplate({ owner }: AvailablePreview): TemplateResult {
  // The link keeps its href for copying or opening by other means, while a click is taken over by
  // the router, without reloading the page or reaching the card's surroundings.
  const openProfile = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    void window.router.go(linkToProfile(owner));
  };
  return html`<div class="chat-join-link-owner">
    By <a href=${linkToProfile(owner)} @click=${openProfile}><bdi>${getDisplayName(owner)}</bdi></a>
    <span class="secondary-text">${formatHandle(owner)}</span>
  </div>`;
}

/** The card of an invitation to a group chat. */
export function chatJoinLinkEmbedTemplate({
  embed,
  currentConvoId = null,
}: {
  embed: { joinLinkPreview?: JoinLinkPreview | null };
  currentConvoId?: string | null;
}): TemplateResult {
  const preview = embed.joinLinkPreview;
  // Covers a missing preview as well as one that is no longer available, and narrows the type for
  // everything below.
  if (!isAvailableJoinLinkPreview(preview)) {
    return html`<div class="chat-join-link unavailable">
      ${infoIconTemplate()}<span>Chat invite link no longer available</span>
    </div>`;
  }
  // A reader who is in the chat sees the avatars of its members. To others the preview shows the
  // owner alone, as there is no conversation to take members from.
  return html`<div class="chat-join-link">
    <div class="chat-join-link-header">
      ${avatarGroupTemplate({ authors: preview.convo?.id ? preview.convo.members : [preview.owner] })}
      <div class="chat-join-link-text">
        <div class="chat-join-link-name" dir="auto">${preview.name}</div>
        <div class="secondary-text">Group chat · ${preview.memberCount}/${preview.memberLimit} members</div>
        ${ownerRowTemplate(preview)}
      </div>
    </div>
    ${actionButtonTemplate(deriveJoinLinkAction(preview, currentConvoId), preview)}
  </div>`;
}
