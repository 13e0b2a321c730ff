import type { Event } from "nostr-tools/core";
import type { Routes } from "../../shared/http.ts";
import type { PracticeRelay } from "../relays/relay.ts";
import { people } from "../seed/people.ts";
import { createKey, getPublicKey } from "../signing.ts";

/** How much people are trusted, and who is meant by a name; profiles are those of a relay that has them all. */
export function createTrustRoutes(relay: PracticeRelay): Routes {
  const percentiles = new Map(people.map(({ name, trust }) => [getPublicKey(createKey(name)), trust]));
  const getPercentile = (pubkey: string) => percentiles.get(pubkey) ?? 0;
  return {
    async "POST /users"({ readJson }) {
      const { pubkeys } = await readJson();
      const known = (Array.isArray(pubkeys) ? pubkeys : [])
        .filter((pubkey) => percentiles.has(pubkey))
        .slice(0, 50);
      return Object.fromEntries(known.map((pubkey) => [pubkey, { percentile: getPercentile(pubkey) }]));
    },
    "GET /search"({ query }) {
      const words = (query.get("q") ?? "").toLowerCase().split(/\s+/).filter(Boolean);
      const isMeant = ({ content }: Event) => words.every((word) => content.toLowerCase().includes(word));
      const offset = Number(query.get("offset") ?? 0);
      return relay.store
        .query([{ kinds: [0] }])
        .filter(isMeant)
        .map((event) => ({ event, percentile: getPercentile(event.pubkey) }))
        .sort((a, b) => b.percentile - a.percentile)
        .slice(offset, offset + Number(query.get("limit") ?? 20));
    },
  };
}
