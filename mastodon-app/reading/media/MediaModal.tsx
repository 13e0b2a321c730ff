/*
 * Shows a post's media over the whole window in a sideways list that useCarousel scrolls and
 * watches. The page it reports decides the controls, the theme colour, the link to the post and
 * which players must pause. Closing by button, swipe, Escape or a press beside the picture goes
 * through one ref, which tells the caller the page shown last. Listeners set up once therefore
 * still close with the newest page.
 */
import { MenuItem } from "@szhsin/react-menu";
import type { mastodon } from "masto";
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import "swiped-events";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { holdThemeColor } from "../../core/kit/sheets/holdThemeColor.ts";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { states } from "../../core/state/states.ts";
import { getStatus } from "../../core/state/statuses.ts";
import { statusRoute } from "../post/statusRoute.ts";
import { createGradientStops, getColorSet, toCss } from "./mediaColors.ts";
import { OriginalMedia } from "./OriginalMedia.tsx";
import { useCarousel } from "./useCarousel.ts";
import "./MediaModal.css";

type Attachment = mastodon.v1.MediaAttachment;

/**
 * The list is focused this long after opening, and not at all if the viewer goes sooner.
 */
const FOCUS_DELAY_MS = 100;
/**
 * Handed to swiped-events through data-swipe-threshold: a shorter movement is no swipe.
 */
const SWIPE_PX = 44;
/** Wide enough for a post beside its pictures */
const WIDE = "(min-width: calc(40em + 350px))";

/** Where the viewer closes, so that the picture can go back to its place */
export interface MediaClosing {
  /**
   * The page in view at closing, counted from 0, which may differ from the one opened.
   */
  index: number;
  carousel: HTMLElement | null;
}

/**
 * Without statusID there is no link to the post. index may change while the viewer is open, and
 * the list then scrolls there.
 */
export interface MediaModalProps {
  mediaAttachments: Attachment[];
  /** The one shown first */
  index?: number;
  instance?: string;
  statusID?: string;
  lang?: string | null;
  onClose: (closing?: MediaClosing) => void;
}

/**
 * A class on the root element wins over the system: is-dark, then is-light, and only without both
 * the media query.
 */
const isDark = () => {
  const { classList } = document.documentElement;
  if (classList.contains("is-dark")) return true;
  return !classList.contains("is-light") && matchMedia("(prefers-color-scheme: dark)").matches;
};

/** A press beside the picture closes the viewer; one on the picture is for the picture. */
const isBeside = (target: EventTarget | null, page: EventTarget | null) =>
  target === page ||
  (target instanceof Element && target.matches(".media, .media-zoom, .media-zoom-content"));

