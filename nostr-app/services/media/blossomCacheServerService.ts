import { BLOSSOM_CACHE_PROBE_TIMEOUT } from "../constants/limits.ts";
import type { LocalStorageService } from "../settings/localStorageService.ts";
import { findBlobHash, findExtension } from "./blobUrls.ts";

type Settings = Pick<
  LocalStorageService,
  | "getBlossomCacheServerUrl"
  | "setBlossomCacheServerUrl"
  | "getBlossomCacheServerEnabled"
  | "setBlossomCacheServerEnabled"
>;

const parse = (url: string) => (URL.canParse(url) ? new URL(url) : undefined);

/** Sends pictures through a cache that the user runs on the same machine, while it answers. */
export function createBlossomCacheServerService(settings: Settings, fetchUrl: typeof fetch = fetch) {
  let reachable = false;

  async function probe(url = settings.getBlossomCacheServerUrl()): Promise<boolean> {
    const origin = parse(url)?.origin;
    if (!origin) return false;
    const signal = AbortSignal.timeout(BLOSSOM_CACHE_PROBE_TIMEOUT);
    try {
      await fetchUrl(`${origin}/`, { method: "HEAD", mode: "no-cors", cache: "no-store", signal });
      return true;
    } catch {
      return false;
    }
  }

  return {
    async init(): Promise<void> {
      if (settings.getBlossomCacheServerEnabled()) reachable = await probe();
    },

    /** False, and nothing stored, when no server answers there. */
    async enable(url: string): Promise<boolean> {
      if (!(await probe(url))) return false;
      reachable = true;
      settings.setBlossomCacheServerUrl(url);
      settings.setBlossomCacheServerEnabled(true);
      return true;
    },

    disable(): void {
      reachable = false;
      settings.setBlossomCacheServerEnabled(false);
    },

    probe,

    /** The file's address at the cache, which learns from it where to look. */
    rewriteUrl(mediaUrl: string, pubkey?: string): string | undefined {
      const server = parse(settings.getBlossomCacheServerUrl());
      const media = parse(mediaUrl);
      const hash = media && findBlobHash(media);
      if (!reachable || !settings.getBlossomCacheServerEnabled() || !server || !media || !hash)
        return undefined;
      if (media.origin === server.origin) return undefined;
      const url = new URL(`${server.origin}/${hash}${findExtension(media)}`);
      url.searchParams.set("xs", media.origin);
      if (pubkey) url.searchParams.set("as", pubkey);
      return url.href;
    },
  };
}

export type BlossomCacheServerService = ReturnType<typeof createBlossomCacheServerService>;
