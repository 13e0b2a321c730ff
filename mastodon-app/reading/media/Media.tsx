/*
 * Draws one attachment as a preview: a picture, a silent video or just a box with a badge, within
 * a link if there is a route to open. Media works out kind, size, caption and motion, and hands
 * the drawing to Preview. Preview reports back the size of a loaded picture and, once its
 * addresses are used up, its failure. Media then swaps the preview for a link to the file until
 * the browser is online again, which mounts a fresh Preview that tries from the start.
 */
import { memo } from "preact/compat";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { REDUCED_MOTION } from "../../core/content/customEmoji.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { AltBadge, showDescription } from "./AltBadge.tsx";
import { getAverageColor } from "./getAverageColor.ts";
import { growFromPreview } from "./growFromPreview.ts";
import {
  type Attachment,
  formatDuration,
  getMediaKind,
  getPreview,
  isLongDescription,
  isShortLoop,
  isStream,
  isVideoFile,
  type MediaKind,
  toViewTransitionName,
} from "./mediaKind.ts";
import { pauseInBox, playInBox, showDuration, showProgress } from "./players.ts";
import { stopPlayers } from "./stopPlayers.ts";
import "./media.css";
import { listenOnline } from "../../core/util/listenOnline.ts";

/**
 * Counts UTF-16 units, and applies only where allowLongerCaption is set; showCaption goes by
 * isLongDescription instead.
 */
const LONGEST_CAPTION = 280;
/** Smaller pictures would be all blur at the width of a post. */
const SMALL_PX = 88;

interface Size {
  width: number;
  height: number;
}

/**
 * The shorter side decides: 600 by 80 is small, 88 by 88 is not.
 */
const isSmall = ({ width, height }: Size) => Math.min(width, height) < SMALL_PX;

/**
 * The memo around Media compares the id, url and description of the media, then to and class. A
 * change of any other prop alone draws nothing anew.
 */
export interface MediaProps {
  media: Attachment;
  class?: string;
  /** The route that a press opens */
  to?: string;
  /**
   * The language of the description, for the caption and for the dialog that shows it whole.
   */
  lang?: string | null;
  /** Short loops play where they stand, not only under the pointer. */
  autoAnimate?: boolean;
  showCaption?: boolean;
  allowLongerCaption?: boolean;
  /**
   * Passed to the badge as its number, where 0 shows as no number.
   */
  altIndex?: number;
  /**
   * Called only when there is a route, and then in place of the growing transition.
   */
  onClick?: (event: MouseEvent) => void;
}

