import type { RelayHandle, RelaySource } from "../relays/relayTypes.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { isLocalNetworkUrl } from "../util/url.ts";

export const EXTERNAL_SEEN_ON_CACHE_SIZE = 10_000;

/** On which relays events were seen. */
export function createSeenEvents(pool: RelaySource) {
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
    trackEventSeenOn: (id: string, relay: RelayHandle) => pool.trackEventSeen(id, relay),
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
