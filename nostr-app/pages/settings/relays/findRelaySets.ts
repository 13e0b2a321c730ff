/*
 * Turns relay set events into a list to choose from, newest first. It walks the sorted events once
 * and remembers ids it has met, so the first event for an id decides and later ones are skipped.
 */
import type { NostrEvent } from "nostr-tools/core";
import { sortEventsNewestFirst } from "../../../services/events/eventOrder.ts";
import { buildATag } from "../../../services/events/tagBuilders.ts";
import { getDTagValue, getFirstTagValue, getTagValues } from "../../../services/events/tags.ts";
import type { RelaySet } from "../../../services/relays/relaySet.ts";
import { isWebsocketUrl, simplifyUrl } from "../../../services/util/urlTests.ts";

export interface FoundRelaySet {
  relaySet: RelaySet;
  event: NostrEvent;
}

/** The newest version of each relay set that has relays and isn't among the known ones. */
export function findRelaySets(events: NostrEvent[], knownIds: string[]): FoundRelaySet[] {
  // The empty string is in from the start, so events without an id are passed over like known
  // ones.
  const seenIds = new Set(["", ...knownIds]);
  return sortEventsNewestFirst(events).flatMap((event) => {
    const id = getDTagValue(event);
    if (seenIds.has(id)) return [];
    // Noted before the relays are looked at. If the newest version of a set has no websocket
    // relay, its older versions stay hidden too.
    seenIds.add(id);
    const relayUrls = getTagValues(event, "relay").filter(isWebsocketUrl);
    const [firstUrl, ...otherUrls] = relayUrls;
    if (firstUrl === undefined) return [];
    const name = getFirstTagValue(event, "title") || (otherUrls.length > 0 ? id : simplifyUrl(firstUrl));
    return [{ relaySet: { id, name, relayUrls, aTag: buildATag(event) }, event }];
  });
}
