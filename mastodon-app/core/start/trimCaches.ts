import "./idle.ts";

const MAX_ENTRIES = 50;
/** Nothing opens without a network when files of the client itself are missing. */
const SPARED = ["icons", "assets"];
const RETRY_MS = 10_000;
const TRIM_INTERVAL_MS = 3_600_000;

/** Keeps what the service worker stores small: every hour, or as soon after that as nobody touches the page. */
export function startCacheTrims(): void {
  if (!("serviceWorker" in navigator) || !("caches" in globalThis)) return;
  const run = async () => {
    const isDone = await trimCaches().catch(() => false);
    setTimeout(run, isDone ? TRIM_INTERVAL_MS : RETRY_MS);
  };
  setTimeout(run, RETRY_MS);
}

/** Leaves the first 50 entries of each cache but those that the client itself needs. Tells whether it came to that. */
export async function trimCaches(): Promise<boolean> {
  if (!globalThis.__IDLE__) return false;
  for (const name of await caches.keys()) {
    if (SPARED.includes(name)) continue;
    const cache = await caches.open(name);
    for (const request of (await cache.keys()).slice(MAX_ENTRIES)) await cache.delete(request);
  }
  return true;
}
