import { html, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../disclosures/moderation-warning.ts";
import "../disclosures/muted-parent-toggle.ts";
import {
  formatHandle,
  getHidingLabel,
  getLabelNameAndDescription,
  parseUri,
} from "../../core/dataHelpers.ts";
import { linkToLabeler, linkToProfileByDid } from "../../core/navigation.ts";
import { classnames } from "../../core/utils.ts";
import type { LabelDecision, PostView } from "../../core/wire.ts";

/** Opening or closing the warning must neither follow a link around it nor open the post that it covers. */
export function keepToggleClickInside(event: Event): void {
  if (!(event.target instanceof Element) || !event.target.closest(".top-bar")) return;
  event.preventDefault();
  event.stopPropagation();
}

type AppliedLabel = Pick<LabelDecision, "label" | "labelDefinition" | "labeler">;

/** Who applied the label. The built-in ones need no labeler: authors use them, and so do moderation services. */
function describeSource({ label, labeler }: AppliedLabel): { name: string; link: string } {
  if (labeler) return { name: formatHandle(labeler.creator), link: linkToLabeler(labeler) };
  return parseUri(label.uri).repo === label.src
    ? { name: "the author.", link: "" }
    : { name: "a moderation service.", link: linkToProfileByDid(label.src) };
}

/**
 * Covers content with the warning of one label. The element reads its label once, so another label gets one of its own,
 * which is closed.
 */
export function moderationWarningTemplate({
  className = "",
  isAuthorLabel = false,
  children,
  ...applied
}: AppliedLabel & {
  className?: string;
  isAuthorLabel?: boolean;
  children: unknown;
}): TemplateResult {
  const { name } = getLabelNameAndDescription(applied.labelDefinition);
  const label = isAuthorLabel ? `${name} (Account)` : name;
  const source = describeSource(applied);
  const warning = html`<moderation-warning
    class=${classnames("post-moderation-warning", className)}
    label=${label}
    labelerName=${source.name}
    labelerLink=${source.link}
    @click=${keepToggleClickInside}
    >${children}</moderation-warning
  >`;
  return html`${keyed(`${label} ${source.name} ${source.link}`, warning)}`;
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
