import { html, nothing, type TemplateResult } from "lit-html";
import { isVideoLink } from "../../core/dataHelpers.ts";
import { playIconTemplate } from "../../core/icons.ts";
import { sanitizeUri } from "../../core/utils.ts";

/** More than a card has room for. Browsers lay out the whole text before they cut it, and some are endless. */
const MAX_TEXT_LENGTH = 500;
const shorten = (text: string) => text.slice(0, MAX_TEXT_LENGTH);

export interface ExternalLinkOptions {
  url: string;
  title: string;
  description: string;
  image?: string | null | undefined;
  lazyLoadImages?: boolean;
  disableNavigation?: boolean;
  /** Replaces following the link; clicks with a modifier key still follow it. */
  onClick?: ((event: MouseEvent) => void) | undefined;
  ariaLabel?: string | null;
}

function getDomainFromUri(uri: string): string | null {
  return URL.canParse(uri) ? new URL(uri).hostname : null;
}

/** The card of a page outside the client. */
export function externalLinkTemplate({
  url,
  title,
  description,
  image,
  lazyLoadImages = false,
  disableNavigation = false,
  onClick,
  ariaLabel = null,
}: ExternalLinkOptions): TemplateResult {
  const onLinkClick = (event: MouseEvent) => {
    if (onClick) {
      if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
      event.preventDefault();
      event.stopPropagation();
      onClick(event);
    } else if (disableNavigation) {
      event.preventDefault();
    }
  };
  const shownTitle = shorten(title || url);
  const isVideo = isVideoLink(url);
  const playIcon = isVideo ? html`<span class="external-link-play">${playIconTemplate()}</span>` : nothing;
  const domain = getDomainFromUri(url);
  return html`<a
    class="external-link"
    href=${sanitizeUri(url)}
    target="_blank"
    rel="noopener noreferrer"
    aria-label=${ariaLabel ?? shownTitle}
    @click=${onLinkClick}
  >
    ${
      image
        ? html`<div class="external-link-image">
            <img src=${image} alt=${title && shownTitle} loading=${lazyLoadImages ? "lazy" : "eager"} decoding="async" />${playIcon}
          </div>`
        : isVideo
          ? html`<div class="external-link-image external-link-placeholder">${playIcon}</div>`
          : nothing
    }
    <div class="external-link-text">
      <div class="external-link-title" dir="auto">${shownTitle}</div>
      ${description ? html`<div class="external-link-description" dir="auto">${shorten(description)}</div>` : nothing}
      <hr />
      <div class="external-link-domain">${domain ? shorten(domain) : nothing}</div>
    </div>
  </a>`;
}
