import { html, nothing, type TemplateResult } from "lit-html";
import { getDisplayName, getGroupConvoDetails, hasValidHandle } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import type { ConvoView } from "../../core/wire.ts";
import type { PostPlugins } from "../drawing/collaborators.ts";
import { avatarGroupTemplate, avatarTemplate } from "../people/avatar.ts";
import { followsYouTemplate } from "../people/followButton.ts";
import {
  authorBadgesTemplate,
  automatedAccountBadgeTemplate,
  verificationBadgeTemplate,
} from "../posts/badges.ts";
import { type ConvoProfile, getMemberProfile, getOtherMembers } from "./people.ts";

type GroupDetails = NonNullable<ReturnType<typeof getGroupConvoDetails>>;

interface InfoPanelOptions {
  convo: ConvoView | null;
  profiles: readonly ConvoProfile[];
  currentUserDid: string;
  pluginService: PostPlugins;
}

/** The count includes the reader and the two who are named. */
function getNewGroupChatDescription({
  otherMembers,
  memberCount,
}: {
  otherMembers: readonly Parameters<typeof getDisplayName>[0][];
  memberCount: number;
}): string {
  const [first, second] = otherMembers.map(getDisplayName);
  if (first === undefined) return "New group chat.";
  if (second === undefined) return `New chat with ${first}.`;
  const remaining = memberCount - 3;
  return remaining > 0
    ? `New chat with ${first}, ${second}, and ${remaining} more.`
    : `New chat with ${first} and ${second}.`;
}

function groupInfoPanelTemplate({
  convo,
  groupDetails: { name, memberCount },
  currentUserDid,
}: {
  convo: ConvoView;
  groupDetails: GroupDetails;
  currentUserDid: string;
}): TemplateResult {
  const otherMembers = getOtherMembers(convo, currentUserDid);
  return html`<div class="chat-info-panel">
    ${avatarGroupTemplate({ authors: otherMembers })}
    ${name ? html`<h2 dir="auto">${name}</h2>` : nothing}
    <p>${getNewGroupChatDescription({ otherMembers, memberCount })}</p>
  </div>`;
}

function directInfoPanelTemplate({
  profile,
  pluginService,
}: {
  profile: ConvoProfile;
  pluginService: PostPlugins;
}): TemplateResult {
  const badgeLabels = "badgeLabels" in profile ? profile.badgeLabels : null;
  return html`<div class="chat-info-panel">
    ${avatarTemplate({ author: profile })}
    <h2>
      <span dir="auto">${getDisplayName(profile)}</span>${verificationBadgeTemplate({ profile })}${automatedAccountBadgeTemplate({ profile })}
    </h2>
    ${hasValidHandle(profile) ? html`<p>@${profile.handle}</p>` : nothing} ${followsYouTemplate({ profile })}
    ${authorBadgesTemplate({ badgeLabels, did: profile.did, pluginService })}
    <a class="rounded-button small-button" href=${linkToProfile(profile)}>Go to profile</a>
  </div>`;
}

/** With whom the reader talks here; it stands above the first message. */
export function chatInfoPanelTemplate({
  convo,
  profiles,
  currentUserDid,
  pluginService,
}: InfoPanelOptions): TemplateResult | null {
  if (!convo) return null;
  const groupDetails = getGroupConvoDetails(convo);
  if (groupDetails) return groupInfoPanelTemplate({ convo, groupDetails, currentUserDid });
  const [other] = getOtherMembers(convo, currentUserDid);
  if (!other) return null;
  return directInfoPanelTemplate({ profile: getMemberProfile(profiles, other.did) ?? other, pluginService });
}

export function chatEmptyTemplate(options: InfoPanelOptions): TemplateResult {
  return chatInfoPanelTemplate(options) ?? html`<div class="chat-info-panel"><p>No messages yet!</p></div>`;
}
