import { CDN_URL, NETWORK_CDN_URL } from "../config.ts";

/** The image kinds that the image CDN serves. */
export const CDN_PREFIXES = [
  "avatar",
  "avatar_thumbnail",
  "banner",
  "feed_thumbnail",
  "feed_fullsize",
] as const;
export type CdnPrefix = (typeof CDN_PREFIXES)[number];

export function buildCdnUrl(prefix: CdnPrefix, did: string, cid: string): string {
  if (!CDN_PREFIXES.includes(prefix)) throw new Error(`Invalid CDN prefix: ${prefix}`);
  return `${CDN_URL}/img/${prefix}/plain/${did}/${cid}@jpeg`;
}

/** The same image on another CDN; addresses that `from` doesn't serve stay as they are. */
export function moveToCdn(url: string, from: string, to: string): string {
  if (from === to || !url || !URL.canParse(url)) return url;
  const address = new URL(url);
  if (address.hostname !== new URL(from).hostname) return url;
  return `${new URL(to).origin}${address.pathname}${address.search}${address.hash}`;
}

/** Addresses in the app view's answers name the network's own CDN; this client may be set to use another. */
export function cdnImageUrl(url: string): string {
  return moveToCdn(url, NETWORK_CDN_URL, CDN_URL);
}

export function avatarThumbnailUrl(avatarUrl: string | null | undefined): string {
  if (!avatarUrl) {
    console.warn("avatarUrl is null");
    return "";
  }
  return avatarUrl.replace("/img/avatar/plain/", "/img/avatar_thumbnail/plain/");
}
