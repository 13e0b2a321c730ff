import { MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isRTL } from "../../core/kit/isRTL.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { states } from "../../core/state/states.ts";
import { statusRoute } from "../post/statusRoute.ts";
import { getAverageColor } from "./getAverageColor.ts";
import { getMediaKind } from "./mediaKind.ts";
import "./MediaModal.css";

type Attachment = mastodon.v1.MediaAttachment;

const FOCUS_DELAY_MS = 100;

export interface MediaModalProps {
  mediaAttachments: Attachment[];
  /** The one shown first */
  index?: number;
  instance?: string;
  statusID?: string;
  onClose: () => void;
}

/** The file itself, as large as the window allows. */
function Original({ media, autoPlay }: { media: Attachment; autoPlay: boolean }) {
  const { url, remoteUrl, previewUrl, description, type } = media;
  const [hasFailed, setHasFailed] = useState(false);
  const own = safeHref(url);
  const remote = safeHref(remoteUrl);
  const src = hasFailed ? (remote ?? own) : (own ?? remote);
  const kind = getMediaKind(media);
  const common = { src, onError: () => setHasFailed(true) };
  if (kind === "image") return <img {...common} class="media-original" alt={description ?? ""} />;
  if (kind === "audio") {
    return (
      // biome-ignore lint/a11y/useMediaCaption: nobody sends captions for sounds
      <audio {...common} controls title={description ?? undefined} />
    );
  }
  const isLoop = type === "gifv";
  return (
    // biome-ignore lint/a11y/useMediaCaption: servers send none
    <video
      {...common}
      class="media-original"
      poster={safeHref(previewUrl)}
      controls={!isLoop}
      loop={isLoop}
      muted={isLoop}
      autoplay={autoPlay || isLoop}
      playsInline
      title={description ?? undefined}
    />
  );
}

/** The pictures, films and sounds of a post, one at a time over the whole window. */
export function MediaModal({ mediaAttachments, index = 0, instance, statusID, onClose }: MediaModalProps) {
  const carousel = useRef<HTMLUListElement>(null);
  const [current, setCurrent] = useState(index);
  const [hasControls, setHasControls] = useState(true);
  const count = mediaAttachments.length;
  const shown = mediaAttachments[current];
  const file = safeHref(shown?.remoteUrl) ?? safeHref(shown?.url);

  function scrollToPage(page: number, behavior: ScrollBehavior = "smooth") {
    const width = carousel.current?.clientWidth ?? 0;
    carousel.current?.scrollTo({ left: page * width * (isRTL() ? -1 : 1), behavior });
  }
  useLayoutEffect(() => scrollToPage(index, "instant"), []);
  useEffect(() => {
    const timer = setTimeout(() => carousel.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    const pages = carousel.current?.children ?? [];
    for (const [page, element] of [...pages].entries()) {
      if (page === current) continue;
      for (const player of element.querySelectorAll<HTMLMediaElement>("video, audio")) {
        if (!player.muted) player.pause();
      }
    }
  }, [current]);

  function handleKeyDown(event: KeyboardEvent) {
    const { key, metaKey, ctrlKey, altKey, shiftKey, target } = event;
    const isInSheet = target instanceof Element && target.closest(".modal-sheet");
    // A sheet closes by itself.
    if (key !== "Escape" || isInSheet || metaKey || ctrlKey || altKey || shiftKey) return;
    event.preventDefault();
    onClose();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes it too
    <div class="media-modal" role="dialog" aria-label={t("Media")} onKeyDown={handleKeyDown}>
      <ul
        ref={carousel}
        class="media-carousel"
        tabIndex={-1}
        onScroll={({ currentTarget: { scrollLeft, clientWidth } }) =>
          setCurrent(Math.round(Math.abs(scrollLeft) / clientWidth))
        }
      >
        {mediaAttachments.map((media, page) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
          // biome-ignore lint/a11y/noNoninteractiveElementInteractions: as above
          <li
            key={media.id}
            style={{ "--average-color": getAverageColor(media.blurhash) }}
            onClick={({ target, currentTarget }) => {
              if (target === currentTarget) onClose();
              else if (target instanceof HTMLImageElement) setHasControls(!hasControls);
            }}
          >
            <Original media={media} autoPlay={page === index} />
            {media.description && hasControls && (
              <button
                type="button"
                class="media-alt"
                onClick={() => {
                  states.showMediaAlt = { alt: media.description ?? "" };
                }}
              >
                <span class="tag">ALT</span> <span dir="auto">{media.description}</span>
              </button>
            )}
          </li>
        ))}
      </ul>
      <div class="media-controls" hidden={!hasControls}>
        <button type="button" class="icon-btn" onClick={() => onClose()}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </button>
        <span>{count > 1 && `${current + 1} / ${count}`}</span>
        <span>
          {statusID && (
            <Link
              to={statusRoute(statusID, instance ?? "")}
              class="btn plain small"
              onClick={() => onClose()}
            >
              {t("View post")} »
            </Link>
          )}
          {file && (
            <MoreMenu>
              <MenuItem
                href={file}
                target="_blank"
                rel="noopener noreferrer"
                title={t("Open original media in new window")}
              >
                <Icon icon="popout" /> <span>{t("Open original media")}</span>
              </MenuItem>
            </MoreMenu>
          )}
        </span>
      </div>
      {count > 1 && (
        <>
          <button
            type="button"
            class="icon-btn media-previous"
            hidden={!hasControls || current === 0}
            onClick={() => scrollToPage(current - 1)}
          >
            <Icon icon="arrow-left" size="l" alt={t("Previous")} />
          </button>
          <button
            type="button"
            class="icon-btn media-next"
            hidden={!hasControls || current === count - 1}
            onClick={() => scrollToPage(current + 1)}
          >
            <Icon icon="arrow-right" size="l" alt={t("Next")} />
          </button>
        </>
      )}
    </div>
  );
}
