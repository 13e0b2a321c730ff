import type { NostrEvent } from "nostr-tools/core";
import { Relaysets } from "nostr-tools/kinds";
import { AdditionalKind } from "../../constants/kinds.ts";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import type { FavoriteRelays } from "../../database/records.ts";
import { sortEventsNewestFirst } from "../../events/eventOrder.ts";
import { getTagValues } from "../../events/tags.ts";
import { getDefaultRelayUrls } from "../../relays/relayUrls.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { normalizeUrl } from "../../util/url.ts";
import { isWebsocketUrl } from "../../util/urlTests.ts";
import type { EventLookups } from "../lookups/eventLookups.ts";
import type { UserLists } from "../lookups/userLists.ts";

const MAX_USERS = 10;

interface FavoriteRelaysDeps extends Pick<EventLookups, "fetchEvents">, Pick<UserLists, "fetchFollowings"> {
  database: Pick<IndexedDbService, "getFollowingFavoriteRelays" | "putFollowingFavoriteRelays">;
}

/** Of each author only the newest event of a kind counts. */
function countFavorites(events: NostrEvent[]): FavoriteRelays {
  const counted = new Set<string>();
  const pubkeysByUrl = new Map<string, Set<string>>();
  for (const event of sortEventsNewestFirst(events)) {
    const list = `${event.kind}:${event.pubkey}`;
    if (counted.has(list)) continue;
    counted.add(list);
    for (const url of getTagValues(event, "relay").filter(isWebsocketUrl).map(normalizeUrl)) {
      pubkeysByUrl.set(url, (pubkeysByUrl.get(url) ?? new Set()).add(event.pubkey));
    }
  }
  return Array.from(pubkeysByUrl, ([url, pubkeys]): FavoriteRelays[number] => [url, [...pubkeys]]).sort(
    ([, a], [, b]) => b.length - a.length,
  );
}

/** The relays that the people whom somebody follows like best. */
export function createFavoriteRelays({ fetchEvents, fetchFollowings, database }: FavoriteRelaysDeps) {
  async function computeFavorites(pubkey: string): Promise<FavoriteRelays | undefined> {
    const authors = await fetchFollowings(pubkey);
    if (authors.length === 0) return undefined;
    const kinds = [AdditionalKind.FAVORITE_RELAYS, Relaysets];
    const favorites = countFavorites(
      await fetchEvents(getDefaultRelayUrls(), { authors, kinds, limit: 1000 }),
    );
    // Nothing may also mean that nobody could be asked, so it replaces nothing.
    if (favorites.length === 0) return undefined;
    fireAndForget(() => database.putFollowingFavoriteRelays(pubkey, favorites));
    return favorites;
  }

  async function _fetchFollowingFavoriteRelays(pubkey: string): Promise<FavoriteRelays | undefined> {
    const stored = await database.getFollowingFavoriteRelays(pubkey);
    const computing = computeFavorites(pubkey);
    if (!stored) return computing;
    fireAndForget(() => computing);
    return stored;
  }

  const followingFavoriteRelaysCache = new BoundedMap<string, Promise<FavoriteRelays | undefined>>({
    maxSize: MAX_USERS,
  });

  function startFetching(pubkey: string): Promise<FavoriteRelays | undefined> {
    const fetching = _fetchFollowingFavoriteRelays(pubkey);
    followingFavoriteRelaysCache.set(pubkey, fetching);
    const forget = () => {
      if (followingFavoriteRelaysCache.get(pubkey) === fetching) followingFavoriteRelaysCache.delete(pubkey);
    };
    fetching.then((favorites) => favorites ?? forget(), forget);
    return fetching;
  }

  return {
    async fetchFollowingFavoriteRelays(pubkey: string): Promise<FavoriteRelays> {
      return (await (followingFavoriteRelaysCache.get(pubkey) ?? startFetching(pubkey))) ?? [];
    },
  };
}
