import {
  KLIPY_GIF_HOSTNAME,
  KLIPY_GIF_PROXY_HOSTNAME,
  TENOR_GIF_HOSTNAME,
  TENOR_GIF_PROXY_URL,
} from "../../core/config.ts";
import { isSafari } from "../../core/utils.ts";

type KlipyGif = { videoUri: string; aspectRatio: number } | { imageUri: string; aspectRatio: number };

const TENOR_GIF_MARK = "AAAAC";

function splitTenorPath(uri: string): { mediaId: string; fileName: string } | null {
  if (!URL.canParse(uri)) return null;
  const { hostname, pathname } = new URL(uri);
  const [, mediaId, fileName] = pathname.split("/");
  return hostname === TENOR_GIF_HOSTNAME && mediaId?.includes(TENOR_GIF_MARK) && fileName
    ? { mediaId, fileName }
    : null;
}

export const isTenorGifUrl = (uri: string): boolean => splitTenorPath(uri) !== null;

/** The proxy's video of a GIF: each vendor names its sizes and formats by marks in the address. */
export function getTenorGifPlayerUri(uri: string): string {
  const { mediaId, fileName } = splitTenorPath(uri) ?? { mediaId: "", fileName: "" };
  const [mark, ending] = isSafari() ? ["AAAP1", ".mp4"] : ["AAAP3", ".webm"];
  return `${TENOR_GIF_PROXY_URL}/${mediaId.replace(TENOR_GIF_MARK, mark)}/${fileName.replace(".gif", ending)}`;
}

export function parseKlipyGif(uri: string): KlipyGif | null {
  if (!URL.canParse(uri)) return null;
  const url = new URL(uri);
  if (url.hostname !== KLIPY_GIF_HOSTNAME || !url.pathname.startsWith("/ii/")) return null;
  const height = Number(url.searchParams.get("hh"));
  const width = Number(url.searchParams.get("ww"));
  if (!(height > 0 && width > 0)) return null;
  const aspectRatio = width / height;
  const format = isSafari() ? "mp4" : "webm";
  const variant = url.searchParams.get(format);
  url.host = KLIPY_GIF_PROXY_HOSTNAME;
  for (const name of ["hh", "ww", "mp4", "webm"]) url.searchParams.delete(name);
  if (variant) {
    // The name comes from a stranger's link; as one encoded segment it can't choose another path.
    const folder = url.pathname.slice(0, url.pathname.lastIndexOf("/") + 1);
    url.pathname = `${folder}${encodeURIComponent(variant)}.${format}`;
    return { videoUri: url.href, aspectRatio };
  }
  return url.pathname.toLowerCase().endsWith(".gif") ? { imageUri: url.href, aspectRatio } : null;
}

export const isGifUrl = (uri: string): boolean => isTenorGifUrl(uri) || parseKlipyGif(uri) !== null;
