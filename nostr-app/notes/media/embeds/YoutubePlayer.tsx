/*
 * Shows a YouTube film in an iframe once useIsNear says its box is near, by one of two routes. On
 * the web the address of the embed page is built at once; under the desktop shell an origin is
 * asked for first. Both routes end in PlayerFrame, which creates the frame player in an effect,
 * hands it the mute preference and takes mute changes, state and time back. Only the web route
 * passes a kept position on, so only there a film resumes where it was left.
 */
import { memo, type Ref, useEffect, useMemo, useRef, useState } from "react";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useLatest } from "../../../providers/hooks/useLatest.ts";
import { config } from "../../../services/config.ts";
import { getDesktopBridge, isDesktopShell } from "../../../services/desktop/desktopBridge.ts";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { useIsNear } from "../../../ui/lists/useIsNear.ts";
import { isMediaPlaying } from "../medium.ts";
import { useInView } from "../useInView.ts";
import { type KeptPosition, useKeptPosition } from "../useKeptPosition.ts";
import { createFramePlayer, type FramePlayer, type PlayerProtocol } from "./framePlayer.ts";
import { createShimProtocol, createWebProtocol } from "./youtubeProtocols.ts";
import "./YoutubePlayer.css";

interface YoutubePlayerProps {
  videoId: string;
  isShort: boolean;
  className?: string | undefined;
}

/** A film of YouTube's, in the frame that this device has for it. */
export const YoutubePlayer = memo(function YoutubePlayer(props: YoutubePlayerProps) {
  // The routes need different hooks, so each is a component of its own. The choice has to stay the
  // same between renders, or React would throw the running frame away.
  const Player = isDesktopShell() ? YoutubeElectronPlayer : YoutubeWebPlayer;
  const box = useRef<HTMLDivElement>(null);
  const isNear = useIsNear(box);
  if (!isNear) return <PlayerBox ref={box} {...props} />;
  // A new videoId mounts a new player, because the query and the first mute setting are fixed in
  // state at mount.
  return <Player key={props.videoId} {...props} />;
});

/**
 * Takes up to nine base 36 digits after "0." and fills a short fraction up: 0.5 is "0.i" and gives
 * "i00000000".
 */
const createPlayerId = () => `yt-player-${Math.random().toString(36).slice(2, 11).padEnd(9, "0")}`;

function YoutubeWebPlayer({ videoId, ...look }: YoutubePlayerProps) {
  const { muteMedia } = useUserPreferences();
  const [protocol] = useState(() => createWebProtocol(createPlayerId()));
  const position = useKeptPosition(videoId);
  // Built once, since a query that followed the mute preference or the position would change `src`
  // and reload the frame. A position of 83.7 gives start=83; at 0 the parameter is left out.
  const [query] = useState(
    () =>
      new URLSearchParams({
        enablejsapi: "1",
        origin: location.origin,
        playsinline: "1",
        mute: muteMedia ? "1" : "0",
        ...(position.get() > 0 && { start: String(Math.floor(position.get())) }),
      }),
  );
  const src = `${config.youtubeEmbedOrigin}/embed/${encodeURIComponent(videoId)}?${query}`;
  return <PlayerFrame src={src} protocol={protocol} position={position} {...look} />;
}

/** Under the desktop shell the page has no origin that YouTube would accept: the shell serves a page that has one. */
function YoutubeElectronPlayer({ videoId, ...look }: YoutubePlayerProps) {
  const { muteMedia } = useUserPreferences();
  // Later changes reach the player as commands, so the address keeps the first value and the frame
  // isn't reloaded.
  const [isFirstMuted] = useState(muteMedia);
  const [origin, setOrigin] = useState<string>();
  // One protocol for each origin: a new object on each render would make PlayerFrame close its
  // player and create another.
  const protocol = useMemo(() => (origin ? createShimProtocol(origin) : undefined), [origin]);

  useEffect(() => {
    // The answer may come after the unmount and is then dropped.
    let isWanted = true;
    getDesktopBridge()
      ?.media.getShimOrigin()
      .then(
        (answer) => isWanted && setOrigin(answer),
        (error: unknown) => console.error("YouTube player error", error),
      );
    return () => {
      isWanted = false;
    };
  }, []);

  // The empty box also stays when there is no bridge or the request fails.
  if (!protocol) return <PlayerBox {...look} />;
  const query = new URLSearchParams({
    videoId,
    mute: isFirstMuted ? "1" : "0",
    parentOrigin: location.origin,
  });
  return <PlayerFrame src={`${protocol.origin}/yt-shim.html?${query}`} protocol={protocol} {...look} />;
}

type BoxLook = Omit<YoutubePlayerProps, "videoId">;

/**
 * `|| undefined` removes the attribute; React would write false out as data-short="false", which a
 * selector for the bare attribute still matches.
 */
const PlayerBox = ({ ref, isShort, className }: BoxLook & { ref?: Ref<HTMLDivElement> }) => (
  <div ref={ref} className={joinClasses("youtube", className)} data-short={isShort || undefined} />
);

interface PlayerFrameProps extends BoxLook {
  src: string;
  protocol: PlayerProtocol;
  /** For players that tell it. */
  position?: KeptPosition;
}

function PlayerFrame({ src, protocol, position, isShort, className }: PlayerFrameProps) {
  const { muteMedia, updateMuteMedia } = useUserPreferences();
  const box = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);
  const player = useRef<FramePlayer>(undefined);
  const [isPlaying, setIsPlaying] = useState(false);
  // The player's callbacks outlive the render that made them, so they read through getters instead
  // of holding old values.
  const getPreferences = useLatest({ muteMedia, updateMuteMedia });
  const getPosition = useLatest(position);

  useEffect(() => {
    if (!frame.current) return;
    const current = createFramePlayer({
      frame: frame.current,
      protocol,
      isMuteWanted: () => getPreferences().muteMedia,
      onMutedChange: (isMuted) => getPreferences().updateMuteMedia(isMuted),
      onStateChange: (changed) => setIsPlaying(isMediaPlaying(changed)),
      onTimeChange: (seconds) => getPosition()?.keep(seconds),
    });
    player.current = current;
    return () => current.close();
  }, [protocol, getPreferences, getPosition]);

  // Must come after the effect that creates the player, so that the ref is filled on mount. Before
  // the player is ready the call does nothing; the wish is then sent once it is.
  useEffect(() => player.current?.setMuted(muteMedia), [muteMedia]);

  useInView(box, (isInView) => {
    if (!isInView) player.current?.pause();
  });

  // A list gives up what is far away, but not what plays: it asks again when something pauses.
  useEffect(() => {
    // The event doesn't bubble, so an ancestor hears it only in the capture phase. It also goes
    // out on mount, as isPlaying begins as false.
    if (!isPlaying) box.current?.dispatchEvent(new Event("pause"));
  }, [isPlaying]);

  return (
    <div
      ref={box}
      className={joinClasses("youtube", className)}
      data-short={isShort || undefined}
      data-playing={isPlaying || undefined}
    >
      <iframe
        ref={frame}
        src={src}
        title="YouTube video player"
        sandbox="allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-presentation"
        allow="autoplay; encrypted-media; picture-in-picture; fullscreen"
        // YouTube plays only for pages that say who they are.
        referrerPolicy="strict-origin-when-cross-origin"
      />
    </div>
  );
}
