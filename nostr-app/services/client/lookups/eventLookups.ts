import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { decode } from "nostr-tools/nip19";
import { MAX_RELAY_HINTS } from "../../constants/limits.ts";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import type { EventRecord } from "../../database/records.ts";
import { isReplaceableKind, makeCoordinate } from "../../events/coordinates.ts";
import { sortEventsNewestFirst } from "../../events/eventOrder.ts";
import { dedupeRelayUrls, excludeDefaultRelays, getDefaultRelayUrls } from "../../relays/relayUrls.ts";
import { sharedSignatureChecks } from "../../relays/signatures/signatureChecks.ts";
import { hasBeenSilentSince } from "../../relays/silence.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { createLoader } from "../../util/loader.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import type { SeenEvents } from "../seenEvents.ts";
import type { QueryHandlers, Subscriptions } from "../subscriptions.ts";
import type { BigRelayEvents } from "./bigRelayEvents.ts";
import { createEventCache } from "./eventCache.ts";
import { ignoreNoAnswer, lookUp } from "./lookUp.ts";
import { getReplaceableKey, toCoordinate } from "./replaceableKeys.ts";

export const EVENT_CACHE_SIZE = 10_000;
const GATHER_FOR_MS = 50;
/** Many relays give no more events than that for one question. */
const MAX_BATCH_SIZE = 500;
const RELAYS_PER_AUTHOR = 5;
/** What other relays don't have counts as missing for so long, when the one that its code names was silent. */
const MISSING_FOR_MS = 5 * 60_000;

/** Longer than one that is found waits for newer versions. */
const NEXT_PLACE_AFTER_MS = 2500;

const HEX_ID = /^[0-9a-f]{64}$/;
const COORDINATE = /^\d+:[0-9a-f]{64}:/;

export interface EventLookupDeps
  extends Pick<Subscriptions, "subscribe" | "query">,
    Pick<SeenEvents, "trackEventExternalSeenOn" | "getEventHints">,
    Pick<BigRelayEvents, "fetchRelayList"> {
  database: Pick<
    IndexedDbService,
    "getEventById" | "getEvents" | "getReplaceableEventByCoordinate" | "putEvents"
  >;
}

/** An event as a code names it. */
interface Pointer {
  filter: Filter;
  /** Its id, or the coordinate of a replaceable event. */
  key: string;
  author?: string | undefined;
  relays: string[];
}

function readPointer(id: string): Pointer {
  if (HEX_ID.test(id)) return { filter: { ids: [id] }, key: id, relays: [] };
  const { type, data } = decode(id);
  if (type === "note") return { filter: { ids: [data] }, key: data, relays: [] };
  if (type !== "nevent" && type !== "naddr") throw new Error("Invalid id");
  const relays = (data.relays ?? []).slice(0, MAX_RELAY_HINTS);
  if (type === "nevent") return { filter: { ids: [data.id] }, key: data.id, author: data.author, relays };
  const { kind, pubkey, identifier } = data;
  return {
    filter: { authors: [pubkey], kinds: [kind], limit: 1, ...(identifier && { "#d": [identifier] }) },
    key: makeCoordinate(kind, pubkey, identifier),
    author: pubkey,
    relays,
  };
}

export interface FetchEventsOptions extends QueryHandlers {
  /** Whether the events answer later lookups too. */
  cache?: boolean;
}

/** Asks one place after the other; the next one also when silent relays hold up those before. */
async function findFirst(places: (() => Promise<NostrEvent | undefined>)[]): Promise<NostrEvent | undefined> {
  const searches: Promise<NostrEvent>[] = [];
  for (const ask of places) {
    searches.push(ask().then((event) => event ?? Promise.reject(new Error("Not there"))));
    const event = await withTimeLimit(Promise.any(searches), NEXT_PLACE_AFTER_MS).catch(() => undefined);
    if (event) return event;
  }
  return Promise.any(searches).catch(() => undefined);
}