/** One picture, film or sound of a post, as a preview that opens it. */
export const Media = memo(
  ({
    media,
    class: className,
    to,
    lang,
    autoAnimate,
    showCaption,
    allowLongerCaption,
    altIndex,
    onClick,
  }: MediaProps) => {
    const { description, blurhash, meta, url, remoteUrl } = media;
    const item = useRef<HTMLDivElement>(null);
    const [hasFailed, setHasFailed] = useState(false);
    const [loadedSize, setLoadedSize] = useState<Size>();
    useEffect(() => () => stopPlayers(item.current), []);
    // Listens only while the failure shows. Clearing it mounts Preview again with its own state
    // reset, so both addresses get another try.
    useLayoutEffect(() => {
      if (!hasFailed) return;
      return listenOnline(() => setHasFailed(false));
    }, [hasFailed]);

    const kind = getMediaKind(media);
    // Stands below the hooks, so that their order is the same for a file of unknown kind.
    if (!kind) return null;
    const original = meta?.original as { width?: number; height?: number; duration?: number } | undefined;
    // The size of the server's preview comes first, then that of the original, and last what the
    // browser measured. Until one is known, the box has no aspect ratio.
    const width = meta?.small?.width ?? original?.width ?? loadedSize?.width;
    const height = meta?.small?.height ?? original?.height ?? loadedSize?.height;
    // A square counts as portrait: 400 by 400 isn't wider than high.
    const orientation = width && height ? (width > height ? "landscape" : "portrait") : undefined;
    const duration = original?.duration ?? 0;
    const isGIF = isShortLoop(media);
    // True for a loop that waits for pointer or focus. With autoAnimate it is still true if
    // reduced motion is wanted; the loop then gets the GIF label and the handlers below instead of
    // playing by itself.
    const playsWhenMeant = isGIF && (!autoAnimate || matchMedia(REDUCED_MOTION).matches);
    // Either switch is enough. With a caption the badge is left out and the preview's alt is
    // empty, so that the same words aren't given twice.
    const hasCaption = Boolean(
      description &&
        ((showCaption && !isLongDescription(description)) ||
          (allowLongerCaption && description.length <= LONGEST_CAPTION)),
    );

    const attributes = {
      class: ["media", `media-${isGIF ? "gif" : kind}`, autoAnimate && isGIF && "media-contain", className]
        .filter(Boolean)
        .join(" "),
      "data-orientation": orientation,
      "data-has-alt": hasCaption ? undefined : true,
      "data-formatted-duration": isGIF || kind === "image" ? undefined : formatDuration(duration),
      "data-label": playsWhenMeant ? "GIF" : undefined,
      "data-has-small-dimension": (loadedSize && isSmall(loadedSize)) || undefined,
      style: {
        "--average-color": getAverageColor(blurhash),
        ...(width &&
          height && {
            "--width": `${width}px`,
            "--height": `${height}px`,
            aspectRatio: `${width} / ${height}`,
          }),
      },
      ...(playsWhenMeant && {
        onPointerEnter: playInBox,
        onFocus: playInBox,
        onPointerLeave: pauseInBox,
        onBlur: pauseInBox,
      }),
    };
    // If the server said 400 by 300 and the picture is that large, nothing is stored. One of 300
    // by 80 is stored even so, because the mark for small pictures reads only the measured size.
    function noteSize(size: Size) {
      // Most are as the server has said, and need no second drawing.
      if (!width || !height || isSmall(size)) setLoadedSize(size);
    }
    function open(event: MouseEvent) {
      // Stops the loop that pointer or focus has started before the press leads elsewhere.
      if (playsWhenMeant) item.current?.querySelector("video")?.pause();
      // A sound has no preview to grow from, so its link is simply followed.
      if (onClick) onClick(event);
      else if (to && kind !== "audio") growFromPreview(event, to);
    }
    const content = (
      <>
        <Preview
          media={media}
          kind={kind}
          alt={hasCaption ? "" : (description ?? "")}
          isGIF={isGIF}
          isPlaying={isGIF && !playsWhenMeant}
          onSize={noteSize}
          onFailure={() => setHasFailed(true)}
        />
        {!isGIF && kind !== "image" && (
          <span class="media-play">
            <Icon icon="play" size="xl" alt="▶" />
          </span>
        )}
        {!hasCaption && <AltBadge alt={description} lang={lang} index={altIndex} />}
      </>
    );

    // The copy on the server of origin is preferred; if neither address passes safeHref, the
    // failed box has no link.
    const file = safeHref(remoteUrl) ?? safeHref(url);
    const box = hasFailed ? (
      <div {...attributes}>
        {file && (
          <a class="btn plain small" href={file} target="_blank" rel="noopener noreferrer">
            <Icon icon="external" size="s" /> {t("Open file")}
          </a>
        )}
        <AltBadge alt={description} lang={lang} index={altIndex} />
      </div>
    ) : to ? (
      // A picture that says nothing, or whose words stand below it, leaves its link without a name.
      <Link
        to={to}
        onClick={open}
        aria-label={hasCaption || !description ? t("Media") : undefined}
        {...attributes}
      >
        {content}
      </Link>
    ) : (
      <div {...attributes}>{content}</div>
    );
    return (
      <div class="media-item" ref={item}>
        {hasCaption && description ? (
          <figure>
            {box}
            <figcaption class="media-caption" lang={lang ?? undefined} dir="auto">
              <button
                type="button"
                class="clickable"
                onClick={(event) => showDescription(event, description, lang)}
              >
                {description}
              </button>
            </figcaption>
          </figure>
        ) : (
          box
        )}
      </div>
    );
  },
  (before, after) =>
    before.media.id === after.media.id &&
    before.media.url === after.media.url &&
    before.media.description === after.media.description &&
    before.to === after.to &&
    before.class === after.class,
);

