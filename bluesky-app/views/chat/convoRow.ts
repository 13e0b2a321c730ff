import { html, nothing, type TemplateResult } from "lit-html";
import {
  type ConvoPreview,
  formatHandle,
  getConvoPreview,
  getDisplayName,
  getGroupConvoDetails,
  getInteractionTimestamp,
  MISSING_HANDLE,
} from "../../core/dataHelpers.ts";
import { displayRelativeTime } from "../../core/utils.ts";
import type { ChatInteraction, ConvoView, Profile } from "../../core/wire.ts";
import { drawEach } from "../../ui/drawing/drawEach.ts";
import { drawWhenChanged } from "../../ui/drawing/drawWhenChanged.ts";
import { drawWhenNear } from "../../ui/drawing/drawWhenNear.ts";
import { drawInGroups } from "../../ui/lists/rowGroups.ts";
import { type ConvoProfile, getOtherMembers } from "../../ui/messages/people.ts";
import { avatarGroupTemplate, avatarTemplate } from "../../ui/people/avatar.ts";

export interface ConvoRowOptions {
  convo: ConvoView;
  currentUser: Profile;
  profiles: readonly ConvoProfile[];
}

export function convoPictureTemplate({ convo, currentUser }: ConvoRowOptions): TemplateResult {
  const others = getOtherMembers(convo, currentUser.did);
  const [other] = others;
  if (getGroupConvoDetails(convo) || !other) return avatarGroupTemplate({ authors: other ? others : [] });
  return avatarTemplate({ author: other, lazyLoad: true });
}

/** Each piece has its own direction and loses its own end where there is no room. */
function convoPreviewTemplate({ name, words, text }: ConvoPreview): TemplateResult {
  if (!name) return html`<div class="convo-row-preview" dir=${text ? "auto" : nothing}>${words}${text}</div>`;
  return html`<div class="convo-row-preview in-pieces"
    ><span class="convo-row-preview-name" dir="auto">${name}</span
    ><span class="convo-row-preview-words">${words}</span
    ><span class="convo-row-preview-text" dir="auto">${text}</span
  ></div>`;
}

/** Who it is with, when something last happened, and what that was. */
export function convoSummaryTemplate({
  convo,
  currentUser,
  profiles,
  interaction,
  marks = nothing,
}: ConvoRowOptions & { interaction: ChatInteraction | null; marks?: unknown }): TemplateResult {
  const group = getGroupConvoDetails(convo);
  const other = group ? undefined : getOtherMembers(convo, currentUser.did)[0];
  const name = group ? group.name : other ? getDisplayName(other) : "Deleted Account";
  const hasHandle = other?.handle && other.handle !== MISSING_HANDLE;
  const timestamp = interaction && getInteractionTimestamp(interaction);
  const preview = interaction
    ? convoPreviewTemplate(getConvoPreview(interaction, { currentUser, convo, profiles }))
    : html`<div class="convo-row-preview">No messages yet</div>`;
  return html`<div class="convo-row-top">
      <span class="convo-row-name" dir="auto">${name}</span>${marks}
      ${timestamp ? html`<time datetime=${timestamp}>${displayRelativeTime(timestamp)}</time>` : nothing}
    </div>
    ${hasHandle ? html`<div class="convo-row-handle">${formatHandle(other)}</div>` : nothing}
    ${preview}`;
}

export const CONVO_ITEM = ".convo-item";

/** Conversations that change places keep their elements; those far from the window give back what they show. */
export function convoListTemplate<Options extends ConvoRowOptions>(
  convos: readonly ConvoView[],
  getOptions: (convo: ConvoView) => Options,
  drawRow: (options: Options) => TemplateResult,
): unknown {
  const rows = drawEach(convos, (convo) => {
    const options = getOptions(convo);
    const content = drawWhenChanged(convo, Object.values(options), () => drawRow(options));
    return { key: convo.id, content: html`<div class="convo-item">${drawWhenNear(content)}</div>` };
  });
  return drawInGroups(rows);
}

function convoSkeletonTemplate({ withButtons = false } = {}): TemplateResult {
  return html`<div class="convo-row convo-row-skeleton" aria-hidden="true">
    <div class="convo-row-picture"><div class="skeleton skeleton-avatar"></div></div>
    <div class="convo-row-text">
      <div class="skeleton skeleton-line short"></div>
      <div class="skeleton skeleton-line"></div>
      ${
        withButtons
          ? html`<div class="chat-request-buttons">
              <div class="skeleton"></div>
              <div class="skeleton"></div>
            </div>`
          : html`<div class="skeleton skeleton-line"></div>`
      }
    </div>
  </div>`;
}

export const convoSkeletonsTemplate = (
  count: number,
  options?: { withButtons?: boolean },
): TemplateResult[] => Array.from({ length: count }, () => convoSkeletonTemplate(options));
