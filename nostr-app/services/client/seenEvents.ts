import type { RelayHandle, RelaySource } from "../relays/relayTypes.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { isLocalNetworkUrl } from "../util/url.ts";

export const EXTERNAL_SEEN_ON_CACHE_SIZE = 10_000;

/** On which relays events were seen. */
export function createSeenEvents(pool: RelaySource) {
  /** Those who wait for an event, by its id. */
  const listeners = new Map<string, Set<(url: string) => void>>();
  /** Learnt from the database and from hints, not from the relays themselves. */
  const externalSeenOn = new BoundedMap<string, Set<string>>({ maxSize: EXTERNAL_SEEN_ON_CACHE_SIZE });

  function getSeenEventRelayUrls(id: string): string[] {
    const urls = pool.getSeenRelays(id).map(({ url }) => url);
    return [...new Set([...urls, ...(externalSeenOn.get(id) ?? [])])];
  }

  /** Addresses that others can use too. */
  function getEventHints(id: string): string[] {
    return getSeenEventRelayUrls(id).filter((url) => !isLocalNetworkUrl(url));
  }

  return {
    trackEventSeenOn(id: string, relay: RelayHandle): void {
      pool.trackEventSeen(id, relay);
      for (const listener of [...(listeners.get(id) ?? [])]) listener(relay.url);
    },
    /** Calls whenever a relay shows that it has the event. Returns what ends that. */
    listenSeen(id: string, listener: (url: string) => void): () => void {
      const others = listeners.get(id) ?? new Set();
      listeners.set(id, others.add(listener));
      return () => {
        others.delete(listener);
        if (others.size === 0) listeners.delete(id);
      };
    },
    trackEventExternalSeenOn(id: string, urls: string[]): void {
      externalSeenOn.set(id, new Set([...(externalSeenOn.get(id) ?? []), ...urls]));
    },
    getSeenEventRelays: (id: string) => pool.getSeenRelays(id),
    getSeenEventRelayUrls,
    getEventHints,
    getEventHint: (id: string) => getEventHints(id)[0] ?? "",
  };
}
export type SeenEvents = ReturnType<typeof createSeenEvents>;
