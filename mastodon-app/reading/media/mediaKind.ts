import type { mastodon } from "masto";
import { parseURL } from "../../core/util/domain.ts";

export type Attachment = mastodon.v1.MediaAttachment;
export type MediaKind = "image" | "video" | "audio";

const VIDEO_FILE = /\.(mp4|m4r|m4v|mov|webm)$/i;
const AUDIO_FILE = /\.(mp3|ogg|wav|m4a|m4p|m4b)$/i;
const HLS_TYPES = ["application/vnd.apple.mpegurl", "application/x-mpegURL", "audio/mpegurl"];

function canPlayHLS(): boolean {
  try {
    const video = document.createElement("video");
    return HLS_TYPES.some((type) => video.canPlayType(type) !== "");
  } catch {
    return false;
  }
}

export const supportsNativeHLS = canPlayHLS();

const getPath = (address: string | null | undefined) => parseURL(address ?? "")?.pathname ?? "";

/** A server without a preview sends a picture that says so. */
export const getPreview = ({ previewUrl }: Attachment) =>
  previewUrl && !/no-preview\./i.test(previewUrl) ? previewUrl : undefined;

export const isStream = ({ remoteUrl }: Attachment) =>
  supportsNativeHLS && /\.m3u8$/i.test(getPath(remoteUrl));

export const isVideoFile = (address: string | null | undefined) => VIDEO_FILE.test(getPath(address));

/**
 * Some servers don't say what a file is; its name does, or for a preview that of its picture. Nothing for what can't be
 * shown.
 */
export function getMediaKind(media: Attachment, isPreview = true): MediaKind | undefined {
  const { type, remoteUrl, previewRemoteUrl, url } = media;
  if (type === "image") return "image";
  if (type === "gifv" || type === "video" || isStream(media)) return "video";
  if (type === "audio") return "audio";
  const path = getPath((isPreview && previewRemoteUrl) || remoteUrl || url);
  if (VIDEO_FILE.test(path)) return "video";
  if (AUDIO_FILE.test(path)) return "audio";
  return getPreview(media) ? "image" : undefined;
}

const GIF_SECONDS = 31;

/** A short film without sound, which plays where it stands */
export const isShortLoop = ({ type, meta }: Attachment): boolean =>
  type === "gifv" && ((meta?.original as { duration?: number } | undefined)?.duration ?? 0) < GIF_SECONDS;

const pad = (value: number) => String(value).padStart(2, "0");

/** "1:05" or "1:02:05"; nothing for files without a length. */
export function formatDuration(seconds: number | null | undefined): string | undefined {
  if (!seconds) return undefined;
  const whole = Math.round(seconds);
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const rest = pad(whole % 60);
  return hours > 0 ? `${hours}:${pad(minutes)}:${rest}` : `${minutes}:${rest}`;
}

/** Too long to stand under a picture. */
export function isLongDescription(text: string | null | undefined): boolean {
  if (!text) return false;
  return text.length > 140 || (text.trim().match(/[\r\n]/g)?.length ?? 0) >= 2;
}

/** A name that style sheets accept. */
export function toViewTransitionName(text: string): string {
  const name = text.replace(/[^A-Za-z0-9_-]/g, "-");
  return /^[\d-]/.test(name) ? `vt-${name}` : name;
}
