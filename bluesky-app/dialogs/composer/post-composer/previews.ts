/*
 * Draws what a post carries besides its text, as lit-html templates with buttons to remove each
 * item and to edit alt text. previewsTemplate picks the parts from the post's state, and the
 * smaller templates draw one item each. Nothing is changed here: a click passes the post's id to
 * the media or links object of the host, and the new state shows once the templates are drawn
 * again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { checkIconTemplate, closeIconTemplate, plusIconTemplate } from "../../../core/icons.ts";
import { classnames } from "../../../core/utils.ts";
import { buildGifExternal } from "../../../dataLayer/posting/embedHelpers.ts";
import type { PostPlugins } from "../../../ui/drawing/collaborators.ts";
import { externalLinkTemplate } from "../../../ui/media/externalLink.ts";
import { gifExternalTemplate, recordEmbedTemplate } from "../../../ui/posts/postEmbed.ts";
import type { LinkEmbeds } from "./linkEmbeds.ts";
import type { ComposerMedia } from "./media.ts";
import type { ImageEntry, PostState, VideoEntry } from "./postState.ts";

type Markup = TemplateResult | typeof nothing;

/**
 * What the previews need from their surroundings: receivers for the clicks, plugins for the quoted
 * record, and a way to give the keyboard back to the text field.
 */
interface PreviewHost {
  media: ComposerMedia;
  links: LinkEmbeds;
  pluginService: PostPlugins | null;
  focusActivePost(): void;
}

/** The text field keeps the keyboard; from a button that had it and goes, it returns there. */
function removeButtonTemplate(label: string, host: PreviewHost, remove: () => void): TemplateResult {
  const onClick = ({ currentTarget }: Event) => {
    // Read before remove(), which can take the button off the page; after that the button would no
    // longer be the active element. A mouse press doesn't move the focus here, so this is mainly
    // true for keyboard use.
    const hadFocus = currentTarget === document.activeElement;
    remove();
    if (hadFocus) host.focusActivePost();
  };
  return html`<button
    type="button"
    class="preview-button preview-remove"
    aria-label=${label}
    @mousedown=${(event: Event) => event.preventDefault()}
    @click=${onClick}
  >
    ${closeIconTemplate()}
  </button>`;
}

/**
 * An empty alt text gives the plus icon and "Add alt text", any other the check mark and "Edit alt
 * text".
 */
const altButtonTemplate = (alt: string, onClick: () => void): TemplateResult =>
  html`<button
    type="button"
    class="preview-button preview-alt"
    aria-label=${alt ? "Edit alt text" : "Add alt text"}
    @click=${onClick}
  >
    ${alt ? checkIconTemplate() : plusIconTemplate()}<span>ALT</span>
  </button>`;

function imagePreviewTemplate(
  { id }: PostState,
  { dataUrl, alt = "" }: ImageEntry,
  index: number,
  host: PreviewHost,
): TemplateResult {
  const { media } = host;
  // Images have no id of their own: the index is the place in the list when this was drawn, so the
  // list must be drawn again after it changes, or a click would reach another image.
  const editAltText = () => media.handleEditAltText(id, index);
  return html`<div class="preview image-preview">
    <img src=${dataUrl} alt=${alt || "Preview"} @click=${editAltText} />
    ${removeButtonTemplate("Remove image", host, () => media.handleRemoveImage(id, index))}
    ${altButtonTemplate(alt, editAltText)}
  </div>`;
}

/**
 * Asked only while the status isn't "done", which would otherwise fall through to "Processing...".
 * A progress of 0 shows no number, while 40 gives "Processing... 40%".
 */
function getVideoStatusText({ status, progress, error }: VideoEntry): string {
  if (status === "error") return error || "Upload failed";
  if (status === "uploading") return "Uploading...";
  return progress > 0 ? `Processing... ${progress}%` : "Processing...";
}

function videoPreviewTemplate({ id }: PostState, video: VideoEntry, host: PreviewHost): TemplateResult {
  const { media } = host;
  const { previewUrl, aspectRatio, status, alt } = video;
  // Unknown measures leave the style attribute out altogether; 1920 by 1080 gives "aspect-ratio:
  // 1920 / 1080", which keeps the room for the video before its metadata has loaded.
  const shape = aspectRatio ? `aspect-ratio: ${aspectRatio.width} / ${aspectRatio.height}` : nothing;
  return html`<div class="preview video-preview">
    <video src=${previewUrl} style=${shape} controls playsinline preload="metadata"></video>
    ${
      status === "done"
        ? nothing
        : html`<div class=${classnames("video-preview-status", { failed: status === "error" })} role="status">
            ${status === "error" ? nothing : html`<span class="spinner"></span>`}
            <span>${getVideoStatusText(video)}</span>
          </div>`
    }
    ${removeButtonTemplate("Remove video", host, () => media.handleRemoveVideo(id))}
    ${altButtonTemplate(alt, () => media.handleEditVideoAltText(id))}
  </div>`;
}

function gifPreviewTemplate({ id, gif }: PostState, host: PreviewHost): Markup {
  const { media } = host;
  if (!gif) return nothing;
  // Even when this gives nothing to draw, the buttons below remain, so the GIF can still be
  // removed. Its alt text is trimmed, so one of mere spaces counts as missing.
  const external = buildGifExternal(gif);
  return html`<div class="preview gif-preview">
    ${external ? gifExternalTemplate({ uri: external.url }) : nothing}
    ${removeButtonTemplate("Remove GIF", host, () => media.handleRemoveGif(id))}
    ${altButtonTemplate(gif.alt.trim(), () => media.handleEditGifAltText(id))}
  </div>`;
}

/** Everything that a post will carry besides its text: with pictures or a video, that is no link card. */
export function previewsTemplate(post: PostState, host: PreviewHost): TemplateResult {
  const { links, pluginService } = host;
  // A link card is only hidden beside images or a video, not dropped from the post: it shows again
  // when they are removed.
  const { id, external, images, video, quotedRecord } = post;
  return html`${
    external && images.length === 0 && !video
      ? html`<div class="preview link-preview">
          ${externalLinkTemplate({ ...external, disableNavigation: true })}
          ${removeButtonTemplate("Remove link card", host, () => links.handleExternalLinkEmbedPreviewClose(id))}
        </div>`
      : nothing
  }
  ${
    images.length > 0
      ? html`<div class="image-previews" data-count=${images.length}>
          ${images.map((image, index) => imagePreviewTemplate(post, image, index, host))}
        </div>`
      : nothing
  }
  ${video ? videoPreviewTemplate(post, video, host) : nothing} ${gifPreviewTemplate(post, host)}
  ${
    quotedRecord
      ? html`<div class="preview quote-preview">
          <div inert>${recordEmbedTemplate({ record: quotedRecord, isAuthenticated: true, pluginService })}</div>
          ${removeButtonTemplate("Remove quote", host, () => links.handleQuotedEmbedPreviewClose(id))}
        </div>`
      : nothing
  }`;
}
