import { useEffect, useRef, useState } from "preact/hooks";
import { REDUCED_MOTION } from "../../core/content/customEmoji.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { listenOnline } from "../../core/util/listenOnline.ts";
import { getAverageColor } from "./getAverageColor.ts";
import {
  type Attachment,
  getMediaKind,
  getPreview,
  isShortLoop,
  isStream,
  toViewTransitionName,
} from "./mediaKind.ts";
import { showProgress } from "./players.ts";
import { stopPlayers } from "./stopPlayers.ts";
import { ZoomFrame } from "./ZoomFrame.tsx";

const LOOP_SECONDS = 61;

interface OriginalMediaProps {
  media: Attachment;
  lang?: string | null;
  /** Starts to play at once */
  autoplay?: boolean;
}

/** A quoted address, so that nothing in it can end the value that it stands in */
const toCssUrl = (address: string) => `url("${address.replace(/["\\\s]/g, encodeURIComponent)}")`;

/** The whole file, as large as the window allows. */
export function OriginalMedia({ media, lang, autoplay }: OriginalMediaProps) {
  const item = useRef<HTMLDivElement>(null);
  useEffect(() => () => stopPlayers(item.current), []);
  const kind = getMediaKind(media, false);
  if (!kind) return null;
  const isGIF = isShortLoop(media);
  const Original = isGIF
    ? OriginalLoop
    : { image: OriginalImage, video: OriginalVideo, audio: OriginalAudio }[kind];
  return (
    <div
      ref={item}
      class={`media media-original media-${isGIF ? "gif" : kind}`}
      lang={lang ?? undefined}
      style={{ "--average-color": getAverageColor(media.blurhash) }}
    >
      <Original media={media} autoplay={autoplay} />
    </div>
  );
}

/** What may be shown: also a picture that the user has just chosen, which only this page has. */
const safeSource = (address: string | null | undefined) =>
  address?.startsWith("blob:") ? address : safeHref(address);

/**
 * The address of a file, and what turns to the next one when it fails: the user's server may have dropped its copy, or the
 * server that it came from may be gone. All are tried anew when the network is back.
 */
function useSource(...addresses: (string | null | undefined)[]) {
  const known = [...new Set(addresses.flatMap((address) => safeSource(address) ?? []))];
  const [place, setPlace] = useState(0);
  const hasFailed = place >= known.length;
  useEffect(() => {
    return hasFailed ? listenOnline(() => setPlace(0)) : undefined;
  }, [hasFailed]);
  const failed = hasFailed && <FileLink address={safeHref(known[0])} />;
  return { source: known[place], onError: () => setPlace(place + 1), failed };
}

/** Over what this browser can't show; another program may. */
const FileLink = ({ address }: { address: string | undefined }) =>
  address ? (
    <a class="btn small media-file" href={address} target="_blank" rel="noopener noreferrer">
      <Icon icon="external" size="s" /> {t("Open file")}
    </a>
  ) : null;

const getFileSize = ({ meta }: Attachment) =>
  (meta?.original ?? {}) as { width?: number; height?: number; duration?: number };

function OriginalImage({ media }: OriginalMediaProps) {
  const { url, remoteUrl, description, id, blurhash } = media;
  const [isLoaded, setLoaded] = useState(false);
  const { width, height } = getFileSize(media);
  const { source, onError, failed } = useSource(url, remoteUrl);
  const preview = safeSource(getPreview(media));
  return (
    <>
      <ZoomFrame disabled={!isLoaded}>
        <img
          src={source}
          alt={description ?? ""}
          width={width}
          height={height}
          loading="eager"
          decoding="sync"
          draggable={false}
          style={{
            viewTransitionName: toViewTransitionName(id || blurhash || url || ""),
            // The small picture stands in until the large one has come.
            ...(!isLoaded && preview && { backgroundImage: toCssUrl(preview) }),
          }}
          onLoad={() => setLoaded(true)}
          onError={onError}
        />
      </ZoomFrame>
      {failed}
    </>
  );
}

function OriginalLoop({ media }: OriginalMediaProps) {
  const isStill = matchMedia(REDUCED_MOTION).matches;
  const { url, remoteUrl, description } = media;
  const { width, height } = getFileSize(media);
  const { source, onError, failed } = useSource(url, remoteUrl);
  return (
    <>
      <ZoomFrame>
        <video
          src={source}
          onError={onError}
          poster={safeSource(getPreview(media))}
          width={width}
          height={height}
          preload="auto"
          autoPlay={!isStill}
          controls={isStill}
          muted
          loop
          playsInline
          aria-label={description ?? undefined}
          onDblClick={({ currentTarget: player }) =>
            void (player.paused ? player.play().catch(() => {}) : player.pause())
          }
          onTimeUpdate={showProgress}
        />
      </ZoomFrame>
      {failed}
    </>
  );
}

function OriginalVideo({ media, autoplay }: OriginalMediaProps) {
  const { url, remoteUrl, description } = media;
  const { width, height, duration = 0 } = getFileSize(media);
  const { source, onError, failed } = useSource(...(isStream(media) ? [remoteUrl] : [url, remoteUrl]));
  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: servers send none */}
      <video
        src={source}
        onError={onError}
        poster={safeSource(getPreview(media))}
        width={width}
        height={height}
        preload="auto"
        autoPlay={autoplay}
        loop={duration > 0 && duration < LOOP_SECONDS}
        playsInline
        controls
        aria-label={description ?? undefined}
      />
      {failed}
    </>
  );
}

function OriginalAudio({ media, autoplay }: OriginalMediaProps) {
  const { url, remoteUrl, description } = media;
  const { source, onError, failed } = useSource(remoteUrl, url);
  const poster = safeSource(getPreview(media));
  const player = poster ? (
    // biome-ignore lint/a11y/useMediaCaption: nobody sends captions for sounds
    <video
      src={source && `${source}#t=0.1`}
      onError={onError}
      poster={poster}
      preload="metadata"
      controls
      controlsList="nofullscreen"
      autoPlay={autoplay}
      playsInline
      aria-label={description ?? undefined}
    />
  ) : (
    // biome-ignore lint/a11y/useMediaCaption: nobody sends captions for sounds
    <audio
      src={source}
      onError={onError}
      preload="none"
      controls
      autoPlay={autoplay}
      aria-label={description ?? undefined}
    />
  );
  return (
    <>
      {player}
      {failed}
    </>
  );
}
