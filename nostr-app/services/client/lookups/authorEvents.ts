import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { Contacts, isReplaceableKind as isReplaceableByAuthor, Pinlist } from "nostr-tools/kinds";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import { compareEvents } from "../../events/eventOrder.ts";
import { listWriteRelays } from "../../events/relayList.ts";
import { isValidPubkey } from "../../events/userIds.ts";
import { dedupeRelayUrls, getDefaultRelayUrls } from "../../relays/relayUrls.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { createLoader } from "../../util/loader.ts";
import type { Subscriptions } from "../subscriptions.ts";
import type { BigRelayEvents } from "./bigRelayEvents.ts";
import { REPLACEABLE_CACHE_SIZE } from "./eventCache.ts";
import { ignoreNoAnswer, lookUp, NoAnswerError, type Question } from "./lookUp.ts";
import { getReplaceableKey, type ReplaceableKey, toCoordinate } from "./replaceableKeys.ts";

const MAX_RELAYS = 5;
/** Nearly all that people write to: for who must not miss the newest version. */
const MAX_RELAYS_WHEN_THOROUGH = 20;
/** Hundreds of people's lists are asked for in turn, and relays that ration questions would answer nothing else. */
const FOLLOW_LISTS_PER_QUESTION = 50;

export interface AuthorEventsDeps
  extends Pick<Subscriptions, "subscribe">,
    Pick<BigRelayEvents, "fetchRelayList"> {
  database: Pick<IndexedDbService, "getReplaceableEvent" | "putReplaceableEvent" | "putNullReplaceableEvent">;
}

function createFilter(pubkey: string, kind: number, keys: ReplaceableKey[]): Filter {
  const identifiers = keys.map(({ d }) => d ?? "");
  // An event without an identifier has no tag that one could ask for.
  const hasIdentifiers = !isReplaceableByAuthor(kind) && !identifiers.includes("");
  return { authors: [pubkey], kinds: [kind], ...(hasIdentifiers && { "#d": identifiers }) };
}

