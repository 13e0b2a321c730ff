import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../ui/controls/app-icon.ts";
import { getDisplayName, getGroupConvoDetails, getGroupConvoOwner } from "../../core/dataHelpers.ts";
import { linkToConvo } from "../../core/navigation.ts";
import { bindPageTitle, onPageShow, pageEffect } from "../../core/router.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { formatFullDate, sortBy } from "../../core/utils.ts";
import type { ChatProfile, ConvoView } from "../../core/wire.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { getOtherMembers } from "../../ui/messages/people.ts";
import { avatarGroupTemplate } from "../../ui/people/avatar.ts";
import { profileFeedTemplate } from "../../ui/people/profileFeed.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { watchPresence } from "../shared/pagePresence.ts";
import { type ConvoTexts, createConvoActions } from "./convoActions.ts";
import { convoErrorTemplate } from "./requestError.ts";

const SKELETON_COUNT = 10;
const LOAD_ERROR = "There was an error loading the group chat.";
const GROUP_MEMBER = "chat.bsky.actor.defs#groupConvoMember";

type GroupDetails = NonNullable<ReturnType<typeof getGroupConvoDetails>>;

/** The owner, then the reader, then the others as the service lists them. Deleted accounts have no kind. */
function sortMembers({
  members,
  ownerDid,
  currentUserDid,
}: {
  members: readonly ChatProfile[];
  ownerDid: string | null | undefined;
  currentUserDid: string | null | undefined;
}): ChatProfile[] {
  const shown = members.filter(({ kind }) => !kind || kind.$type === GROUP_MEMBER);
  return sortBy(shown, ({ did }) => (did === ownerDid ? 0 : did === currentUserDid ? 1 : 2));
}

function memberTrailingTemplate({
  member,
  ownerDid,
}: {
  member: ChatProfile;
  ownerDid: string | null | undefined;
}): TemplateResult | typeof nothing {
  if (member.did === ownerDid) return html`<span class="admin-badge">Admin</span>`;
  const { kind } = member;
  if (kind?.$type !== GROUP_MEMBER) return nothing;
  const text = kind.addedBy ? `Added by ${getDisplayName(kind.addedBy)}` : "Added by invite link";
  return html`<span class="member-origin" dir="auto">${text}</span>`;
}

function groupHeaderCardTemplate({
  convo,
  groupDetails,
  currentUserDid,
  isMuteSaving,
  onToggleMute,
  onLeave,
}: {
  convo: ConvoView;
  groupDetails: GroupDetails;
  currentUserDid: string | null;
  isMuteSaving: boolean;
  onToggleMute: (convo: ConvoView, muted: boolean) => unknown;
  onLeave: (convo: ConvoView) => unknown;
}): TemplateResult {
  const { muted } = convo;
  const { name, createdAt } = groupDetails;
  return html`<section class="group-card">
    ${avatarGroupTemplate({ authors: getOtherMembers(convo, currentUserDid) })}
    ${name ? html`<h2 dir="auto">${name}</h2>` : nothing}
    ${createdAt ? html`<p>Created ${formatFullDate(createdAt)}</p>` : nothing}
    <div class="group-card-buttons">
      <button
        type="button"
        class="rounded-button"
        aria-label=${muted ? "Unmute this group chat" : "Mute this group chat"}
        ?disabled=${isMuteSaving}
        @click=${() => onToggleMute(convo, !muted)}
      >
        <app-icon icon=${muted ? "bell-off-line" : "bell-line"}></app-icon>${muted ? "Muted" : "Mute"}
      </button>
      <button
        type="button"
        class="rounded-button danger-subtle-button"
        aria-label="Leave this group chat"
        @click=${() => onLeave(convo)}
      >
        <app-icon icon="door-exit-line"></app-icon>Leave
      </button>
    </div>
  </section>`;
}

const groupHeaderCardSkeletonTemplate = () => html`<section class="group-card" aria-hidden="true">
  <div class="skeleton group-card-picture"></div>
  <div class="skeleton skeleton-line"></div>
  <div class="skeleton skeleton-line short"></div>
  <div class="group-card-buttons">
    <div class="skeleton"></div>
    <div class="skeleton"></div>
  </div>
</section>`;

