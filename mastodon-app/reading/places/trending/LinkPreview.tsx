/*
 * Draws a shared web page as a single link that opens in a new tab. The domain always has its
 * place, while the picture, date, title and description appear only when the link carries them.
 * The full title and description are repeated as tooltips, which helps where the text is cut
 * short.
 */
import { safeHref } from "../../../core/content/safeHref.ts";
import { PublishedTime } from "../../../core/kit/dates/PublishedTime.tsx";
import { getDomain } from "../../../core/util/domain.ts";
import type { TrendLink } from "./trends.ts";
import "./LinkPreview.css";

export interface LinkPreviewProps {
  link: TrendLink;
  /** Its description may take more lines. */
  hasRoom?: boolean;
}

/** What a shared page of the web is about. */
export function LinkPreview({ link, hasRoom }: LinkPreviewProps) {
  const { url, title, description, image, imageDescription, width, height, language, publishedAt } = link;
  // Both null and an empty string become undefined, so no lang attribute is written. An empty one
  // would declare the language unknown instead of leaving it to the page around it.
  const lang = language || undefined;
  return (
    <a class="link-preview" href={safeHref(url)} target="_blank" rel="noopener noreferrer">
      {image && (
        <img
          src={image}
          alt={imageDescription ?? ""}
          width={width ?? undefined}
          height={height ?? undefined}
          loading="lazy"
        />
      )}
      <span class="link-preview-text">
        <small class="insignificant">
          {getDomain(url)}
          {publishedAt && (
            <>
              {" · "}
              <PublishedTime datetime={publishedAt} />
            </>
          )}
        </small>
        {title && (
          <b lang={lang} dir="auto" title={title}>
            {title}
          </b>
        )}
        {description && (
          <span
            class={`link-preview-description${hasRoom ? " more-lines" : ""}`}
            lang={lang}
            dir="auto"
            title={description}
          >
            {description}
          </span>
        )}
      </span>
    </a>
  );
}
