import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { CarouselImage } from "./image-carousel.ts";
import "./image-carousel.ts";
import "./lightbox-image-group.ts";
import "./streaming-video.ts";
import "./youtube-embed.ts";
import { cdnImageUrl, parseYouTubeVideoFromUrl } from "../../core/dataHelpers.ts";
import { classnames } from "../../core/utils.ts";
import type { ExternalEmbedView, VideoEmbedView } from "../../core/wire.ts";
import { parseAltFromGifDescription } from "../../dataLayer/posting/embedHelpers.ts";
import { externalLinkTemplate } from "./externalLink.ts";
import {
  altTextButtonTemplate,
  gifExternalTemplate,
  gifPlayerTemplate,
  postVideoSizingStyle,
  stopClick,
} from "./gif.ts";
import { isGifUrl } from "./gifUrls.ts";
import { getAltText, getPostMediaAspectRatio } from "./mediaSizes.ts";

const YOUTUBE_VIDEO_ASPECT_RATIO = 16 / 9;
const YOUTUBE_SHORT_ASPECT_RATIO = 9 / 16;

export type PostImage = CarouselImage;

function imageContainerTemplate(
  image: PostImage,
  lazyLoadImages: boolean,
  ratio: number | null,
): TemplateResult {
  return html`<div class="post-image" style=${ratio === null ? nothing : `--ratio: ${ratio}`}>
    <img
      src=${cdnImageUrl(image.thumb)}
      data-lightbox-src=${cdnImageUrl(image.fullsize || image.thumb)}
      alt=${getAltText(image)}
      loading=${lazyLoadImages ? "lazy" : "eager"}
      decoding="async"
    />
    ${image.alt ? html`<span class="image-badge" aria-hidden="true">ALT</span>` : nothing}
  </div>`;
}

/** One to four images in a fixed arrangement; a single one keeps its own shape. */
export function imagesTemplate(images: readonly PostImage[], lazyLoadImages: boolean): TemplateResult {
  const [first] = images;
  const ratio = images.length === 1 && first ? (getPostMediaAspectRatio(first) ?? 1) : null;
  const containers = images.map((image) => imageContainerTemplate(image, lazyLoadImages, ratio));
  const arranged =
    images.length === 3
      ? [containers[0], html`<div class="post-images-column">${containers.slice(1)}</div>`]
      : containers;
  const group = html`<lightbox-image-group class=${classnames("post-images", `num-images-${images.length}`)}
    >${arranged}</lightbox-image-group
  >`;
  // The group reads its images once, so other images need another group.
  return html`${keyed(images.map(({ thumb }) => thumb).join(" "), group)}`;
}

export function imageCarouselTemplate(images: readonly PostImage[]): TemplateResult {
  return html`<image-carousel .images=${images}></image-carousel>`;
}

export function videoTemplate(video: VideoEmbedView): TemplateResult {
  const aspectRatio = getPostMediaAspectRatio(video);
  const { alt, playlist, thumbnail } = video;
  if (video.presentation === "gif") return gifPlayerTemplate({ uri: playlist, alt, aspectRatio });
  const player = html`<streaming-video
    src=${playlist}
    poster=${thumbnail ?? nothing}
    alt=${alt ?? ""}
    controls
    muted
    playsinline
  ></streaming-video>`;
  return html`<div class="post-video" style=${postVideoSizingStyle(aspectRatio)} @click=${stopClick}>
    ${keyed(playlist, player)}${altTextButtonTemplate(alt)}
  </div>`;
}

export function externalTemplate(
  { external }: Pick<ExternalEmbedView, "external">,
  lazyLoadImages: boolean,
): TemplateResult | typeof nothing {
  const { uri, title, description, thumb } = external;
  if (isGifUrl(uri)) return gifExternalTemplate({ uri, alt: parseAltFromGifDescription(description).alt });
  const video = parseYouTubeVideoFromUrl(uri);
  if (!video) return externalLinkTemplate({ url: uri, title, description, image: thumb, lazyLoadImages });
  const embed = html`<youtube-embed
    aspect-ratio=${video.isShort ? YOUTUBE_SHORT_ASPECT_RATIO : YOUTUBE_VIDEO_ASPECT_RATIO}
    video-id=${video.videoId}
    start=${video.startTime ?? 0}
    thumb=${thumb ?? ""}
    video-title=${title ?? ""}
    url=${uri}
    description=${description ?? ""}
    @click=${stopClick}
  ></youtube-embed>`;
  return html`${keyed(uri, embed)}`;
}
