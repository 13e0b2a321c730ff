/*
 * Lays the pictures of a post side by side in a scrolling row, with a counter, arrows and dots if
 * there is more than one. useCarousel supplies the current page and does the scrolling; the arrows
 * only ask it for a neighbour. Each picture links to its post with its place counted from 1, so
 * the first one opens ?media=1.
 */
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { Media } from "./Media.tsx";
import type { Attachment } from "./mediaKind.ts";
import { useCarousel } from "./useCarousel.ts";

/**
 * postID and instance serve only to build the route that a press on a picture opens.
 */
interface MediaFirstContainerProps {
  mediaAttachments: readonly Attachment[];
  language?: string | null;
  postID: string;
  instance: string;
}

/** The pictures of a post, one at a time, for servers where pictures are what people post. */
export function MediaFirstContainer({
  mediaAttachments,
  language,
  postID,
  instance,
}: MediaFirstContainerProps) {
  // current counts from 0: the counter adds 1, while dots and arrows compare it as it is.
  const { ref, current, onScroll, scrollToPage } = useCarousel<HTMLDivElement>();
  const count = mediaAttachments.length;
  // Checks no bounds itself: the arrow back is hidden at 0 and the arrow on at count - 1, so the
  // page asked for stays within the row.
  const turn = (event: MouseEvent, by: 1 | -1) => {
    // Keeps the press from any link or handler around the post.
    event.preventDefault();
    event.stopPropagation();
    // The pressed arrow may be hidden after the turn and lose the focus, so the row takes it; its
    // tabIndex of -1 allows that.
    ref.current?.focus();
    scrollToPage(current + by);
  };
  return (
    <div class="media-first-container">
      <div ref={ref} class="media-first-carousel" tabIndex={-1} onScroll={onScroll}>
        {mediaAttachments.map((media, index) => (
          <div key={media.id} class="media-first-item">
            <Media media={media} lang={language} to={`${statusRoute(postID, instance)}?media=${index + 1}`} />
          </div>
        ))}
      </div>
      {count > 1 && (
        <>
          <div class="media-carousel-controls">
            <span class="carousel-indexer">
              {current + 1}/{count}
            </span>
            <button
              type="button"
              class="icon-btn"
              hidden={current === 0}
              onClick={(event) => turn(event, -1)}
            >
              <Icon icon="arrow-left" alt={t("Previous")} />
            </button>
            <button
              type="button"
              class="icon-btn"
              hidden={current === count - 1}
              onClick={(event) => turn(event, 1)}
            >
              <Icon icon="arrow-right" alt={t("Next")} />
            </button>
          </div>
          <div class="media-carousel-dots" style={{ "--dots-count": count }} aria-hidden="true">
            {mediaAttachments.map(({ id }, index) => (
              <span key={id} class={index === current ? "carousel-dot active" : "carousel-dot"} />
            ))}
          </div>
        </>
      )}
    </div>
  );
}