/** The pictures, films and sounds of a post, one at a time over the whole window. */
export function MediaModal({
  mediaAttachments,
  index = 0,
  instance,
  statusID,
  lang,
  onClose,
}: MediaModalProps) {
  const { ref: carousel, current, onScroll, scrollToPage } = useCarousel<HTMLUListElement>(index);
  // One switch for the buttons and descriptions of all pages, so it stays as it was when the page
  // turns.
  const [hasControls, setHasControls] = useState(true);
  const count = mediaAttachments.length;
  // Undefined if the list is empty or the page lies past its end, hence the optional reads that
  // follow.
  const shown = mediaAttachments[current];
  // Prefers the copy on the server of origin. If no address passes safeHref, the menu isn't drawn.
  const original = safeHref(shown?.remoteUrl) ?? safeHref(shown?.url);
  const colors = useMemo(
    () => mediaAttachments.map(({ blurhash }) => getColorSet(blurhash)),
    [mediaAttachments],
  );
  // The effects below run once and would keep the onClose and page of the first drawing. They call
  // through this ref, which each drawing fills anew.
  const close = useRef(() => {});
  close.current = () => onClose({ index: current, carousel: carousel.current });

  // Runs before the browser paints, so the viewer opens at the chosen page without a visible
  // scroll from the first. Another post in the same viewer also jumps.
  useLayoutEffect(() => scrollToPage(index, "instant"), [statusID]);
  const isOpened = useRef(false);
  useEffect(() => {
    // Skipped on the first run, as the layout effect has already gone to the page. Later changes
    // of index scroll there and bring the focus back to the list.
    if (isOpened.current) {
      carousel.current?.focus();
      scrollToPage(index);
    }
    isOpened.current = true;
  }, [index]);
  useEffect(() => {
    const timer = setTimeout(() => carousel.current?.focus(), FOCUS_DELAY_MS);
    // Kept for the cleanup, so that the listener comes off the same element it was put on.
    const element = carousel.current;
    const swipe = (event: Event) => {
      // Two fingers enlarge a picture.
      if (event instanceof CustomEvent && event.detail.fingers === 1) close.current();
    };
    element?.addEventListener("swiped-down", swipe);
    return () => {
      clearTimeout(timer);
      element?.removeEventListener("swiped-down", swipe);
    };
  }, []);
  // Silences what was left behind: turning from page 0 to 1 pauses a film with sound on page 0.
  // Muted players run on, and the page in view isn't touched.
  useEffect(() => {
    const pages = carousel.current?.children ?? [];
    // Relies on the list's children being the pages in order, one li for each attachment.
    for (const [page, element] of [...pages].entries()) {
      if (page === current) continue;
      for (const player of element.querySelectorAll<HTMLMediaElement>("video, audio")) {
        if (!player.muted) player.pause();
      }
    }
  }, [current]);
  const color = colors[current];
  // What holdThemeColor returns is the effect's cleanup, so one page's colour is let go before the
  // next is held. A page without colours holds none. Dark or light is worked out inside the
  // function passed, not once up front.
  useEffect(
    () => (color ? holdThemeColor(() => toCss(isDark() ? color.dark : color.light)) : undefined),
    [color],
  );

  // Listens on the whole document, so Escape works wherever the focus is.
  useEffect(() => {
    function handleEscape(event: KeyboardEvent) {
      const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
      // A sheet closes by itself, also the one that this viewer may lie in.
      if (key !== "Escape" || event.defaultPrevented || isSheetOpen()) return;
      // With a modifier the key means something else to browser or system.
      if (metaKey || ctrlKey || altKey || shiftKey) return;
      // Marks the key as used, for other handlers that look at defaultPrevented as this one does.
      event.preventDefault();
      close.current();
    }
    document.addEventListener("keydown", handleEscape);
    return () => document.removeEventListener("keydown", handleEscape);
  }, []);

  // Used by dots and arrows. Focus moves to the list because the pressed button gets disabled or
  // hidden once its page is reached. No bounds are checked: the arrows hide at both ends.
  function turnTo(event: MouseEvent, page: number) {
    event.stopPropagation();
    carousel.current?.focus();
    scrollToPage(page);
  }

  // On a wide window the link keeps the picture open beside the post: page 2 gives ?media=3, since
  // the route counts from 1. On a narrow one it leads to the bare post.
  const viewed = matchMedia(WIDE).matches ? `?media=${current + 1}` : "";
  return (
    <div class="media-modal" role="dialog" aria-label={t("Media")}>
      <ul
        ref={carousel}
        class="media-carousel"
        tabIndex={-1}
        data-swipe-threshold={SWIPE_PX}
        onScroll={onScroll}
        style={
          count > 1
            ? {
                "--accent-gradient-light": createGradientStops(colors, "light"),
                "--accent-gradient-dark": createGradientStops(colors, "dark"),
              }
            : undefined
        }
      >
        {mediaAttachments.map((media, page) => {
          // A single file colours its own page; several share the gradients set on the list above.
          const own = count === 1 ? colors[page] : undefined;
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
            <li
              key={media.id}
              style={
                own && {
                  "--accent-color": toCss(own.default),
                  "--accent-light-color": toCss(own.light),
                  "--accent-dark-color": toCss(own.dark),
                  "--accent-alpha-color": toCss(own.default, 0.4),
                }
              }
              onClick={({ target, currentTarget }) => {
                // The list item fills the page, so a press that hits it or the empty frame around
                // the media closes. Any other press shows or hides the controls.
                if (isBeside(target, currentTarget)) close.current();
                else setHasControls(!hasControls);
              }}
            >
              {media.description && (
                <button
                  type="button"
                  class="media-alt"
                  hidden={!hasControls}
                  onClick={(event) => {
                    // Without this the press would reach the list item and hide the controls as
                    // well.
                    event.stopPropagation();
                    // Looked up at the press. If the post isn't found in the state, the
                    // description counts as not private.
                    const isPrivate = getStatus(statusID, instance)?.visibility === "direct";
                    states.showMediaAlt = { alt: media.description ?? "", lang, isPrivate };
                  }}
                >
                  <span class="tag">ALT</span>{" "}
                  <span class="media-alt-text" lang={lang ?? undefined} dir="auto">
                    {media.description}
                  </span>
                </button>
              )}
              <OriginalMedia media={media} lang={lang} autoplay={page === index} />
            </li>
          );
        })}
      </ul>
      <div class="media-controls" hidden={!hasControls}>
        <button type="button" class="icon-btn" onClick={() => close.current()}>
          <Icon icon="x" size="l" alt={t("Close")} />
        </button>
        <span class="media-dots">
          {count > 1 &&
            mediaAttachments.map(({ id }, page) => (
              <button
                key={id}
                type="button"
                class={page === current ? "active" : undefined}
                disabled={page === current}
                onClick={(event) => turnTo(event, page)}
              >
                <Icon icon="round" size="s" alt="⸱" />
              </button>
            ))}
        </span>
        <span>
          {original && (
            <MoreMenu>
              <MenuItem
                href={original}
                target="_blank"
                rel="noopener noreferrer"
                title={t("Open original media in new window")}
              >
                <Icon icon="popout" /> <span>{t("Open original media")}</span>
              </MenuItem>
            </MoreMenu>
          )}
          {statusID && (
            <Link to={`${statusRoute(statusID, instance ?? "")}${viewed}`} class="btn plain small">
              {t("View post")} »
            </Link>
          )}
        </span>
      </div>
      {count > 1 && (
        <>
          <button
            type="button"
            class="icon-btn media-previous"
            hidden={!hasControls || current === 0}
            onClick={(event) => turnTo(event, current - 1)}
          >
            <Icon icon="arrow-left" size="l" alt={t("Previous")} />
          </button>
          <button
            type="button"
            class="icon-btn media-next"
            hidden={!hasControls || current === count - 1}
            onClick={(event) => turnTo(event, current + 1)}
          >
            <Icon icon="arrow-right" size="l" alt={t("Next")} />
          </button>
        </>
      )}
    </div>
  );
}