function membersHeadingTemplate({ groupDetails }: { groupDetails: GroupDetails | null }): TemplateResult {
  return html`<h2 class="members-heading">
    Members
    ${groupDetails ? html`<span>${groupDetails.memberCount}/${groupDetails.memberLimit}</span>` : nothing}
  </h2>`;
}

const TEXTS: ConvoTexts = {
  muted: "Group chat muted",
  unmuted: "Group chat unmuted",
  muteFailure: "Failed to mute group chat",
  unmuteFailure: "Failed to mute group chat",
  leave: "Leave group chat",
  leaveQuestion: (convo) =>
    html`Are you sure you want to leave "<bdi>${getGroupConvoDetails(convo)?.name || "this group chat"}</bdi>"? You won't be able to rejoin unless you're invited.`,
  left: "Left group chat",
  leaveFailure: "Could not leave chat",
};

/** The settings of a group: who is in it, and whether the reader wants to hear of it. */
export async function groupChatDetailsView({ root, router, params, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer, isAuthenticated, pluginService } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  const convoId = params.convoId ?? "";
  const $isMuteSaving = new Signal.State(false);
  const { handleToggleMute, handleLeave } = createConvoActions({
    mutations: dataLayer.mutations,
    router,
    presence: watchPresence(root),
    $isMuteSaving,
    texts: TEXTS,
  });
  const $requestError = new Signal.Computed(() => {
    const getError = (name: string) => requests.statusStore.$statuses.get(`${name}-${convoId}`).error;
    return getError("loadConvo") ?? getError("loadConvoMembers") ?? null;
  });

  const loadMoreMembers = () => requests.loadConvoMembers(convoId);
  function loadPageData(): void {
    requests.loadConvo(convoId).catch((error: unknown) => console.error("Failed to load convo", error));
    requests
      .loadConvoMembers(convoId, { reload: true })
      .catch((error: unknown) => console.error("Failed to load convo members", error));
  }

  function bodyTemplate(): unknown {
    const convo = derived.$convos.get(convoId);
    const groupDetails = convo && getGroupConvoDetails(convo);
    if (convo && !groupDetails) {
      return html`<div class="empty-state">This screen is only available for group conversations.</div>`;
    }
    const memberList = derived.$groupConvoMemberList.get(convoId);
    const error = $requestError.get();
    if (error && (!convo || !memberList)) {
      return convoErrorTemplate(error, LOAD_ERROR);
    }
    const currentUserDid = derived.$currentUserDid.get();
    // Of a large group the conversation names a few members only.
    const owner = (convo && getGroupConvoOwner(convo)) ?? (memberList && getGroupConvoOwner(memberList));
    const ownerDid = owner?.did;
    const members = memberList && sortMembers({ members: memberList.members, ownerDid, currentUserDid });
    return html`${
      convo && groupDetails
        ? groupHeaderCardTemplate({
            convo,
            groupDetails,
            currentUserDid,
            isMuteSaving: $isMuteSaving.get(),
            onToggleMute: handleToggleMute,
            onLeave: handleLeave,
          })
        : groupHeaderCardSkeletonTemplate()
    }
    ${membersHeadingTemplate({ groupDetails })}
    ${profileFeedTemplate({
      profiles: members,
      hasMore: memberList?.cursor,
      onLoadMore: loadMoreMembers,
      failure: requestErrorTemplate(requests, `loadConvoMembers-${convoId}`, LOAD_ERROR),
      skeletonCount: SKELETON_COUNT,
      compact: true,
      isAuthenticated,
      currentUserDid,
      pluginService,
      rightItemTemplate: (member) => memberTrailingTemplate({ member: member as ChatProfile, ownerDid }),
    })}`;
  }

  function draw(): void {
    render(
      html`<div id="group-chat-details-view">
        ${headerTemplate({ title: "Group chat settings", backButtonFallbackRoute: linkToConvo(convoId) })}
        <main>${bodyTemplate()}</main>
      </div>`,
      root,
    );
  }

  bindPageTitle(root, () => "Group chat settings");
  pageEffect(root, draw, { debugName: "groupChatDetailsView" });
  onPageShow(root, ({ action }) => {
    // Who has left the group and comes back through history must hear that it is gone.
    if (action !== "restore" || !untrack(() => derived.$convos.get(convoId))) loadPageData();
  });
}
