import { Relaysets } from "nostr-tools/kinds";
import { COMMUNITY_RELAY_SETS, COMMUNITY_RELAYS, IS_COMMUNITY_MODE } from "../../services/constants/urls.ts";
import { parseRelaySet, type RelaySet } from "../../services/relays/relaySet.ts";
import type { FeedInfo, FeedType } from "../../services/settings/feedInfo.ts";
import { clientService, localStorageService } from "../../services/singletons.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";
import type { SwitchFeedOptions } from "../contexts/FeedContext.ts";

export interface FeedChoice {
  feedInfo: FeedInfo;
  relayUrls: string[];
}

/** Whose choice it is. */
export interface Reader {
  pubkey: string | null;
  relaySets: RelaySet[];
}

async function findRelaySet(id: string | undefined, { pubkey, relaySets }: Reader) {
  if (IS_COMMUNITY_MODE) return COMMUNITY_RELAY_SETS.find((set) => set.id === id) ?? COMMUNITY_RELAY_SETS[0];
  if (!id || !pubkey) return undefined;
  const known = relaySets.find((set) => set.id === id);
  if (known) return known;
  // After a start the sets come one by one, and a browser that refuses its database has none of them.
  const event = await clientService.fetchReplaceableEvent(pubkey, Relaysets, id);
  return event ? parseRelaySet(event) : relaySets[0];
}

/** The feed that the options describe, or nothing when there is no such feed. */
export async function chooseFeed(
  feedType: FeedType,
  options: SwitchFeedOptions,
  reader: Reader,
): Promise<FeedChoice | undefined> {
  if (feedType === "relay") {
    const url = normalizeUrl(options.relay ?? "");
    return isWebsocketUrl(url) ? { feedInfo: { feedType, id: url }, relayUrls: [url] } : undefined;
  }
  if (feedType === "relays") {
    const set = await findRelaySet(options.activeRelaySetId ?? reader.relaySets[0]?.id, reader);
    return set && { feedInfo: { feedType, id: set.id, name: set.name }, relayUrls: set.relayUrls };
  }
  return options.pubkey ? { feedInfo: { feedType }, relayUrls: [] } : undefined;
}

/** What an account reads when it comes, until it chooses. */
export function getFirstFeed(pubkey: string | null): FeedInfo | undefined {
  const stored = pubkey ? localStorageService.getFeedInfo(pubkey) : undefined;
  if (stored) return stored;
  if (!IS_COMMUNITY_MODE) return pubkey ? { feedType: "following" } : undefined;
  const [relaySet] = COMMUNITY_RELAY_SETS;
  if (relaySet) return { feedType: "relays", id: relaySet.id };
  const [relay] = COMMUNITY_RELAYS;
  return relay ? { feedType: "relay", id: relay } : undefined;
}
