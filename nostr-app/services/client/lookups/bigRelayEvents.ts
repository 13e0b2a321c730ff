import type { NostrEvent } from "nostr-tools/core";
import { RelayList as RelayListKind } from "nostr-tools/kinds";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import { parseRelayList, type RelayList } from "../../events/relayList.ts";
import { isValidPubkey } from "../../events/userIds.ts";
import { getDefaultRelayUrls } from "../../relays/relayUrls.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { afterFirstNotes } from "../../util/firstNotes.ts";
import { createLoader } from "../../util/loader.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import type { Subscriptions } from "../subscriptions.ts";
import { REPLACEABLE_CACHE_SIZE } from "./eventCache.ts";
import { lookUp } from "./lookUp.ts";
import { getReplaceableKey, type ReplaceableKey, toCoordinate } from "./replaceableKeys.ts";

/** How long others' notes, and answers to them, wait for a relay list that may not exist. */
export const READING_TIME_LIMIT_MS = 3000;
/** People move to other relays while a page is open for days. */
export const RELAY_LIST_FRESH_FOR_MS = 60 * 60_000;
const GATHER_FOR_MS = 50;
const MAX_BATCH_SIZE = 500;

type AuthorKey = Omit<ReplaceableKey, "d">;

export interface BigRelayEventsDeps extends Pick<Subscriptions, "subscribe"> {
  database: Pick<
    IndexedDbService,
    "getManyReplaceableEvents" | "putReplaceableEvent" | "putNullReplaceableEvent"
  >;
  isOnionFilteredOut: () => boolean;
}

/**
 * Profiles and relay lists, which the default relays have of everybody. What is stored answers at once and is
 * refreshed behind the scenes.
 */
export function createBigRelayEvents({ subscribe, database, isOnionFilteredOut }: BigRelayEventsDeps) {
  /** Fails for what no relay has answered; null means that a relay has said that there is none. */
  function replaceableEventFromBigRelaysBatchLoadFn(
    keys: readonly AuthorKey[],
  ): Promise<NostrEvent | null>[] {
    const events = new Map<string, Promise<NostrEvent | null>>();
    // Keys come from strangers' tags too, and relays refuse a question as a whole for one that is none.
    const askable = keys.filter(({ pubkey }) => isValidPubkey(pubkey));
    for (const kind of new Set(askable.map((key) => key.kind))) {
      const authors = [...new Set(askable.filter((key) => key.kind === kind).map(({ pubkey }) => pubkey))];
      const found = lookUp(subscribe, {
        urls: getDefaultRelayUrls(),
        filters: [{ authors, kinds: [kind] }],
        keys: authors.map((pubkey) => toCoordinate({ pubkey, kind })),
        getKey: (event) => toCoordinate(getReplaceableKey(event)),
        onfound: (event) => fireAndForget(() => database.putReplaceableEvent(event)),
      });
      for (const [key, event] of found) events.set(key, event);
    }
    return keys.map(async ({ pubkey, kind }) => {
      const lookup = events.get(toCoordinate({ pubkey, kind }));
      if (!lookup) return null;
      const event = await lookup;
      if (!event) fireAndForget(() => database.putNullReplaceableEvent(pubkey, kind));
      return event;
    });
  }

  const replaceableEventFromBigRelaysDataloader = createLoader({
    loadEach: replaceableEventFromBigRelaysBatchLoadFn,
    cacheSize: REPLACEABLE_CACHE_SIZE,
    getFreshTimeMs: ({ kind }) =>
      kind === RelayListKind ? RELAY_LIST_FRESH_FOR_MS : Number.POSITIVE_INFINITY,
    getCacheKey: toCoordinate,
    gatherFor: GATHER_FOR_MS,
    maxBatchSize: MAX_BATCH_SIZE,
  });

  /** One entry for each public key: the event, null for none, or undefined when no relay answered in time. */
  async function fetchReplaceableEventsFromBigRelays(
    pubkeys: string[],
    kind: number,
    timeLimitMs?: number,
  ): Promise<(NostrEvent | null | undefined)[]> {
    const stored = await database.getManyReplaceableEvents(pubkeys, kind);
    return Promise.all(
      pubkeys.map((pubkey, index) => {
        const load = () => replaceableEventFromBigRelaysDataloader.load({ pubkey, kind });
        const event = stored[index];
        if (event === undefined) return withTimeLimit(load(), timeLimitMs).catch(() => undefined);
        fireAndForget(() => afterFirstNotes().then(load));
        return event;
      }),
    );
  }

  const parse = (event: NostrEvent | null | undefined) => parseRelayList(event, isOnionFilteredOut());

  async function fetchRelayLists(pubkeys: string[], timeLimitMs?: number): Promise<RelayList[]> {
    const events = await fetchReplaceableEventsFromBigRelays(pubkeys, RelayListKind, timeLimitMs);
    return events.map(parse);
  }

  /** What is stored counts only where no relay has told of a list within the last hour, and none does so in time. */
  async function fetchNewestRelayLists(pubkeys: string[]): Promise<RelayList[]> {
    const stored = await database.getManyReplaceableEvents(pubkeys, RelayListKind);
    // Many people have none, and that they still have none only the slowest relay could tell.
    const asked = pubkeys.filter((_, index) => stored[index] !== null);
    const answers = asked.map((pubkey) =>
      replaceableEventFromBigRelaysDataloader.load({ pubkey, kind: RelayListKind }),
    );
    await withTimeLimit(Promise.allSettled(answers), READING_TIME_LIMIT_MS).catch(() => {});
    return fetchRelayLists(pubkeys, 0);
  }

  /** Stores the event and gives the newest version, which may be another one. */
  async function updateReplaceableEventFromBigRelaysCache(event: NostrEvent): Promise<NostrEvent> {
    const stored = await database.putReplaceableEvent(event);
    if (stored.id === event.id) replaceableEventFromBigRelaysDataloader.replace(event, event);
    return stored;
  }

  return {
    replaceableEventFromBigRelaysDataloader,
    fetchReplaceableEventsFromBigRelays,
    updateReplaceableEventFromBigRelaysCache,

    /**
     * Who has no relay list gets the default relays, and so does one whose list takes longer than `timeLimitMs`. To
     * write to one's own relays the true list is needed.
     */
    fetchRelayLists,
    fetchNewestRelayLists,
    async fetchRelayList(pubkey: string, timeLimitMs?: number): Promise<RelayList> {
      const [relayList = parseRelayList(null)] = await fetchRelayLists([pubkey], timeLimitMs);
      return relayList;
    },
    updateRelayListCache: updateReplaceableEventFromBigRelaysCache,
    /** Asks the relays even though they were asked before. */
    async forceUpdateRelayListEvent(pubkey: string): Promise<void> {
      await Promise.allSettled(replaceableEventFromBigRelaysBatchLoadFn([{ pubkey, kind: RelayListKind }]));
    },
  };
}
export type BigRelayEvents = ReturnType<typeof createBigRelayEvents>;
