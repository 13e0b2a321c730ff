import type { NostrEvent } from "nostr-tools/core";
import { buildATag } from "../events/tagBuilders.ts";
import { getDTagValue, getFirstTagValue, getTagValues } from "../events/tags.ts";
import { normalizeUrl } from "../util/url.ts";
import { isWebsocketUrl } from "../util/urlTests.ts";

/** Relays that a user reads together under one name. */
export interface RelaySet {
  id: string;
  name: string;
  relayUrls: string[];
  /** Names the published event; sets that lie only on this device have none. */
  aTag?: string[];
}

export function parseRelaySet(event: NostrEvent): RelaySet {
  const id = getDTagValue(event);
  return {
    id,
    name: getFirstTagValue(event, "title") || id,
    relayUrls: getTagValues(event, "relay").filter(isWebsocketUrl).map(normalizeUrl).filter(Boolean),
    aTag: buildATag(event),
  };
}
