import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilter } from "nostr-tools/filter";
import { Contacts, RelayList as RelayListKind } from "nostr-tools/kinds";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import { sortEventsNewestFirst } from "../events/eventOrder.ts";
import { parseRelayList, type RelayList } from "../events/relayList.ts";
import { getPubkeysFromPTags } from "../events/tags.ts";
import { isEvent } from "../relays/signatures/signatureVerifier.ts";
import { findCommonStart } from "../relays/sockets/earlyQuestions.ts";
import { isSafariBrowser } from "../util/browser.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { afterFirstNotes } from "../util/firstNotes.ts";
import type { ClientService } from "./clientService.ts";
import { groupByRelay, type SubRequest } from "./relayChoice.ts";

/** What the followed people write, as far as it is known when the page begins. */
export interface OpeningFeed {
  pubkey: string;
  /** Never empty. */
  subRequests: SubRequest[];
  /** The newest first, without gaps. */
  notes: NostrEvent[];
}

/** Some are replies or muted, and the first screen is to be full. */
const STORED_NOTE_COUNT = 40;

export interface OpeningFeedDeps {
  client: Pick<ClientService, "getEventsFromIndexed" | "addEventToCache" | "fetchRelayLists">;
  database: Pick<
    IndexedDbService,
    "getReplaceableEvent" | "getManyReplaceableEvents" | "putReplaceableEvent" | "putRelayLists" | "putEvents"
  >;
  isOnionFilteredOut: () => boolean;
  /** The kinds that the feed shows. */
  getKinds: () => number[];
  /** Gives the event when it is genuine. */
  check: (event: NostrEvent) => Promise<NostrEvent | undefined>;
}

/** The newest notes, down to where one is missing. */
function joinAnswers(answers: unknown[][], filter: Filter): NostrEvent[] {
  const lists = answers.map((answer) => answer.filter(isEvent));
  const wanted = { ...filter, since: findCommonStart(lists) };
  const notes = new Map(lists.flat().map((event) => [event.id, event]));
  return sortEventsNewestFirst([...notes.values()].filter((event) => matchFilter(wanted, event)));
}

/**
 * Looks up the feed with which the page begins while the code of its screens is still on its way: in the database, and
 * at the first visit among the answers to what the page itself has asked.
 */
export function createOpeningFeed(deps: OpeningFeedDeps) {
  const { client, database, isOnionFilteredOut, getKinds, check } = deps;
  let found: OpeningFeed | undefined;
  let finding: Promise<OpeningFeed | undefined> | undefined;

  async function checkAll(events: NostrEvent[]): Promise<NostrEvent[]> {
    return (await Promise.all(events.map(check))).filter((event) => event !== undefined);
  }

  /** A page that is closed soon has them for the next visit. */
  function keep(store: () => Promise<unknown>): void {
    void afterFirstNotes().then(() => fireAndForget(store));
  }

  async function findFollowings(pubkey: string): Promise<string[]> {
    const stored = await database.getReplaceableEvent(pubkey, Contacts);
    if (stored) return getPubkeysFromPTags(stored.tags);
    const wanted = { authors: [pubkey], kinds: [Contacts] };
    const answer = (await globalThis.earlyFeed)?.followList;
    const [followList] = await checkAll(
      [answer].filter(isEvent).filter((event) => matchFilter(wanted, event)),
    );
    if (followList) keep(() => database.putReplaceableEvent(followList));
    return getPubkeysFromPTags(followList?.tags ?? []);
  }

  /** Who has none is asked for where everybody writes. */
  async function findRelayLists(authors: string[]): Promise<RelayList[]> {
    let lists = await database.getManyReplaceableEvents(authors, RelayListKind);
    if (!lists.some(Boolean)) {
      const answers = ((await globalThis.earlyFeed)?.relayLists ?? []).filter(isEvent);
      const wanted = { authors, kinds: [RelayListKind] };
      const found = await checkAll(answers.filter((event) => matchFilter(wanted, event)));
      keep(() => database.putRelayLists(found));
      lists = authors.map((author) => found.find((event) => event.pubkey === author));
    }
    // For the next visit.
    if (lists.includes(undefined)) keep(() => client.fetchRelayLists(authors));
    return lists.map((event) => parseRelayList(event, isOnionFilteredOut()));
  }

  async function findNotes(authors: string[]): Promise<NostrEvent[]> {
    const filter = { authors, kinds: getKinds() };
    const stored = await client.getEventsFromIndexed({ ...filter, limit: STORED_NOTE_COUNT });
    if (stored.length > 0) return stored;
    const notes = await checkAll(joinAnswers((await globalThis.earlyFeed)?.notes ?? [], filter));
    for (const note of notes) client.addEventToCache(note);
    keep(() => database.putEvents(notes.map((event) => ({ event, relays: [] }))));
    return notes;
  }

  async function find(pubkey: string): Promise<OpeningFeed | undefined> {
    // There one relay is asked for everybody.
    if (isSafariBrowser()) return undefined;
    const followings = await findFollowings(pubkey);
    if (followings.length === 0) return undefined;
    const authors = [...new Set([pubkey, ...followings])];
    const [relayLists, notes] = await Promise.all([findRelayLists(authors), findNotes(authors)]);
    return { pubkey, subRequests: groupByRelay(authors, relayLists), notes };
  }

  return {
    /** Begins to look, once. */
    begin(pubkey: string): void {
      finding ??= find(pubkey)
        .then((feed) => {
          found = feed;
          return feed;
        })
        .catch((error: unknown) => {
          console.warn("[feed] nothing was found beforehand:", error);
          return undefined;
        });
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
