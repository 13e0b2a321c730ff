import { html, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "../media/lightbox-image-group.ts";
import { avatarThumbnailUrl, cdnImageUrl, getDisplayName } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import { classnames, showStandIn } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";

type AvatarClickAction = "link" | "lightbox" | "none";
/** What an avatar reads of an account, whichever of the network's views it comes from. */
type AvatarAuthor = Pick<Profile, "did" | "handle" | "displayName" | "avatar" | "blurLabel"> & {
  associated?: { labeler?: boolean };
};

function frameTemplate(author: AvatarAuthor, lazyLoad: boolean): TemplateResult {
  const isLabeler = author.associated?.labeler === true;
  const fallback = isLabeler ? "/img/labeler-avatar-fallback.svg" : "/img/avatar-fallback.svg";
  return html`<div class=${classnames("avatar", { "labeler-avatar": isLabeler })}>
    <span class="avatar-baseline" aria-hidden="true">x</span>
    <img
      class=${classnames("avatar-image", { blurred: Boolean(author.blurLabel) })}
      loading=${lazyLoad ? "lazy" : "eager"}
      decoding="async"
      src=${author.avatar ? cdnImageUrl(avatarThumbnailUrl(author.avatar)) : fallback}
      alt=${`${getDisplayName(author)} profile picture`}
      data-lightbox-src=${author.avatar ? cdnImageUrl(author.avatar) : fallback}
      @error=${(event: Event) => showStandIn(event, fallback)}
    />
  </div>`;
}

/** The picture of one account. */
export function avatarTemplate({
  author,
  clickAction = "link",
  lazyLoad = false,
}: {
  author: AvatarAuthor;
  clickAction?: AvatarClickAction;
  lazyLoad?: boolean;
}): TemplateResult {
  // Another account in the same place gets a picture of its own: an updated one would show the old face until it loads.
  const frame = keyed(author.did, frameTemplate(author, lazyLoad));
  const wrapped =
    clickAction === "link"
      ? html`<a class="avatar-link" href=${linkToProfile(author)} data-hover-did=${author.did}>${frame}</a>`
      : clickAction === "lightbox"
        ? html`<lightbox-image-group hide-alt-text="true" image-shape="circle">${frame}</lightbox-image-group>`
        : frame;
  return html`<div class="avatar-container">${wrapped}</div>`;
}

/** Up to four pictures of a group's members, one over the other. */
export function avatarGroupTemplate({ authors }: { authors: AvatarAuthor[] }): TemplateResult {
  const [first] = authors;
  if (!first) return html`<div class="avatar-group"><div class="avatar-placeholder"></div></div>`;
  if (authors.length === 1) return avatarTemplate({ author: first, clickAction: "none" });
  const shown = authors.slice(0, 4);
  return html`<div class=${`avatar-group avatar-group-${shown.length}`}>
    ${shown.map(
      (author) =>
        html`<div class="avatar-group-item">${avatarTemplate({ author, clickAction: "none" })}</div>`,
    )}
  </div>`;
}
