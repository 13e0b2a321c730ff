import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { Contacts, Mutelist, RelayList as RelayListKind, Report } from "nostr-tools/kinds";
import { AdditionalKind } from "../constants/kinds.ts";
import { isReplaceableKind, parseCoordinate } from "../events/coordinates.ts";
import { listWriteRelays, type RelayList } from "../events/relayList.ts";
import { getFirstTagValue } from "../events/tags.ts";
import { isValidPubkey } from "../events/userIds.ts";
import { dedupeRelayUrls, getDefaultRelayUrls, getSearchRelayUrls } from "../relays/relayUrls.ts";
import { isSafariBrowser } from "../util/browser.ts";
import { type BigRelayEvents, READING_TIME_LIMIT_MS } from "./lookups/bigRelayEvents.ts";
import type { SeenEvents } from "./seenEvents.ts";

/** Relays to ask, and what. */
export interface SubRequest {
  urls: string[];
  filter: Filter;
}

export interface TargetRelayOptions {
  /** Only these, unless the list is empty. */
  specifiedRelayUrls?: string[];
  additionalRelayUrls?: string[];
  /** For an event whose author has no relays of its own. */
  skipAuthorRelayLookup?: boolean;
}

const RELAYS_PER_USER = 5;
const WRITE_RELAYS_PER_AUTHOR = 4;

/** These name people without being meant for them. */
const KINDS_FOR_NOBODY: readonly number[] = [Contacts, Mutelist, AdditionalKind.PINNED_USERS];
/** Others look for these where everybody looks. */
const KINDS_FOR_ALL: readonly number[] = [
  RelayListKind,
  Contacts,
  AdditionalKind.FAVORITE_RELAYS,
  AdditionalKind.BLOSSOM_SERVER_LIST,
  AdditionalKind.RELAY_REVIEW,
  AdditionalKind.DM_RELAYS,
];

function getAddressedPubkeys({ tags }: NostrEvent): string[] {
  const pubkeys = tags.map(([name, value = "", , marker, author = ""]) => {
    if (name === "p" || name === "P") return value;
    if (marker !== "root") return "";
    if (name === "e") return author;
    return name === "a" ? parseCoordinate(value).pubkey : "";
  });
  return [...new Set(pubkeys)].filter(isValidPubkey);
}

function isForAll(event: NostrEvent): boolean {
  const isOnWebPage = event.kind === AdditionalKind.COMMENT && getFirstTagValue(event, "I") !== undefined;
  return KINDS_FOR_ALL.includes(event.kind) || isOnWebPage;
}

/**
 * Leaves out relays that have few of the authors, when there are many relays and each of these authors is served twice
 * already.
 */
function pruneRelays(pubkeysByRelay: Map<string, Set<string>>): Set<string> {
  const kept = new Set<string>();
  const servedCounts = new Map<string, number>();
  const isServed = (pubkey: string) => (servedCounts.get(pubkey) ?? 0) >= 2;
  const bySize = [...pubkeysByRelay].sort(([, a], [, b]) => b.size - a.size);
  for (const [url, pubkeys] of bySize) {
    if (pubkeysByRelay.size > 10 && pubkeys.size < 10 && [...pubkeys].every(isServed)) continue;
    kept.add(url);
    for (const pubkey of pubkeys) servedCounts.set(pubkey, (servedCounts.get(pubkey) ?? 0) + 1);
  }
  return kept;
}

/** Asks each relay only for the authors who write there. The relay lists are those of the authors. */
export function groupByRelay(pubkeys: string[], relayLists: RelayList[]): SubRequest[] {
  const pubkeysByRelay = new Map<string, Set<string>>();
  for (const [index, pubkey] of pubkeys.entries()) {
    for (const url of relayLists[index]?.write.slice(0, WRITE_RELAYS_PER_AUTHOR) ?? []) {
      const relayPubkeys = pubkeysByRelay.get(url) ?? new Set();
      pubkeysByRelay.set(url, relayPubkeys.add(pubkey));
    }
  }
  const kept = pruneRelays(pubkeysByRelay);
  return [...pubkeysByRelay]
    .filter(([url]) => kept.has(url))
    .map(([url, authors]) => ({ urls: [url], filter: { authors: [...authors] } }));
}

export type RelayChoiceDeps = Pick<
  BigRelayEvents,
  "fetchRelayLists" | "fetchNewestRelayLists" | "fetchRelayList"
> &
  Pick<SeenEvents, "getSeenEventRelayUrls">;

/** People are read where they write, and written to where they read. */
export function createRelayChoice({
  fetchRelayLists,
  fetchNewestRelayLists,
  fetchRelayList,
  getSeenEventRelayUrls,
}: RelayChoiceDeps) {
  const listRelays = (relayLists: RelayList[], purpose: "read" | "write"): string[] =>
    dedupeRelayUrls(...relayLists.map((relayList) => relayList[purpose].slice(0, RELAYS_PER_USER)));
  const listRelaysOf = async (pubkeys: string[], purpose: "read" | "write") =>
    listRelays(await fetchRelayLists(pubkeys, READING_TIME_LIMIT_MS), purpose);

  return {
    /** Where to publish an event: first to the author's own relays, as there can be hundreds of others. */
    async determineTargetRelays(event: NostrEvent, options: TargetRelayOptions = {}): Promise<string[]> {
      const { specifiedRelayUrls = [], additionalRelayUrls = [], skipAuthorRelayLookup = false } = options;
      const reportedId = event.kind === Report ? getFirstTagValue(event, "e") : undefined;
      if (reportedId !== undefined) return getSeenEventRelayUrls(reportedId);
      if (specifiedRelayUrls.length > 0) return dedupeRelayUrls(specifiedRelayUrls);
      const addressedPubkeys = KINDS_FOR_NOBODY.includes(event.kind) ? [] : getAddressedPubkeys(event);
      const getOwnRelays = isReplaceableKind(event.kind) ? listWriteRelays : ({ write }: RelayList) => write;
      const urls = dedupeRelayUrls(
        additionalRelayUrls,
        skipAuthorRelayLookup ? [] : getOwnRelays(await fetchRelayList(event.pubkey)),
        // Whoever has moved to other relays reads nothing at the old ones.
        listRelays(await fetchNewestRelayLists(addressedPubkeys), "read"),
        isForAll(event) ? getDefaultRelayUrls() : [],
      );
      return urls.length > 0 ? urls : getDefaultRelayUrls();
    },

    /** Where to ask for what a filter describes. */
    async determineRelaysByFilter(filter: Filter): Promise<string[]> {
      if (filter.search) return getSearchRelayUrls();
      if (filter.authors?.length) return listRelaysOf(filter.authors, "write");
      if (filter["#p"]?.length) return listRelaysOf(filter["#p"], "read");
      return getDefaultRelayUrls();
    },

    /** Asks each relay only for the authors who write there. */
    async generateSubRequestsForPubkeys(pubkeys: string[], ownPubkey?: string): Promise<SubRequest[]> {
      if (isSafariBrowser()) {
        const read = ownPubkey ? (await fetchRelayList(ownPubkey, READING_TIME_LIMIT_MS)).read : [];
        const urls = ownPubkey
          ? dedupeRelayUrls(RELAYS_PER_USER, read, getDefaultRelayUrls())
          : getDefaultRelayUrls();
        return [{ urls, filter: { authors: pubkeys } }];
      }
      return groupByRelay(pubkeys, await fetchRelayLists(pubkeys, READING_TIME_LIMIT_MS));
    },
  };
}
