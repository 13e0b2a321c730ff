import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import "./streaming-video.ts";
import { prefersReducedMotion, withModule } from "../../core/utils.ts";
import { getTenorGifPlayerUri, isTenorGifUrl, parseKlipyGif } from "./gifUrls.ts";
import { getAltText } from "./mediaSizes.ts";

export function stopClick(event: Event): void {
  event.stopPropagation();
}

/** Reserves the player's height before anything has loaded. */
export function postVideoSizingStyle(aspectRatio: number | null | undefined): string {
  const ratio = aspectRatio && Number.isFinite(aspectRatio) && aspectRatio > 0 ? aspectRatio : 1;
  return `--post-video-height: ${100 / ratio}%`;
}

export function altTextButtonTemplate(alt: string | null | undefined): TemplateResult | typeof nothing {
  if (!alt) return nothing;
  return html`<button
    type="button"
    class="image-badge alt-text-button"
    aria-label="Show alternative text"
    @click=${(event: Event) => {
      event.preventDefault();
      event.stopPropagation();
      void withModule(
        () => import("./altTextDialog.ts"),
        ({ openAltTextDialog }) => openAltTextDialog(alt),
      );
    }}
  >ALT</button>`;
}

/** Plays by itself, muted and in a loop, as a GIF would; for those who want no motion it waits to be started. */
export function gifPlayerTemplate({
  type = "video",
  uri,
  alt,
  aspectRatio = null,
}: {
  type?: "video" | "image";
  uri: string;
  alt?: string | null | undefined;
  aspectRatio?: number | null | undefined;
}): TemplateResult {
  const altText = getAltText({ alt });
  const isStill = type === "video" && prefersReducedMotion();
  const player =
    type === "video"
      ? html`<streaming-video
          src=${uri}
          alt=${altText}
          ?controls=${isStill}
          ?loop=${!isStill}
          ?autoplay=${!isStill}
          muted
          playsinline
        ></streaming-video>`
      : html`<img src=${uri} alt=${altText} loading="lazy" decoding="async" />`;
  return html`<div
    class="post-video"
    style=${postVideoSizingStyle(aspectRatio)}
    @click=${isStill ? stopClick : nothing}
  >
    ${keyed(uri, player)}${altTextButtonTemplate(altText)}
  </div>`;
}

export function gifExternalTemplate({
  uri,
  alt,
}: {
  uri: string;
  alt?: string | null | undefined;
}): TemplateResult | typeof nothing {
  if (isTenorGifUrl(uri)) return gifPlayerTemplate({ uri: getTenorGifPlayerUri(uri), alt });
  const klipyGif = parseKlipyGif(uri);
  if (!klipyGif) {
    console.warn(`Uri has unknown gif type: ${uri}`);
    return nothing;
  }
  const { aspectRatio } = klipyGif;
  return "videoUri" in klipyGif
    ? gifPlayerTemplate({ type: "video", uri: klipyGif.videoUri, alt, aspectRatio })
    : gifPlayerTemplate({ type: "image", uri: klipyGif.imageUri, alt, aspectRatio });
}
