import { memo } from "preact/compat";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { AltBadge, showDescription } from "./AltBadge.tsx";
import { getAverageColor } from "./getAverageColor.ts";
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
import { stopPlayers } from "./stopPlayers.ts";
import "./media.css";

const LONGEST_CAPTION = 280;

export interface MediaProps {
  media: Attachment;
  class?: string;
  /** The route that a press opens */
  to?: string;
  lang?: string | null;
  /** Short loops play where they stand, not only under the pointer. */
  autoAnimate?: boolean;
  showCaption?: boolean;
  allowLongerCaption?: boolean;
  altIndex?: number;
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
    useEffect(() => () => stopPlayers(item.current), []);
    useLayoutEffect(() => {
      if (!hasFailed) return;
      const tryAgain = () => setHasFailed(false);
      window.addEventListener("online", tryAgain);
      return () => window.removeEventListener("online", tryAgain);
    }, [hasFailed]);

    const kind = getMediaKind(media);
    if (!kind) return null;
    const original = meta?.original as { width?: number; height?: number; duration?: number } | undefined;
    const width = meta?.small?.width ?? original?.width;
    const height = meta?.small?.height ?? original?.height;
    const orientation = width && height ? (width > height ? "landscape" : "portrait") : undefined;
    const duration = original?.duration ?? 0;
    const isGIF = isShortLoop(media);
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
      "data-label": isGIF && !autoAnimate ? "GIF" : undefined,
      style: {
        "--average-color": getAverageColor(blurhash),
        ...(width &&
          height && {
            "--width": `${width}px`,
            "--height": `${height}px`,
            aspectRatio: `${width} / ${height}`,
          }),
      },
    };
    const content = (
      <>
        <Preview
          media={media}
          kind={kind}
          alt={hasCaption ? "" : (description ?? "")}
          isGIF={isGIF}
          isPlaying={isGIF && Boolean(autoAnimate)}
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
        onClick={onClick}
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

interface PreviewProps {
  media: Attachment;
  kind: MediaKind;
  alt: string;
  isGIF: boolean;
  isPlaying: boolean;
  onFailure: () => void;
}

function Preview({ media, kind, alt, isGIF, isPlaying, onFailure }: PreviewProps) {
  const { url, blurhash, id, meta, previewRemoteUrl, remoteUrl } = media;
  const preview = getPreview(media);
  const [isRemote, setIsRemote] = useState(false);
  const transition = { "data-view-transition-name": toViewTransitionName(id || blurhash || url || "") };

  if (isGIF) {
    const play = ({ currentTarget }: { currentTarget: HTMLVideoElement }) =>
      void currentTarget.play().catch(() => {});
    const pause = ({ currentTarget }: { currentTarget: HTMLVideoElement }) => currentTarget.pause();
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
        {...(!isPlaying && { onPointerEnter: play, onFocus: play, onPointerLeave: pause, onBlur: pause })}
      />
    );
  }
  if (kind === "video" && (!preview || isVideoFile(preview))) {
    const source = isStream(media) ? remoteUrl : url;
    return (
      <video
        {...transition}
        src={`${source}#t=0.1`}
        preload="metadata"
        muted
        playsInline
        aria-label={alt || undefined}
      />
    );
  }
  const address = preview ?? (kind === "image" ? url : undefined);
  if (!address) return null;
  const remote = previewRemoteUrl || remoteUrl;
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
        currentTarget.dataset.loaded = "true";
      }}
      onError={() => {
        if (!isRemote && remote && remote !== address) setIsRemote(true);
        else if (kind === "image") onFailure();
      }}
    />
  );
}
