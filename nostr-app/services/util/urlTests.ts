import { isPracticeHost } from "./practiceNames.ts";

const IMAGE_EXTENSIONS = [".jpg", ".jpeg", ".png", ".gif", ".webp", ".heic", ".svg"];
const MEDIA_EXTENSIONS = [
  ".mp4",
  ".webm",
  ".ogg",
  ".mov",
  ".mp3",
  ".wav",
  ".flac",
  ".aac",
  ".m4a",
  ".opus",
  ".wma",
  ".3gp",
];

function parse(text: string): URL | undefined {
  return URL.canParse(text) ? new URL(text) : undefined;
}

export function isWebsocketUrl(text: string): boolean {
  return /^wss?:$/.test(parse(text)?.protocol ?? "");
}

/** The address as a link may carry it: only http and https, or none. */
export function toHttpUrl(text: string): string | null {
  const url = parse(text);
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}

export function isOnionUrl(text: string): boolean {
  return parse(text)?.hostname.endsWith(".onion") ?? false;
}

/** Others on the way can read and change what such an address brings. Onion hosts encrypt by themselves. */
export function isInsecureUrl(text: string): boolean {
  const url = parse(text);
  if (!url || url.hostname.endsWith(".onion") || isPracticeHost(url.hostname)) return false;
  return url.protocol === "ws:" || url.protocol === "http:";
}

/** An address for people to read: without its scheme and one "/" at the end. */
export function simplifyUrl(text: string): string {
  return text
    .replace("wss://", "")
    .replace("ws://", "")
    .replace("https://", "")
    .replace("http://", "")
    .replace(/\/$/, "");
}

function hasExtension(text: string, extensions: string[]): boolean {
  const address = text.toLowerCase();
  const endsWithOne = (part: string | null | undefined) =>
    extensions.some((extension) => part?.endsWith(extension));
  const url = parse(address);
  return endsWithOne(address) || endsWithOne(url?.pathname) || endsWithOne(url?.searchParams.get("filename"));
}

export function isImageUrl(text: string): boolean {
  return hasExtension(text, IMAGE_EXTENSIONS);
}

/** Films and sound. */
export function isMediaUrl(text: string): boolean {
  return hasExtension(text, MEDIA_EXTENSIONS);
}

/** Loose, as Lightning addresses have no stricter form. */
export function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}
