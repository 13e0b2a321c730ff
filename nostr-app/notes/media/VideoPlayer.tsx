/*
 * Shows a film with the browser's own controls, or a link when no address works. The outer
 * component holds the address, size and position, and the box below it is mounted anew for each
 * address, so a film that moves to another one goes on where it was. The box reports playback to
 * the media manager, plays films by themselves when the user's settings allow it, and pauses them
 * when they leave the view.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import type { ImetaInfo } from "../../services/events/imeta.ts";
import { isElementFullyInViewport } from "../../services/util/viewport.ts";
import { useImageUrl } from "../../ui/images/useImageUrl.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { notifyMediaInteraction } from "./mediaInteraction.ts";
import { mediaManager, reportPlayback } from "./mediaManager.ts";
import { useInView } from "./useInView.ts";
import { type KeptPosition, useKeptPosition } from "./useKeptPosition.ts";
import "./VideoPlayer.css";

/** Who scrolls past doesn't start every film on the way. */
const AUTOPLAY_AFTER_MS = 200;

interface VideoPlayerProps {
  src: string;
  /** The author, on whose servers a copy may lie. */
  pubkey?: string | undefined;
  className?: string | undefined;
  /** Known before the film loads. */
  dim?: ImetaInfo["dim"];
  /** What it shows, in its author's words. */
  alt?: string | undefined;
}

export function VideoPlayer(props: VideoPlayerProps) {
  // Another `src` starts afresh, with its own size and position.
  return <Video key={props.src} {...props} />;
}

function Video({ src, pubkey, className, dim, alt }: VideoPlayerProps) {
  const { url, error, handleError, markSuccess } = useImageUrl(src, pubkey);
  // Starts with the size the note tells, if any; the film's real one replaces it once known.
  const [ownSize, setOwnSize] = useState(dim);
  const position = useKeptPosition(src);

  function handleMetadata(video: HTMLVideoElement) {
    const { videoWidth: width, videoHeight: height } = video;
    // A file without a picture reports 0 by 0, which would give the box no usable proportions, so
    // the former size stays.
    if (width > 0 && height > 0) setOwnSize({ width, height });
    // A newly mounted element stands at 0, so it is sent to the kept place as soon as its metadata
    // is there.
    if (position.get() > 0) video.currentTime = position.get();
    markSuccess();
  }

  if (error || !url) return <ExternalLink url={src} justOpenLink />;
  return (
    <VideoBox
      key={url}
      url={url}
      position={position}
      size={ownSize}
      alt={alt}
      className={className}
      onMetadata={handleMetadata}
      onError={handleError}
    />
  );
}

interface VideoBoxProps {
  url: string;
  position: KeptPosition;
  size: ImetaInfo["dim"];
  alt: string | undefined;
  className: string | undefined;
  onMetadata: (video: HTMLVideoElement) => void;
  onError: () => void;
}

function VideoBox({ url, position, size, alt, className, onMetadata, onError }: VideoBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { autoplay, videoLoop } = useContentPolicy();
  // The setting is shared by all films: a change of volume in one writes its muted state here, and
  // the others take it over through their `muted` prop.
  const { muteMedia, updateMuteMedia } = useUserPreferences();

  const isWhollyInView = () => box.current !== null && isElementFullyInViewport(box.current);

  // Each report first calls off what the last one began, whichever way it goes. A film that comes
  // into view at 0 ms and leaves at 150 ms therefore never starts, as its timer would have fired
  // at 200 ms.
  function handleReport(isInView: boolean) {
    mediaManager.cancelAutoPlay(video.current);
    clearTimeout(timer.current);
    if (!isInView) {
      mediaManager.pause(video.current);
    } else if (autoplay) {
      timer.current = setTimeout(() => {
        // Being in view may mean only a part of the film, and the page may have moved during the
        // wait, so the whole box is measured again now. The manager gets the same check to ask for
        // itself.
        if (isWhollyInView()) mediaManager.autoPlay(video.current, isWhollyInView);
      }, AUTOPLAY_AFTER_MS);
    }
  }
  useInView(box, handleReport, autoplay);

  useEffect(() => {
    // Held here because the ref is already empty when the cleanup runs after unmounting.
    const element = video.current;
    return () => {
      clearTimeout(timer.current);
      mediaManager.cancelAutoPlay(element);
    };
  }, []);

  const handlePlayback = (event: SyntheticEvent<HTMLVideoElement>) => reportPlayback(event.currentTarget);

  // Using the film's controls must not count as a press on the card around it.
  function keepFromCard(event: SyntheticEvent) {
    notifyMediaInteraction();
    event.stopPropagation();
  }

  return (
    <div ref={box} className={joinClasses("video", className)} style={getBoxStyle(size)}>
      <video
        ref={video}
        src={url}
        aria-label={alt || undefined}
        controls
        playsInline
        preload="metadata"
        loop={videoLoop}
        muted={muteMedia}
        onLoadedMetadata={(event) => onMetadata(event.currentTarget)}
        onError={onError}
        onPlay={handlePlayback}
        onPause={handlePlayback}
        onEnded={(event) => {
          handlePlayback(event);
          // The last time update has kept the end; a later mount should begin at the start
          // instead. A looping film never fires this event.
          position.keep(0);
        }}
        onTimeUpdate={(event) => position.keep(event.currentTarget.currentTime)}
        onVolumeChange={(event) => updateMuteMedia(event.currentTarget.muted)}
        onPointerDown={keepFromCard}
        onTouchStart={keepFromCard}
        onClick={keepFromCard}
      />
    </div>
  );
}

/** Gives a film's place its proportions, 16 to 9 before more is known, and keeps it from getting too high. */
export function getBoxStyle({ width, height }: NonNullable<ImetaInfo["dim"]> = { width: 16, height: 9 }) {
  // Limiting the width limits the height too, since the proportions are fixed. A film of 64 by 32
  // may be twice as wide as `--video-height`, which makes it exactly that high; one of 9 by 16
  // gets 0.5625 times that width.
  return { aspectRatio: `${width} / ${height}`, maxWidth: `calc(var(--video-height) * ${width / height})` };
}
