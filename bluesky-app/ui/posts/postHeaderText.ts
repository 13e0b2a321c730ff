import { html, nothing, type TemplateResult } from "lit-html";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import { displayRelativeTime, formatFullTimestamp } from "../../core/utils.ts";
import type { ProfileViewBasic } from "../../core/wire.ts";
import { automatedAccountBadgeTemplate, verificationBadgeTemplate } from "./badges.ts";

/** Who wrote a post, and when. */
export function postHeaderTextTemplate({
  author,
  timestamp,
  includeTime = true,
  includeHandle = true,
  enableProfileLink = true,
}: {
  author: ProfileViewBasic;
  timestamp?: string;
  includeTime?: boolean;
  includeHandle?: boolean;
  enableProfileLink?: boolean;
}): TemplateResult {
  // What has no room is cut off at the end of the direction of the element that does so.
  const textTemplate = (className: string, text: string) =>
    enableProfileLink
      ? html`<a class=${className} dir="auto" href=${linkToProfile(author)} data-hover-did=${author.did}>${text}</a>`
      : html`<span class=${className} dir="auto">${text}</span>`;
  return html`<div class="post-header-text">
    <span class="post-author"
      >${textTemplate("post-author-name", getDisplayName(author))}${verificationBadgeTemplate({
        profile: author,
      })}${automatedAccountBadgeTemplate({ profile: author })}</span
    >
    ${includeHandle ? textTemplate("post-author-handle", formatHandle(author)) : nothing}
    ${
      includeTime && timestamp
        ? html`<time class="post-time" datetime=${timestamp} title=${formatFullTimestamp(timestamp)}
            >· ${displayRelativeTime(timestamp)}</time
          >`
        : nothing
    }
  </div>`;
}
