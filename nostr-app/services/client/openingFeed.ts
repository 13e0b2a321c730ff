import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilter } from "nostr-tools/filter";
import { Contacts, Mutelist, RelayList as RelayListKind } from "nostr-tools/kinds";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { sortEventsNewestFirst } from "../events/eventOrder.ts";
import { parseRelayList } from "../events/relayList.ts";
import { getPubkeysFromPTags } from "../events/tags.ts";
import { isEvent } from "../relays/signatures/signatureVerifier.ts";
import { type EarlyFeed, findCommonStart } from "../relays/sockets/earlyQuestions.ts";
import { isSafariBrowser } from "../util/browser.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { afterFirstNotes } from "../util/firstNotes.ts";
import type { ClientService } from "./clientService.ts";
import { groupByRelay, type SubRequest } from "./relayChoice.ts";
import { listAuthors, type StoredFeed } from "./storedFeed.ts";

/** What the followed people write, as far as it is known when the page begins. */
export interface OpeningFeed {
  pubkey: string;
  /** Never empty. */
  subRequests: SubRequest[];
  /** The newest first, without gaps. */
  notes: NostrEvent[];
  /** The user's own, when they aren't stored yet: whom they have muted comes before whom they follow. */
  ownLists: NostrEvent[];
}

/** Of the authors. Whoever has just followed many people waits until it is known where those write. */
const MAX_UNKNOWN_SHARE = 0.2;

/** Notes that can be in view at the start. */
export const FIRST_SCREEN = 10;
/** People whom each of them may name there. */
const MAX_NAMED = 5;

export interface OpeningFeedDeps {
  client: Pick<
    ClientService,
    "trackEventExternalSeenOn" | "addEventToCache" | "fetchRelayLists" | "readAheadProfiles"
  >;
  readStoredFeed: (pubkey: string) => Promise<StoredFeed>;
  database: Pick<IndexedDbService, "putReplaceableEvent" | "putRelayLists" | "putEvents">;
  isOnionFilteredOut: () => boolean;
  /** The kinds that the feed shows. */
  getKinds: () => number[];
  /** Gives the event when it is genuine. */
  check: (event: NostrEvent) => Promise<NostrEvent | undefined>;
}

/** The newest notes, down to where one is missing. */
function joinAnswers(answers: unknown[][]): NostrEvent[] {
  const lists = answers.map((answer) => answer.filter(isEvent));
  const since = findCommonStart(lists);
  const notes = new Map(lists.flat().map((event) => [event.id, event]));
  return sortEventsNewestFirst([...notes.values()].filter((event) => event.created_at >= since));
}

/** Whose names the first screen shows: those who have written or passed on its notes, and whom these name. */
const listFirstPeople = (notes: NostrEvent[]): string[] => [
  ...new Set(
    notes
      .slice(0, FIRST_SCREEN)
      .flatMap(({ pubkey, tags }) => [pubkey, ...getPubkeysFromPTags(tags).slice(0, MAX_NAMED)]),
  ),
];

/**
 * Looks up the feed with which the page begins while the code of its screens is still on its way: in the database, and
 * at the first visit among the answers to what the page itself has asked.
 */
export function createOpeningFeed(deps: OpeningFeedDeps) {
  const { client, readStoredFeed, database, isOnionFilteredOut, getKinds, check } = deps;
  let found: OpeningFeed | undefined;
  let finding: Promise<OpeningFeed | undefined> | undefined;

  async function checkAll(answers: unknown[], wanted: Filter): Promise<NostrEvent[]> {
    const events = answers.filter(isEvent).filter((event) => matchFilter(wanted, event));
    return (await Promise.all(events.map(check))).filter((event) => event !== undefined);
  }

  /** A page that is closed soon has all this for the next visit. */
  async function store(followList: NostrEvent, relayLists: NostrEvent[], notes: NostrEvent[]): Promise<void> {
    await Promise.all([
      database.putReplaceableEvent(followList),
      database.putRelayLists(relayLists),
      database.putEvents(notes.map((event) => ({ event, relays: [] }))),
    ]);
  }

  /** At a first visit there is only what relays have answered to the page itself. */
  async function readAnswers(
    pubkey: string,
    early: EarlyFeed,
  ): Promise<(StoredFeed & Pick<OpeningFeed, "ownLists">) | undefined> {
    const authors = listAuthors(pubkey, [early.followList].find(isEvent));
    const [[followList], muteLists, notes, relayLists] = await Promise.all([
      checkAll([early.followList], { authors: [pubkey], kinds: [Contacts] }),
      checkAll([early.muteList], { authors: [pubkey], kinds: [Mutelist] }),
      checkAll(joinAnswers(early.notes), { authors, kinds: getKinds() }),
      checkAll(early.relayLists, { authors, kinds: [RelayListKind] }),
    ]);
    if (!followList) return undefined;
    void afterFirstNotes().then(() => fireAndForget(() => store(followList, relayLists, notes)));
    return {
      ownLists: [...muteLists, followList],
      authors,
      relayLists: authors.map((author) => relayLists.find((event) => event.pubkey === author)),
      notes: notes.map((event) => ({ event, relays: [] })),
    };
  }

  async function find(pubkey: string): Promise<OpeningFeed | undefined> {
    // There one relay is asked for everybody.
    if (isSafariBrowser()) return undefined;
    const stored = await readStoredFeed(pubkey);
    const unknownCount = stored.relayLists.filter((event) => event === undefined).length;
    const areListsKnown = unknownCount <= stored.authors.length * MAX_UNKNOWN_SHARE;
    const early = areListsKnown && stored.notes.length > 0 ? undefined : await globalThis.earlyFeed;
    if (!early && !areListsKnown) return undefined;
    const feed = early ? await readAnswers(pubkey, early) : { ...stored, ownLists: [] };
    if (!feed || feed.authors.length === 1) return undefined;

    const { authors, relayLists, ownLists } = feed;
    for (const { event, relays } of feed.notes) {
      client.trackEventExternalSeenOn(event.id, relays);
      client.addEventToCache(event);
    }
    // Now, who has none is asked for where everybody writes; at the next visit it is known.
    if (relayLists.includes(undefined)) {
      void afterFirstNotes().then(() => fireAndForget(() => client.fetchRelayLists(authors)));
    }
    const parse = (event: NostrEvent | null | undefined) => parseRelayList(event, isOnionFilteredOut());
    const kinds = getKinds();
    const notes = feed.notes.map(({ event }) => event).filter(({ kind }) => kinds.includes(kind));
    if (!early) fireAndForget(() => client.readAheadProfiles(listFirstPeople(notes)));
    return { pubkey, subRequests: groupByRelay(authors, relayLists.map(parse)), notes, ownLists };
  }

  return {
    /** Begins to look, once. */
    begin(pubkey: string): void {
      finding ??= find(pubkey)
        .then((feed) => {
          if (finding) found = feed;
          return feed;
        })
        .catch((error: unknown) => {
          console.warn("[feed] nothing was found beforehand:", error);
          return undefined;
        });
    },
    /** The page has begun: whoever comes to the feed later reads it as it is then. */
    end(): void {
      found = finding = undefined;
    },
    /** What is there already. */
    get: (pubkey: string | null): OpeningFeed | undefined => (found?.pubkey === pubkey ? found : undefined),
    /** Waits for it, for ever when no relay answers; undefined when there is none for this user. */
    async find(pubkey: string): Promise<OpeningFeed | undefined> {
      const feed = await finding;
      return feed?.pubkey === pubkey ? feed : undefined;
    },
  };
}
