import type { NostrEvent } from "nostr-tools/core";
import { Contacts, RelayList } from "nostr-tools/kinds";
import type { IndexedDbService } from "../database/indexedDbService.ts";
import type { EventRecord } from "../database/records.ts";
import { getPubkeysFromPTags } from "../events/tags.ts";

/** Some are of kinds that the feed leaves out, replies or muted, and the first screen is to be full. */
const NOTE_COUNT = 50;

/** What the database has for a feed of the followed people. */
export interface StoredFeed {
  /** The user is the first of them, and alone while no follow list is stored. */
  authors: string[];
  /** One entry for each author: null for one that is known to have none. */
  relayLists: (NostrEvent | null | undefined)[];
  /** The newest first. */
  notes: EventRecord[];
}

export const listAuthors = (pubkey: string, followList: NostrEvent | null | undefined): string[] => [
  ...new Set([pubkey, ...getPubkeysFromPTags(followList?.tags ?? [])]),
];

type FeedDatabase = Pick<IndexedDbService, "getReplaceableEvent" | "getManyReplaceableEvents" | "getEvents">;

async function read(database: FeedDatabase, pubkey: string): Promise<StoredFeed> {
  const followList = await database.getReplaceableEvent(pubkey, Contacts);
  const authors = listAuthors(pubkey, followList);
  if (authors.length === 1) return { authors, relayLists: [undefined], notes: [] };
  const [relayLists, notes] = await Promise.all([
    database.getManyReplaceableEvents(authors, RelayList),
    database.getEvents({ authors, limit: NOTE_COUNT }),
  ]);
  return { authors, relayLists, notes };
}

let reading: { pubkey: string; feed: Promise<StoredFeed> } | undefined;

/** Reads once for each user in turn: whoever knows early that it will be wanted can call it beforehand. */
export function readStoredFeed(database: FeedDatabase, pubkey: string): Promise<StoredFeed> {
  if (reading?.pubkey !== pubkey) reading = { pubkey, feed: read(database, pubkey) };
  return reading.feed;
}
