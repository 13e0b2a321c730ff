/*
 * Plays one sound behind the client's own controls. The outer layer settles which address to use
 * and what to show when none works, while an inner component owns the audio element for a single
 * address and is mounted anew when that address changes. The kept position and the memory of
 * whether the sound was playing live above that inner part, so playback can go on at another
 * address. Presses go to the media manager; the element's own events then update what the controls
 * show.
 */
import { useAtomValue } from "jotai";
import { Minimize2, Pause, Play, X } from "lucide-react";
import {
  type ReactNode,
  type RefObject,
  Suspense,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useImageUrl } from "../../ui/images/useImageUrl.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { lazyPart } from "../../ui/navigation/lazyPart.tsx";
import { ExternalLink } from "../inline/ExternalLink.tsx";
import { formatDuration } from "./formatDuration.ts";
import { notifyMediaInteraction } from "./mediaInteraction.ts";
import { hasMiniPlayerAtom, mediaManager, reportPlayback } from "./mediaManager.ts";
import { isMediaPlaying } from "./medium.ts";
import { useInView } from "./useInView.ts";
import { type KeptPosition, useKeptPosition } from "./useKeptPosition.ts";
import "../../ui/controls/Slider.css";
import "./AudioPlayer.css";

/**
 * Loaded on demand; an empty span with the class "slider" stands in its place until the code has
 * arrived.
 */
const Slider = lazyPart(async () => (await import("../../ui/controls/Slider.tsx")).Slider);

/** The sound follows the slider only once it rests. */
const SEEK_AFTER_MS = 300;
/**
 * Gives the slider a range above zero while the length is unknown, since `duration ||
 * UNKNOWN_DURATION` falls through on 0.
 */
const UNKNOWN_DURATION = 100;

/** Where the slider stands while it moves; `onRest` gets the place where it stays. */
function useSeek(onRest: (seconds: number) => void) {
  // Undefined means that nobody is seeking, and the slider follows the playback again.
  const [target, setTarget] = useState<number>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, a pending seek could still fire after the player has gone.
  useEffect(() => () => clearTimeout(timer.current), []);

  function seek(seconds: number) {
    setTarget(seconds);
    clearTimeout(timer.current);
    // Every move restarts the wait: drags to 10, 12 and 15 in quick succession call `onRest` once,
    // with 15.
    timer.current = setTimeout(() => {
      // Both state changes land in one render, so the slider doesn't jump back to the old place
      // between them.
      setTarget(undefined);
      onRest(seconds);
    }, SEEK_AFTER_MS);
  }
  return { target, seek };
}

interface PlayerButtonProps {
  label: string;
  className?: string;
  onPress: () => void;
  children: ReactNode;
}

const PlayerButton = ({ label, className, onPress, children }: PlayerButtonProps) => (
  <button
    type="button"
    className={joinClasses("audio-button", className)}
    aria-label={label}
    title={label}
    onClick={onPress}
  >
    {children}
  </button>
);

interface AudioPlayerProps {
  src: string;
  /** The author, on whose servers a copy may lie. */
  pubkey?: string | undefined;
  /**
   * Counts for the first start only; after a failure, what was going on before decides.
   */
  autoPlay?: boolean;
  /** In seconds. */
  startTime?: number;
  /** The small player that stays while people browse on. */
  isMinimized?: boolean;
  className?: string | undefined;
}

export function AudioPlayer(props: AudioPlayerProps) {
  // Another `src` gets a fresh player, so neither the position shown nor the memory of a failure
  // carries over from the last sound.
  return <Audio key={props.src} {...props} />;
}

function Audio({
  src,
  pubkey,
  autoPlay = false,
  startTime = 0,
  isMinimized = false,
  className,
}: AudioPlayerProps) {
  const t = useMessages();
  const box = useRef<HTMLDivElement>(null);
  const audio = useRef<HTMLAudioElement>(null);
  const { url, error, handleError, markSuccess } = useImageUrl(src, pubkey);
  const position = useKeptPosition(src, startTime);
  /** Whether the sound was to be heard when an address failed; undefined before that. */
  const [wasPlaying, setWasPlaying] = useState<boolean>();
  const hasMiniPlayer = useAtomValue(hasMiniPlayerAtom);
  const isFailed = error || !url;

  // Leaving the view pauses the sound, but coming back doesn't resume it: a report of true does
  // nothing.
  const handleReport = (isInView: boolean) => !isInView && mediaManager.pause(audio.current);
  useInView(box, handleReport, isFailed);

  // Runs whenever a sound mounts. The first time `wasPlaying` is undefined and `autoPlay` decides.
  // After a failure, true means the new address takes over the playback, and false leaves it
  // paused, even if `autoPlay` is set.
  function handleStart(element: HTMLAudioElement) {
    if (wasPlaying === undefined && autoPlay) void mediaManager.play(element);
    // By now something else may play.
    if (wasPlaying) mediaManager.autoPlay(element, () => false);
  }
  function handleFailure({ paused }: HTMLAudioElement) {
    // Has to be read now, from the element that failed: a new address or the link replaces it, and
    // its state goes with it.
    setWasPlaying(!paused);
    void handleError();
  }

  // The small player gets a button that closes it. The full one gets a button that hands the sound
  // over at its current second, or at 0 without an element, and only where a small player exists.
  const end = isMinimized ? (
    <PlayerButton label={t("Close")} onPress={() => mediaManager.stopAudioBackground()}>
      <X aria-hidden />
    </PlayerButton>
  ) : (
    hasMiniPlayer && (
      <PlayerButton
        label={t("Keep playing while browsing")}
        onPress={() => mediaManager.playAudioBackground(src, audio.current?.currentTime ?? 0, pubkey)}
      >
        <Minimize2 aria-hidden />
      </PlayerButton>
    )
  );
  // The small player keeps its box even when it fails, as a bare link would leave people no button
  // to close it with.
  if (isFailed && !isMinimized) return <ExternalLink url={src} justOpenLink />;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps presses from the card around it
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      ref={box}
      className={joinClasses("audio", className)}
      data-minimized={isMinimized || undefined}
      onPointerDown={notifyMediaInteraction}
      onClick={(event) => event.stopPropagation()}
    >
      {isFailed ? (
        <ExternalLink url={src} className="audio-link" />
      ) : (
        <Sound
          key={url}
          audio={audio}
          url={url}
          kept={position}
          onStart={handleStart}
          onMetadata={markSuccess}
          onFailure={handleFailure}
        />
      )}
      {end}
    </div>
  );
}

