import { mediaManager, reportPlayback } from "../mediaManager.ts";
import { type EmbeddedPlayer, YoutubePlayerState } from "../medium.ts";

export type PlayerCommand = "playVideo" | "pauseVideo" | "stopVideo" | "destroy" | "mute" | "unMute";

/** What a player in a frame tells of itself. */
export interface PlayerReport {
  isReady?: boolean;
  state?: number | undefined;
  isMuted?: boolean | undefined;
  /** Seconds from the beginning. */
  time?: number | undefined;
  /** The number of a fault. */
  error?: unknown;
}

/** The messages that a player and its page send each other. */
export interface PlayerProtocol {
  /** Of the page in the frame. */
  origin: string;
  /** Presents this page to the player, which may not listen yet. */
  greeting?: unknown;
  /** Asks a player that is ready for its news. */
  subscriptions?: unknown[];
  createCommand: (command: PlayerCommand) => unknown;
  /** Nothing for messages that are none of the player's. */
  readReport: (data: unknown) => PlayerReport | undefined;
}

const GREETING_INTERVAL_MS = 500;

interface FramePlayerOptions {
  frame: HTMLIFrameElement;
  protocol: PlayerProtocol;
  /** Whether the user wants films without sound now. */
  isMuteWanted: () => boolean;
  onMutedChange: (isMuted: boolean) => void;
  onStateChange: (player: EmbeddedPlayer) => void;
  /** Tells where to go on another time. */
  onTimeChange: (seconds: number) => void;
}

/** Drives a player in a frame, and lets it take part in who may play. */
export function createFramePlayer(options: FramePlayerOptions) {
  const { frame, protocol, isMuteWanted, onMutedChange, onStateChange, onTimeChange } = options;
  const ends = new AbortController();
  let state: number = YoutubePlayerState.UNSTARTED;
  let isMuted = isMuteWanted();
  let isReady = false;

  const post = (message: unknown) => frame.contentWindow?.postMessage(message, protocol.origin);
  const send = (command: PlayerCommand) => post(protocol.createCommand(command));
  const player: EmbeddedPlayer = {
    playVideo: () => send("playVideo"),
    pauseVideo: () => send("pauseVideo"),
    stopVideo: () => send("stopVideo"),
    destroy: () => send("destroy"),
    mute: () => send("mute"),
    unMute: () => send("unMute"),
    isMuted: () => isMuted,
    getPlayerState: () => state,
    getCurrentTime: () => 0,
    getDuration: () => 0,
    getFrame: () => frame,
  };

  const greet = () => protocol.greeting !== undefined && post(protocol.greeting);
  const greetings = setInterval(greet, GREETING_INTERVAL_MS);
  frame.addEventListener("load", greet, { signal: ends.signal });
  greet();

  function changeState(next: number) {
    state = next;
    const isKnown = [YoutubePlayerState.PLAYING, YoutubePlayerState.PAUSED, YoutubePlayerState.ENDED].some(
      (known) => known === next,
    );
    if (isKnown) reportPlayback(player);
    if (next === YoutubePlayerState.ENDED) onTimeChange(0);
    onStateChange(player);
  }

  function handleReady() {
    clearInterval(greetings);
    isReady = true;
    for (const subscription of protocol.subscriptions ?? []) post(subscription);
    send(isMuteWanted() ? "mute" : "unMute");
  }

  function handleMessage({ origin, source, data }: MessageEvent<unknown>) {
    if (origin !== protocol.origin || source !== frame.contentWindow) return;
    const report = protocol.readReport(data);
    if (!report) return;
    if (report.isReady) handleReady();
    if (report.state !== undefined) changeState(report.state);
    const isUnderWay = state === YoutubePlayerState.PLAYING || state === YoutubePlayerState.PAUSED;
    if (report.time !== undefined && isUnderWay) onTimeChange(report.time);
    if (report.isMuted !== undefined && report.isMuted !== isMuted) {
      isMuted = report.isMuted;
      if (isMuted !== isMuteWanted()) onMutedChange(isMuted);
    }
    if ("error" in report) console.error("YouTube player error", report.error);
  }
  window.addEventListener("message", handleMessage, { signal: ends.signal });

  return {
    player,

    /** Follows the user's wish, which another film may have changed. */
    setMuted(isWanted: boolean): void {
      if (isReady && isWanted !== isMuted) send(isWanted ? "mute" : "unMute");
    },

    /** For a box that has left the view. */
    pause(): void {
      const isPlaying = state === YoutubePlayerState.PLAYING || state === YoutubePlayerState.BUFFERING;
      if (isReady && isPlaying) mediaManager.pause(player);
    },

    close(): void {
      ends.abort();
      clearInterval(greetings);
      mediaManager.registerPaused(player);
      send("destroy");
    },
  };
}

export type FramePlayer = ReturnType<typeof createFramePlayer>;
