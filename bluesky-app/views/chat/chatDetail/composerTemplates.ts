/*
 * Draws what is staged above the message field: the message being answered and the embedded
 * record, each with a button that removes it. Both templates keep no state; they draw what they
 * are given and report a click through onClear, so the caller has to change the state and draw
 * again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { getDisplayName } from "../../../core/dataHelpers.ts";
import { closeIconTemplate } from "../../../core/icons.ts";
import { classnames } from "../../../core/utils.ts";
import type { MessageView } from "../../../core/wire.ts";
import type { PostPlugins } from "../../../ui/drawing/collaborators.ts";
import { type ConvoProfile, getReplyQuotePreviewText } from "../../../ui/messages/messages.ts";
import { recordEmbedTemplate } from "../../../ui/posts/postEmbed.ts";
import type { StagedRecordEmbed } from "./state.ts";

/**
 * The button shows just an icon, so the label is its accessible name. The click event isn't passed
 * on to onClick.
 */
const clearButtonTemplate = (label: string, onClick: () => unknown): TemplateResult =>
  html`<button type="button" class="icon-button" aria-label=${label} @click=${() => onClick()}>
    ${closeIconTemplate()}
  </button>`;

export function messageReplyPreviewTemplate({
  staged,
  senderProfile,
  onClear,
}: {
  staged: MessageView;
  /**
   * With null the name reads "Unknown". The bdi around it keeps a right-to-left name from
   * reordering the words beside it.
   */
  senderProfile: ConvoProfile | null;
  onClear: () => unknown;
}): TemplateResult {
  const { text, muted } = getReplyQuotePreviewText(staged);
  return html`<div class="staged-reply">
    <div class="staged-reply-text">
      <strong>Replying to <bdi>${senderProfile ? getDisplayName(senderProfile) : "Unknown"}</bdi></strong>
      <span class=${classnames("message-reply-text", { muted })} dir="auto">${text}</span>
    </div>
    ${clearButtonTemplate("Clear reply", onClear)}
  </div>`;
}

export function stagedEmbedPreviewTemplate({
  staged: { record, status },
  pluginService,
  onClear,
}: {
  staged: StagedRecordEmbed;
  pluginService: PostPlugins;
  onClear: () => unknown;
}): TemplateResult {
  // The content is inert, so links in the card can't be followed or focused, while the button
  // outside it still works. Spinner, error and record are each decided separately.
  return html`<div class="staged-embed">
    <div class="staged-embed-content" inert>
      ${status === "loading" ? html`<div class="spinner" role="status" aria-label="Loading"></div>` : nothing}
      ${status === "error" ? "Couldn't load embed" : nothing}
      ${record ? recordEmbedTemplate({ record, condensed: true, isAuthenticated: true, pluginService }) : nothing}
    </div>
    ${clearButtonTemplate("Remove embed", onClear)}
  </div>`;
}
