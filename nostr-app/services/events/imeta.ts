import { base64 } from "@scure/base";
import { isBlurhashValid } from "blurhash";
import type { NostrEvent } from "nostr-tools/core";

/** What is known of a picture or film before it loads. */
export interface ImetaInfo {
  url: string;
  /** The author, on whose media servers a copy may lie. */
  pubkey?: string;
  thumbHash?: Uint8Array;
  blurHash?: string;
  dim?: { width: number; height: number };
  /** What it shows, in its author's words. */
  alt?: string;
}

function decodeThumbHash(text: string): Uint8Array | undefined {
  try {
    return base64.decode(text);
  } catch {
    return undefined;
  }
}

/** No picture is so many times higher than wide, or wider than high; its place would be a line. */
const MAX_RATIO = 50;

function parseSize(text: string): ImetaInfo["dim"] {
  const [width = 0, height = 0] = text.split("x").map(Number);
  const isPossible = width > 0 && height > 0 && width <= height * MAX_RATIO && height <= width * MAX_RATIO;
  return isPossible && Number.isFinite(width * height) ? { width, height } : undefined;
}

export function parseImetaTag([name, ...entries]: string[], pubkey?: string): ImetaInfo | null {
  if (name !== "imeta") return null;
  const info: Omit<ImetaInfo, "url"> & { url?: string } = { pubkey };
  for (const entry of entries) {
    const [key, value = ""] = entry.split(" ");
    if (key === "url") info.url = value;
    if (key === "thumbhash") info.thumbHash = decodeThumbHash(value) ?? info.thumbHash;
    if (key === "blurhash" && isBlurhashValid(value).result) info.blurHash = value;
    if (key === "alt") info.alt = entry.slice("alt ".length).trim();
    if (key === "dim") info.dim = parseSize(value) ?? info.dim;
  }
  return info.url ? { ...info, url: info.url } : null;
}

export function getImetaInfosFromEvent({ tags, pubkey }: Pick<NostrEvent, "tags" | "pubkey">): ImetaInfo[] {
  return tags.flatMap((tag) => parseImetaTag(tag, pubkey) ?? []);
}
