/*
 * Translates the frame player's commands and reports into two message formats: JSON text for
 * YouTube's embed page and plain objects for the desktop shell's page. Each factory returns a
 * protocol that writes commands and narrows unknown incoming data to a report, or to undefined for
 * messages it doesn't recognise. Values of the wrong type become undefined, which the frame player
 * takes as no news.
 */
import { config } from "../../../services/config.ts";
import type { PlayerCommand, PlayerProtocol, PlayerReport } from "./framePlayer.ts";

const readNumber = (value: unknown) => (typeof value === "number" ? value : undefined);
const readBoolean = (value: unknown) => (typeof value === "boolean" ? value : undefined);

/**
 * Accepts JSON text and objects alike; broken JSON, null and primitives give undefined. An array
 * passes as an object with index keys and fails later, for want of an `event` or `source`.
 */
function readObject(data: unknown): Record<string, unknown> | undefined {
  try {
    const value: unknown = typeof data === "string" ? JSON.parse(data) : data;
    return typeof value === "object" && value !== null ? { ...value } : undefined;
  } catch {
    return undefined;
  }
}

function readWebReport(event: unknown, info: unknown): PlayerReport | undefined {
  switch (event) {
    case "initialDelivery":
    case "infoDelivery": {
      // A delivery may hold only some fields: with currentTime 720.5 alone, state and isMuted stay
      // undefined.
      const { playerState, muted, currentTime } = readObject(info) ?? {};
      return {
        state: readNumber(playerState),
        isMuted: readBoolean(muted),
        time: readNumber(currentTime),
      };
    }
    case "onReady":
      return { isReady: true };
    case "onStateChange":
      return { state: readNumber(info) };
    case "onError":
      // The frame player looks for the key itself, so the fault is logged even when `info` is
      // undefined.
      return { error: info };
    default:
      return undefined;
  }
}

/** How YouTube's own page for foreign sites speaks. `id` tells the players of this page apart. */
export function createWebProtocol(id: string): PlayerProtocol {
  const createCall = (func: string, ...args: string[]) =>
    JSON.stringify({ event: "command", func, args, id });
  return {
    origin: config.youtubeEmbedOrigin,
    greeting: JSON.stringify({ event: "listening", id }),
    subscriptions: [
      createCall("addEventListener", "onStateChange"),
      createCall("addEventListener", "onError"),
    ],
    createCommand: (command) => createCall(command),
    readReport(data) {
      const message = readObject(data);
      // A message without an id is accepted; only a different id is turned away.
      if (!message || (message.id !== undefined && message.id !== id)) return undefined;
      return readWebReport(message.event, message.info);
    },
  };
}

const SHIM_COMMANDS: Record<PlayerCommand, string> = {
  playVideo: "play",
  pauseVideo: "pause",
  stopVideo: "stop",
  destroy: "destroy",
  mute: "mute",
  unMute: "unmute",
};

/** How the desktop shell's page around a player speaks. */
export function createShimProtocol(origin: string): PlayerProtocol {
  return {
    origin,
    createCommand: (command) => ({ source: "yt-host", type: SHIM_COMMANDS[command] }),
    readReport(data) {
      // A state message that names no state counts as -1, unstarted.
      const { source, type, state = -1, muted, code } = readObject(data) ?? {};
      if (source !== "yt-shim") return undefined;
      if (type === "ready") return { isReady: true };
      if (type === "state") return { state: readNumber(state) };
      if (type === "muted") return { isMuted: readBoolean(muted) };
      return type === "error" ? { error: code } : undefined;
    },
  };
}
