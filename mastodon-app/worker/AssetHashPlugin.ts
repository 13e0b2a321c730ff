import type { WorkboxPlugin } from "workbox-core/types.js";

const HASHED_NAME = /^(.+?)-[\w-]{8,}\.(js|mjs|css)$/;

/** "composePage" of ".../composePage-0123456789.js"; nothing for files without a hash. */
export function getBaseName(address: string): string | undefined {
  const name = new URL(address, "http://localhost").pathname.split("/").pop() ?? "";
  return HASHED_NAME.exec(name)?.[1];
}

/** When the expiry component last stored an entry, by its own records. */
function readStoredAt(cacheName: string, address: string): Promise<number> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open("workbox-expiration");
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => {
      const database = opening.result;
      const finish = (storedAt: number) => {
        database.close();
        resolve(storedAt);
      };
      if (!database.objectStoreNames.contains("cache-entries")) return finish(Date.now());
      const request = database
        .transaction("cache-entries")
        .objectStore("cache-entries")
        .get(`${cacheName}|${address}`);
      request.onsuccess = () => finish(Number(request.result?.timestamp) || Date.now());
      request.onerror = () => finish(Date.now());
    };
  });
}

/** Keeps only the newest versions of each script and style sheet in a cache. */
export class AssetHashPlugin implements WorkboxPlugin {
  readonly #maxHashes: number;

  constructor({ maxHashes = 2 }: { maxHashes?: number } = {}) {
    this.#maxHashes = maxHashes;
  }

  cacheDidUpdate: WorkboxPlugin["cacheDidUpdate"] = async ({ cacheName, request }) => {
    // The page that asked doesn't wait for the tidying.
    void this.#tidy(cacheName, request.url).catch((error: unknown) => {
      console.error("[AssetHashPlugin] Error during cleanup:", error);
    });
  };

  async #tidy(cacheName: string, address: string): Promise<void> {
    const base = getBaseName(address);
    if (!base) return;
    const cache = await caches.open(cacheName);
    const versions = (await cache.keys()).filter(({ url }) => getBaseName(url) === base);
    if (versions.length <= this.#maxHashes) return;
    const dated = await Promise.all(
      versions.map(async (request) => ({
        request,
        storedAt: await readStoredAt(cacheName, request.url).catch((error: unknown) => {
          console.error("[AssetHashPlugin] Error reading timestamps from IndexedDB:", error);
          return Date.now();
        }),
      })),
    );
    dated.sort((a, b) => b.storedAt - a.storedAt);
    for (const { request } of dated.slice(this.#maxHashes)) {
      await cache.delete(request);
      console.log("[AssetHashPlugin] Deleted old hash:", request.url);
    }
  }
}
