import { BoundedMap } from "../util/boundedMap.ts";
import { isInsecureUrl } from "../util/urlTests.ts";
import { findBlobHash, findExtension } from "./blobUrls.ts";
import type { BlossomCacheServerService } from "./blossomCacheServerService.ts";

interface KnownPicture {
  pubkey: string | undefined;
  /** The newest candidate. */
  url: string;
  /** Host names that need not be tried again. */
  tried: Set<string>;
  /** The address that has loaded. */
  validUrl?: string | undefined;
  /** The search for the next candidate, while it runs. */
  search?: Promise<string | undefined> | undefined;
}

interface ResolverServices {
  cacheServer: Pick<BlossomCacheServerService, "rewriteUrl">;
  fetchBlossomServerList: (pubkey: string) => Promise<string[]>;
  isInsecureAllowed: () => boolean;
}

const findHost = (url: string) => (URL.canParse(url) ? new URL(url).hostname : "");

/** Knows under which address each picture loads, and where else it may lie when that fails. */
export function createImageUrlResolver({
  cacheServer,
  fetchBlossomServerList,
  isInsecureAllowed,
}: ResolverServices) {
  const pictures = new BoundedMap<string, KnownPicture>({ maxSize: 2000 });

  /** The same file at one of its author's own servers. */
  async function findCopy(media: URL, { pubkey, tried }: KnownPicture): Promise<string | undefined> {
    const hash = findBlobHash(media);
    if (!pubkey || !hash) return undefined;
    const servers = await fetchBlossomServerList(pubkey).catch((): string[] => []);
    for (const server of servers) {
      if (!URL.canParse(server)) {
        console.warn("Invalid Blossom server URL:", server);
        continue;
      }
      const url = new URL(server);
      if (tried.has(url.hostname) || (isInsecureUrl(server) && !isInsecureAllowed())) continue;
      tried.add(url.hostname);
      url.pathname = `/${hash}${findExtension(media)}`;
      return url.href;
    }
    return undefined;
  }

  async function findNext(mediaUrl: string, picture: KnownPicture): Promise<string | undefined> {
    if (!URL.canParse(mediaUrl)) {
      console.warn("Invalid image URL:", mediaUrl);
      return undefined;
    }
    const media = new URL(mediaUrl);
    if (picture.tried.has(media.hostname)) return findCopy(media, picture);
    picture.tried.add(media.hostname);
    return mediaUrl;
  }

  return {
    /** Remembers nothing. */
    peekValidUrl: (mediaUrl: string, pubkey: string): string =>
      pictures.get(mediaUrl)?.validUrl ?? cacheServer.rewriteUrl(mediaUrl, pubkey) ?? mediaUrl,

    getValidUrl(mediaUrl: string, pubkey: string): string {
      const known = pictures.get(mediaUrl);
      if (known) {
        known.pubkey ??= pubkey;
        return known.validUrl ?? known.url;
      }
      const url = cacheServer.rewriteUrl(mediaUrl, pubkey) ?? mediaUrl;
      pictures.set(mediaUrl, { pubkey, url, tried: new Set([findHost(url)]) });
      return url;
    },

    /**
     * What to load after `failedUrl`. All displays of one picture go through the same candidates; when none is left, the
     * picture is forgotten, and a later display starts anew.
     */
    async tryNextUrl(mediaUrl: string, failedUrl: string): Promise<string | undefined> {
      const picture = pictures.get(mediaUrl);
      if (!picture) return undefined;
      if (picture.search) return picture.search;
      const current = picture.validUrl ?? picture.url;
      if (current !== failedUrl) return current;

      picture.validUrl = undefined;
      picture.tried.add(findHost(failedUrl));
      picture.search = findNext(mediaUrl, picture);
      const next = await picture.search;
      picture.search = undefined;
      if (next) picture.url = next;
      else pictures.delete(mediaUrl);
      return next;
    },

    markAsSuccess(mediaUrl: string, loadedUrl: string): void {
      const known = pictures.get(mediaUrl);
      if (known) known.validUrl = loadedUrl;
      else {
        pictures.set(mediaUrl, { pubkey: undefined, url: loadedUrl, tried: new Set(), validUrl: loadedUrl });
      }
    },
  };
}

export type ImageUrlResolver = ReturnType<typeof createImageUrlResolver>;
