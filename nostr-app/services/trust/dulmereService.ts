import type { NostrEvent } from "nostr-tools/core";
import { Metadata } from "nostr-tools/kinds";
import { DULMERE_SERVICE_URL } from "../constants/urls.ts";
import { type Profile, parseProfile } from "../events/profile.ts";
import { userIdToPubkey } from "../events/userIds.ts";
import { verifyEvent } from "../relays/signatures/signatureVerifier.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { createLoader } from "../util/loader.ts";
import { holdsPrivateKey } from "../util/privateKeys.ts";
import { type ProxiedFetchOptions, proxiedFetch } from "../util/proxiedFetch.ts";

const PUBKEYS_PER_REQUEST = 50;
const PERCENTILE_CACHE_SIZE = 5000;
const SEARCH_CACHE_SIZE = 100;
/** Somebody about whom nobody could be asked passes for trusted until then. */
const UNKNOWN_FOR_MS = 60_000;

interface DulmereDeps {
  /** Learns a profile that is known to be genuine. */
  updateProfileEventCache: (event: NostrEvent) => Promise<void>;
}

async function ask(path: string, options?: ProxiedFetchOptions): Promise<unknown> {
  const { ok, body } = await proxiedFetch(`${DULMERE_SERVICE_URL}${path}`, options);
  if (!ok) throw new Error(`The trust service refused ${path}`);
  return JSON.parse(body);
}

function readPercentile(entry: unknown): number {
  const { percentile }: { percentile?: unknown } = Object(entry);
  return typeof percentile === "number" ? percentile : 0;
}

/** The makers' service that finds people by name and tells how much they are trusted, from 0 to 100. */
export function createDulmereService({ updateProfileEventCache }: DulmereDeps) {
  async function fetchPercentiles(pubkeys: string[]): Promise<Map<string, unknown>> {
    const answer = await ask("/users", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ pubkeys }),
    });
    return new Map(Object.entries(Object(answer)));
  }

  const userPercentileDataLoader = createLoader<string, number | null>({
    loadEach(userIds) {
      const answer = fetchPercentiles(userIds.map((id) => userIdToPubkey(id)));
      return userIds.map(async (id) => {
        try {
          return readPercentile((await answer).get(userIdToPubkey(id)));
        } catch {
          setTimeout(() => userPercentileDataLoader.clear(id), UNKNOWN_FOR_MS);
          return null;
        }
      });
    },
    cacheSize: PERCENTILE_CACHE_SIZE,
    getCacheKey: (id) => userIdToPubkey(id),
    maxBatchSize: PUBKEYS_PER_REQUEST,
  });

  /** By query: everybody found so far, in the service's order. */
  const searchResultCache = new BoundedMap<string, Profile[]>({ maxSize: SEARCH_CACHE_SIZE });

  function takeProfile(result: unknown): Profile[] {
    const { event, percentile }: { event?: unknown; percentile?: unknown } = Object(result);
    // A forged profile would give somebody else's name to a stranger.
    if (!verifyEvent(event) || event.kind !== Metadata) return [];
    if (typeof percentile === "number" && !userPercentileDataLoader.has(event.pubkey)) {
      userPercentileDataLoader.replace(event.pubkey, percentile);
    }
    fireAndForget(() => updateProfileEventCache(event));
    return [parseProfile(event)];
  }

  /** People by name, the most trusted first; fewer than `limit` are all. Fails while the service can't be asked. */
  async function searchUsers(query: string, limit = 20, offset = 0): Promise<Profile[]> {
    if (holdsPrivateKey(query)) return [];
    const known = searchResultCache.get(query) ?? [];
    if (offset + limit <= known.length) return known.slice(offset, offset + limit);
    const parameters = new URLSearchParams({
      q: query,
      limit: String(limit),
      ...(offset > 0 && { offset: String(offset) }),
    });
    const results = await ask(`/search?${parameters}`);
    if (!Array.isArray(results)) return [];
    const profiles = results.flatMap(takeProfile);
    if (offset <= known.length) {
      searchResultCache.set(query, [...known.slice(0, offset), ...profiles]);
    }
    const forgedCount = results.length - profiles.length;
    if (forgedCount === 0 || profiles.length === 0 || results.length < limit) return profiles;
    return [...profiles, ...(await searchUsers(query, forgedCount, offset + limit))];
  }

  return {
    /** Gives null while the service can't be asked. */
    fetchUserPercentile: (pubkey: string): Promise<number | null> => userPercentileDataLoader.load(pubkey),
    searchUsers,
  };
}
export type DulmereService = ReturnType<typeof createDulmereService>;