interface SoundProps {
  /**
   * Belongs to the component above, whose buttons and view reports need the element too.
   */
  audio: RefObject<HTMLAudioElement | null>;
  url: string;
  kept: KeptPosition;
  onStart: (audio: HTMLAudioElement) => void;
  onMetadata: () => void;
  onFailure: (audio: HTMLAudioElement) => void;
}

/** The sound at one address, and what drives it. */
function Sound({ audio, url, kept, onStart, onMetadata, onFailure }: SoundProps) {
  const t = useMessages();
  const [position, setPosition] = useState(kept.get);
  const [duration, setDuration] = useState(0);
  const [isPlaying, setIsPlaying] = useState(false);

  // Writes to both places: the kept position serves the next mount, the state serves the display.
  function moveTo(seconds: number) {
    kept.keep(seconds);
    setPosition(seconds);
  }
  // With no element there, the place is still kept, and the next start picks it up.
  const { target, seek } = useSeek((seconds) => {
    if (audio.current) audio.current.currentTime = seconds;
    moveTo(seconds);
  });
  // The target wins while the slider moves. If the sound is at 12 and the slider is dragged to 40,
  // it shows 40, although time updates keep changing `position` underneath.
  const shownPosition = target ?? position;

  // As an effect event it sees the latest props without being a dependency. `onStart` is a new
  // function on each render, and an effect depending on it would pause and restart the sound each
  // time. The position is set first, so that playback begins there.
  const start = useEffectEvent((element: HTMLAudioElement) => {
    if (kept.get() > 0) element.currentTime = kept.get();
    onStart(element);
  });
  useEffect(() => {
    // The cleanup needs this very element: by the time it runs, the shared ref is empty or already
    // holds the next address's element.
    const element = audio.current;
    if (!element) return;
    start(element);
    return () => mediaManager.pause(element);
  }, [audio]);

  function handlePlayback({ currentTarget }: SyntheticEvent<HTMLAudioElement>) {
    // Taken from the element and not from the press, so a pause that comes from elsewhere, such as
    // the media manager, shows on the button too.
    setIsPlaying(isMediaPlaying(currentTarget));
    reportPlayback(currentTarget);
  }
  // Serves both the first metadata and later changes of the length, so `onMetadata` may be called
  // more than once for one sound.
  function handleMetadata({ currentTarget }: SyntheticEvent<HTMLAudioElement>) {
    // Recordings that were never finished, and live ones, have no end.
    setDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0);
    onMetadata();
  }

  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: strangers' recordings bring none */}
      <audio
        ref={audio}
        src={url}
        preload="metadata"
        onTimeUpdate={(event) => moveTo(event.currentTarget.currentTime)}
        onLoadedMetadata={handleMetadata}
        onDurationChange={handleMetadata}
        onPlay={handlePlayback}
        onPause={handlePlayback}
        onEnded={(event) => {
          handlePlayback(event);
          // Time updates have kept the end as the position. Without this, the next mount would
          // start there and have nothing left to play.
          kept.keep(0);
        }}
        onError={(event) => onFailure(event.currentTarget)}
      />
      <PlayerButton
        label={isPlaying ? t("Pause") : t("Play")}
        className="audio-toggle"
        onPress={() =>
          isPlaying ? mediaManager.pause(audio.current) : void mediaManager.play(audio.current)
        }
      >
        {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
      </PlayerButton>
      <Suspense fallback={<span className="slider" />}>
        <Slider
          hideThumb
          enableHoverAnimation
          aria-label={t("Position")}
          value={[shownPosition]}
          max={duration || UNKNOWN_DURATION}
          step={1}
          onValueChange={([seconds = 0]) => seek(seconds)}
        />
      </Suspense>
      <span className="audio-time">{formatDuration(Math.max(0, duration - shownPosition))}</span>
    </>
  );
}
