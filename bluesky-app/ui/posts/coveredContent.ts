import { html, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../disclosures/moderation-warning.ts";
import "../disclosures/muted-parent-toggle.ts";
import { formatHandle, getHidingLabel, getLabelNameAndDescription } from "../../core/dataHelpers.ts";
import { linkToLabeler } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type { LabelDefinition, LabelerView, PostView } from "../../core/wire.ts";

/** Opening or closing the warning must neither follow a link around it nor open the post that it covers. */
export function keepToggleClickInside(event: Event): void {
  if (!(event.target instanceof Element) || !event.target.closest(".top-bar")) return;
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Covers content with the warning of one label. Without a labeler the label is its author's own. The element reads its
 * label once, so another label gets one of its own, which is closed.
 */
export function moderationWarningTemplate({
  className = "",
  isAuthorLabel = false,
  labelDefinition,
  labeler,
  children,
}: {
  className?: string;
  isAuthorLabel?: boolean;
  labelDefinition: LabelDefinition;
  labeler?: LabelerView | null | undefined;
  children: unknown;
}): TemplateResult {
  const { name } = getLabelNameAndDescription(labelDefinition);
  const label = isAuthorLabel ? `${name} (Account)` : name;
  const labelerName = labeler ? formatHandle(labeler.creator) : "the author.";
  const warning = html`<moderation-warning
    class=${classnames("post-moderation-warning", className)}
    label=${label}
    labelerName=${labelerName}
    labelerLink=${labeler ? linkToLabeler(labeler) : ""}
    @click=${keepToggleClickInside}
    >${children}</moderation-warning
  >`;
  return html`${keyed(`${label} ${labelerName}`, warning)}`;
}

function mutedParentLabel(post: PostView): string | null {
  if (post.author.viewer?.muted) return "Muted account";
  if (post.viewer?.hasMutedWord) return "Hidden by muted word";
  if (post.viewer?.isHidden) return "Post hidden by you";
  const hiding = getHidingLabel(post);
  return hiding && getLabelNameAndDescription(hiding.labelDefinition).name;
}

/** Collapses a post that is shown only as the parent or root of another, when the user muted or hid it or its label. */
export function mutedParentToggleTemplate({
  post,
  children,
}: {
  post: PostView;
  children: unknown;
}): unknown {
  const label = mutedParentLabel(post);
  if (label === null) return children;
  // A toggle that was opened for one post must not uncover the next one in its place.
  const toggle = html`<muted-parent-toggle label=${label}>${children}</muted-parent-toggle>`;
  return html`${keyed(`${label} ${post.uri}`, toggle)}`;
}