/** Finds events in memory, in the database and on relays. */
export function createEventLookups(deps: EventLookupDeps) {
  const { subscribe, query, trackEventExternalSeenOn, getEventHints, fetchRelayList, database } = deps;

  const eventDataLoader = createLoader<string, NostrEvent | undefined>({
    loadEach: (ids) => ids.map(_fetchEvent),
    cacheSize: EVENT_CACHE_SIZE,
    getCacheKey: (id) => id,
  });
  const { addEventToCache, getReplaeableEventFromCache } = createEventCache(eventDataLoader);

  function fetchEventsFromBigRelays(ids: readonly string[]): Promise<NostrEvent | null>[] {
    const distinctIds = [...new Set(ids)];
    const found = lookUp(subscribe, {
      urls: getDefaultRelayUrls(),
      filters: [{ ids: distinctIds, limit: distinctIds.length }],
      keys: distinctIds,
      getKey: ({ id }) => id,
      isFinal: true,
    });
    return ids.map(async (id) => (await found.get(id)) ?? null);
  }

  const fetchEventFromBigRelaysDataloader = createLoader({
    loadEach: fetchEventsFromBigRelays,
    getCacheKey: (id: string) => id,
    gatherFor: GATHER_FOR_MS,
    maxBatchSize: MAX_BATCH_SIZE,
  });

  /** The newest event that any of these relays has. `onanswer` tells whether one could be asked at all. */
  async function fetchEventFromRelays(
    urls: string[],
    filter: Filter,
    {
      accepts = () => true,
      onanswer,
    }: { accepts?: (event: NostrEvent) => boolean; onanswer?: () => void } = {},
  ): Promise<NostrEvent | undefined> {
    if (urls.length === 0) return undefined;
    const key = "event";
    const found = lookUp(subscribe, {
      urls,
      filters: [filter],
      keys: [key],
      getKey: (event) => (accepts(event) ? key : undefined),
      isByHint: true,
      isFinal: filter.ids !== undefined,
      onanswer,
    });
    return (await found.get(key)?.catch(ignoreNoAnswer)) ?? undefined;
  }

  async function fetchEventById(id: string, onanswer: () => void): Promise<NostrEvent | undefined> {
    const event = await fetchEventFromBigRelaysDataloader.load(id).catch(ignoreNoAnswer);
    if (event !== undefined) onanswer();
    return event ?? undefined;
  }

  async function _fetchEvent(id: string): Promise<NostrEvent | undefined> {
    const startMs = performance.now();
    const { filter, key, author, relays } = readPointer(id);
    let hasAnswer = false;
    const onanswer = () => {
      hasAnswer = true;
    };
    // Without an identifier relays answer with any event of that kind.
    const accepts = (found: NostrEvent) => found.id === key || toCoordinate(getReplaceableKey(found)) === key;
    const ask = (urls: string[]) => fetchEventFromRelays(urls, filter, { accepts, onanswer });
    const places = filter.ids
      ? [() => fetchEventById(key, onanswer), () => ask(excludeDefaultRelays(relays))]
      : [() => ask(relays.length > 0 ? dedupeRelayUrls(relays, getDefaultRelayUrls()) : [])];
    // The relays that a code names are often those of long ago.
    const askAuthorRelays = async (pubkey: string) => {
      const urls = (await fetchRelayList(pubkey)).write.slice(0, RELAYS_PER_AUTHOR);
      // For an id the default relays have been asked; each further question counts where they are rationed.
      return ask(filter.ids ? excludeDefaultRelays(urls) : urls);
    };
    if (author) places.push(() => askAuthorRelays(author));
    // What was written before the author moved to other relays is often only there.
    if (!filter.ids && relays.length === 0) places.push(() => ask(getDefaultRelayUrls()));
    const event = await findFirst(places);
    if (event) keep(event, id);
    // It may be there all the same: the next one who asks starts anew.
    else if (!hasAnswer) eventDataLoader.clear(id);
    else if (hasBeenSilentSince(startMs)) setTimeout(() => forgetMissing(id), MISSING_FOR_MS);
    return event;
  }

  async function forgetMissing(id: string): Promise<void> {
    if (eventDataLoader.has(id) && !(await eventDataLoader.load(id))) eventDataLoader.clear(id);
  }

  function keep(event: NostrEvent, askedId: string): void {
    if (event.id !== askedId) addEventToCache(event);
    if (isReplaceableKind(event.kind)) return;
    fireAndForget(() => database.putEvents([{ event, relays: getEventHints(event.id) }]));
  }

  function remember({ event, relays }: EventRecord): NostrEvent {
    trackEventExternalSeenOn(event.id, relays);
    addEventToCache(event);
    return event;
  }

  async function findNearby(id: string): Promise<NostrEvent | undefined> {
    const key = COORDINATE.test(id) ? id : readPointer(id).key;
    if (!HEX_ID.test(key)) {
      const cached = getReplaeableEventFromCache(key);
      if (cached) return cached;
      const event = await database.getReplaceableEventByCoordinate(key);
      if (event) addEventToCache(event);
      return event ?? undefined;
    }
    if (eventDataLoader.has(key)) return eventDataLoader.load(key);
    const record = await database.getEventById(key);
    return record && remember(record);
  }

  return {
    addEventToCache,
    getReplaeableEventFromCache,
    fetchEventFromRelays,

    /** Takes an id, the coordinate of a known event, or a note, nevent or naddr code. */
    async fetchEvent(id: string): Promise<NostrEvent | undefined> {
      return (await findNearby(id)) ?? eventDataLoader.load(id);
    },

    /** Whether relays have answered for what was looked for by this id or code. Otherwise it may be there all the same. */
    isAnswered: (id: string): boolean => eventDataLoader.has(id),

    /** All that these relays have, or the default relays when none are named. */
    async fetchEvents(
      urls: string[],
      filter: Filter | Filter[],
      { cache = false, ...handlers }: FetchEventsOptions = {},
    ): Promise<NostrEvent[]> {
      const events = await query(urls.length > 0 ? urls : getDefaultRelayUrls(), filter, handlers);
      if (cache) for (const event of events) addEventToCache(event);
      const [{ limit } = {}, ...others] = [filter].flat();
      return limit === undefined || others.length > 0
        ? events
        : sortEventsNewestFirst(events).slice(0, limit);
    },

    /** Events of the database, newest first. */
    async getEventsFromIndexed(filter: Filter): Promise<NostrEvent[]> {
      const events = (await database.getEvents(filter)).map(remember);
      await sharedSignatureChecks.checkRequests(events);
      return events;
    },
  };
}
export type EventLookups = ReturnType<typeof createEventLookups>;