/** Lists and other replaceable events, which the relays that their author writes to have. */
export function createAuthorEvents({ subscribe, fetchRelayList, database }: AuthorEventsDeps) {
  /** Fails for what no relay has answered. */
  async function askRelaysOfAuthor(
    pubkey: string,
    keys: ReplaceableKey[],
    {
      onfound,
      ...options
    }: Pick<Question, "onanswer" | "onfound" | "onversion" | "onend" | "isThorough" | "listening"> = {},
  ): Promise<Map<string, Promise<NostrEvent | null>>> {
    const relayList = await fetchRelayList(pubkey);
    const write = options.isThorough ? listWriteRelays(relayList) : relayList.write;
    return lookUp(subscribe, {
      urls: dedupeRelayUrls(
        options.isThorough ? MAX_RELAYS_WHEN_THOROUGH : MAX_RELAYS,
        write,
        getDefaultRelayUrls(),
      ),
      filters: Array.from(new Set(keys.map(({ kind }) => kind)), (kind) =>
        createFilter(
          pubkey,
          kind,
          keys.filter((key) => key.kind === kind),
        ),
      ),
      keys: keys.map(toCoordinate),
      getKey: (event) => toCoordinate(getReplaceableKey(event)),
      ...options,
      onfound: (event) => {
        onfound?.(event);
        // The notes that somebody has pinned are always asked for anew.
        if (event.kind !== Pinlist) fireAndForget(() => database.putReplaceableEvent(event));
      },
    });
  }

  /** The end of all questions about an author. */
  const questionEnds = new BoundedMap<string, Promise<unknown>>({ maxSize: 100 });

  function replaceableEventBatchLoadFn(keys: readonly ReplaceableKey[]): Promise<NostrEvent | null>[] {
    const answers = new Map(
      Array.from(new Set(keys.map(({ pubkey }) => pubkey)), (pubkey) => {
        let onend = () => {};
        const end = new Promise<void>((resolve) => {
          onend = resolve;
        });
        questionEnds.set(pubkey, Promise.all([questionEnds.get(pubkey), end]));
        const keysOfAuthor = keys.filter((key) => key.pubkey === pubkey);
        const asking = askRelaysOfAuthor(pubkey, keysOfAuthor, { onend });
        asking.catch(onend);
        return [pubkey, asking];
      }),
    );
    return keys.map(async (key) => {
      const event = (await (await answers.get(key.pubkey))?.get(toCoordinate(key))) ?? null;
      if (!event && key.kind !== Pinlist) {
        fireAndForget(() => database.putNullReplaceableEvent(key.pubkey, key.kind, key.d));
      }
      return event;
    });
  }

  const replaceableEventDataLoader = createLoader({
    loadEach: replaceableEventBatchLoadFn,
    cacheSize: REPLACEABLE_CACHE_SIZE,
    getCacheKey: toCoordinate,
  });

  /** Nearly everybody's list lies on the default relays. One alone is looked for where its author writes. */
  const sharedFollowListLoader = createLoader({
    loadEach(pubkeys: readonly string[]) {
      const authors = [...new Set(pubkeys)];
      if (authors.length === 1) return pubkeys.map(async () => null);
      const keys = pubkeys.map((pubkey) => toCoordinate({ pubkey, kind: Contacts }));
      const found = lookUp(subscribe, {
        urls: getDefaultRelayUrls(),
        filters: [{ authors, kinds: [Contacts] }],
        keys,
        getKey: (event) => toCoordinate(getReplaceableKey(event)),
        onfound: (event) => fireAndForget(() => database.putReplaceableEvent(event)),
      });
      return keys.map(async (key) => (await found.get(key)) ?? null);
    },
    getCacheKey: (pubkey) => pubkey,
    // What is stored is looked up first, and takes its time.
    gatherFor: 50,
    maxBatchSize: FOLLOW_LISTS_PER_QUESTION,
  });

  /**
   * What is stored answers at once, also a stored "none"; unless told otherwise the relays are asked behind the
   * scenes. With `isDatabaseSkipped` only relays count, and it fails when none answered.
   */
  async function fetchReplaceableEvent(
    pubkey: string,
    kind: number,
    d?: string,
    isUpdatedInBackground = true,
    isDatabaseSkipped = false,
  ): Promise<NostrEvent | null> {
    const key = { pubkey, kind, d };
    const stored = isDatabaseSkipped ? undefined : await database.getReplaceableEvent(pubkey, kind, d);
    if (stored !== undefined) {
      if (isUpdatedInBackground) fireAndForget(() => replaceableEventDataLoader.load(key));
      return stored;
    }
    if (kind === Contacts && !isUpdatedInBackground && !isDatabaseSkipped && isValidPubkey(pubkey)) {
      const shared = await sharedFollowListLoader.load(pubkey).catch(ignoreNoAnswer);
      if (shared) return shared;
    }
    replaceableEventDataLoader.clear(key);
    try {
      return await replaceableEventDataLoader.load(key);
    } catch (error) {
      if (isDatabaseSkipped || !(error instanceof NoAnswerError)) throw error;
      return null;
    }
  }

  return {
    askRelaysOfAuthor,
    fetchReplaceableEvent,

    /**
     * What is found counts before the slowest relays have answered. Resolves once they have, or are given up: a newer
     * version that only they had is stored then.
     */
    async awaitLateAnswers(pubkey: string): Promise<void> {
      await questionEnds.get(pubkey);
    },

    /**
     * For who says "there is none" to somebody: a stored event answers at once unless `isForced`, a stored "none" never
     * does, because it may be over. Fails when no relay answered and none is stored.
     */
    async findReplaceableEvent(pubkey: string, kind: number, isForced = false): Promise<NostrEvent | null> {
      const stored = await database.getReplaceableEvent(pubkey, kind);
      if (stored && !isForced) return fetchReplaceableEvent(pubkey, kind);
      try {
        const found = await fetchReplaceableEvent(pubkey, kind, undefined, true, true);
        return stored && !(found && compareEvents(found, stored) > 0) ? stored : found;
      } catch (error) {
        if (stored) return stored;
        throw error;
      }
    },

    /** Stores the event, and answers with it from now on when there is no newer one. */
    async updateReplaceableEventCache(event: NostrEvent): Promise<void> {
      const stored = await database.putReplaceableEvent(event);
      if (stored.id === event.id) replaceableEventDataLoader.replace(getReplaceableKey(event), event);
    },
  };
}
export type AuthorEvents = ReturnType<typeof createAuthorEvents>;
