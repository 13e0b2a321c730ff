/*
 * Draws a small reminder of a post for a notification row: its text and a strip of thumbnails. A
 * post that is gone gets a short notice, and one with nothing to show gets no element at all.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { MAX_IMAGES } from "../../core/config.ts";
import { cdnImageUrl, getImagesFromPost, getVideoFromPost, isEmptyPost } from "../../core/dataHelpers.ts";
import { playIconTemplate } from "../../core/icons.ts";
import type { Post, PostView } from "../../core/wire.ts";
import { getGifFromPost } from "../../dataLayer/posting/embedHelpers.ts";
import { getAltText } from "../../ui/media/mediaSizes.ts";
import { getTextLanguage } from "../../ui/text/textLanguage.ts";

function thumbnailTemplate(
  src: string | undefined,
  { alt = "", isVideo = false, isGif = false }: { alt?: string; isVideo?: boolean; isGif?: boolean } = {},
): TemplateResult {
  // Without a source the frame is still drawn, so a video that has no thumbnail keeps its play
  // icon.
  return html`<div class="notification-thumbnail">
    ${src ? html`<img src=${cdnImageUrl(src)} alt=${getAltText({ alt })} loading="lazy" decoding="async" />` : nothing}
    ${isVideo ? playIconTemplate() : nothing} ${isGif ? html`<span class="image-badge">GIF</span>` : nothing}
  </div>`;
}

function thumbnailsTemplate(post: PostView): TemplateResult[] {
  // They have no room for a warning that could be opened.
  if (post.mediaLabel || post.contentLabel) return [];
  const video = getVideoFromPost(post);
  const gif = getGifFromPost(post);
  // The limit holds for the images alone; a video or GIF is added after them.
  const thumbnails = getImagesFromPost(post)
    .slice(0, MAX_IMAGES)
    .map(({ thumb, alt }) => thumbnailTemplate(thumb, { alt }));
  if (video) {
    // A video presented as a GIF carries both the play icon and the badge, while a GIF embed below
    // gets the badge only.
    const isGif = video.presentation === "gif";
    thumbnails.push(thumbnailTemplate(video.thumbnail, { alt: video.alt ?? "", isVideo: true, isGif }));
  }
  if (gif) thumbnails.push(thumbnailTemplate(gif.thumb, { alt: gif.alt, isGif: true }));
  return thumbnails;
}

/** Reminds of the post that somebody reacted to. */
export function postPreviewTemplate(post: Post | null | undefined): TemplateResult | typeof nothing {
  if (!post) return nothing;
  if (isEmptyPost(post)) return html`<div class="notification-preview">Post unavailable</div>`;
  const { text, langs } = post.record ?? {};
  const thumbnails = thumbnailsTemplate(post);
  // This also covers a post without text whose media are held back by a label: nothing is drawn,
  // not even an empty box.
  if (!text && thumbnails.length === 0) return nothing;
  return html`<div class="notification-preview">
    ${text ? html`<div class="notification-preview-text" lang=${getTextLanguage(langs)} dir="auto">${text}</div>` : nothing}
    ${thumbnails.length > 0 ? html`<div class="notification-thumbnails">${thumbnails}</div>` : nothing}
  </div>`;
}