/**
 * What Media has decided for the drawing, and the two ways in which the outcome comes back.
 */
interface PreviewProps {
  media: Attachment;
  kind: MediaKind;
  alt: string;
  isGIF: boolean;
  isPlaying: boolean;
  onSize: (size: Size) => void;
  /** A picture can't be had. Films and sounds do without theirs. */
  onFailure: () => void;
}

/**
 * Loops and films without a still picture become muted videos; everything else becomes an img, or
 * nothing if there is no address left.
 */
function Preview({ media, kind, alt, isGIF, isPlaying, onSize, onFailure }: PreviewProps) {
  const { url, blurhash, id, meta, previewRemoteUrl, remoteUrl } = media;
  const preview = getPreview(media);
  // Both flags only ever go from false to true here; a new mount is what resets them.
  const [isRemote, setIsRemote] = useState(false);
  const [isGone, setIsGone] = useState(false);
  const transition = { "data-view-transition-name": toViewTransitionName(id || blurhash || url || "") };

  if (isGIF) {
    return (
      <video
        {...transition}
        src={url ?? undefined}
        poster={preview}
        preload="auto"
        autoPlay={isPlaying}
        muted
        loop
        playsInline
        aria-label={alt || undefined}
        onTimeUpdate={showProgress}
      />
    );
  }
  // With no still picture, or one that is itself a film, the film's own early frame serves as the
  // preview.
  if (kind === "video" && (!preview || isVideoFile(preview))) {
    // For a stream the address on the server of origin is taken. The fragment added below asks for
    // the frame at 0.1 seconds, as the very start may show nothing.
    const source = isStream(media) ? remoteUrl : url;
    return (
      <video
        {...transition}
        src={`${source}#t=0.1`}
        preload="metadata"
        muted
        playsInline
        disablePictureInPicture
        aria-label={alt || undefined}
        onLoadedMetadata={showDuration}
      />
    );
  }
  // A picture without a preview shows its full file; a sound without one shows no image.
  const address = preview ?? (kind === "image" ? url : undefined);
  if (!address || isGone) return null;
  const remote = previewRemoteUrl || remoteUrl;
  // Focus runs from -1 to 1 with y pointing up, while objectPosition counts from the top left. So
  // x -0.5 and y 0.5 give 25% 25%, and a missing focus gives the middle, 50% 50%.
  const { x = 0, y = 0 } = (meta?.focus as { x?: number; y?: number } | undefined) ?? {};
  return (
    <img
      {...transition}
      src={(isRemote && remote) || address}
      alt={alt}
      loading="lazy"
      decoding="async"
      style={{ objectPosition: `${Math.round(((x + 1) / 2) * 100)}% ${Math.round(((1 - y) / 2) * 100)}%` }}
      onLoad={({ currentTarget }) => {
        // Written straight to the element, so it needs no drawing of its own.
        currentTarget.dataset.loaded = "true";
        onSize({ width: currentTarget.naturalWidth, height: currentTarget.naturalHeight });
      }}
      onError={() => {
        // The first error moves on to the remote address if that is a different one. The next
        // error ends it: a picture reports failure to Media, other kinds just drop the image.
        if (!isRemote && remote && remote !== address) setIsRemote(true);
        else if (kind === "image") onFailure();
        else setIsGone(true);
      }}
    />
  );
}
