import type { Filter } from "nostr-tools/filter";
import { answerTo } from "../util/answerTo.ts";
import type { EventRecord } from "./records.ts";

/** Tags by which events are looked for: what they refer to, and whom they name. */
const INDEXED_TAGS = ["e", "E", "a", "A", "i", "I", "q", "p", "P"];

type TagKey = [nameAndValue: string, createdAt: number];

/** A record as it lies in the database, with the keys of the index over its tags. */
export interface StoredEvent extends EventRecord {
  tagKeys: TagKey[];
}

/**
 * Of each event. To file thousands, as strangers send them, takes the page longer than all else at a start. Relays still
 * find such an event by the rest.
 */
const MAX_TAG_KEYS = 200;

const toTagKey = (name: string, value: string) => `${name}:${value}`;

const isPerson = (tagName: string) => tagName.toLowerCase() === "p";

export function createStoredEvent({ event, relays }: EventRecord): StoredEvent {
  const tags = event.tags.filter(([name = "", value]) => value && INDEXED_TAGS.includes(name));
  // What an event answers comes first: some name everybody who has ever written in the thread.
  const sorted = tags.toSorted(([one = ""], [other = ""]) => Number(isPerson(one)) - Number(isPerson(other)));
  const keys = new Set(sorted.map(([name = "", value = ""]) => toTagKey(name, value)));
  const tagKeys = [...keys].slice(0, MAX_TAG_KEYS).map((key): TagKey => [key, event.created_at]);
  return { event, relays, tagKeys };
}

/** Seconds, both included. */
export interface Stretch {
  from: number;
  to: number;
}

/** A feed of many authors is mostly what was stored last; asking for each of them costs more, up to a point. */
const MANY_AUTHORS = 50;
const MANY_RECORDS = 1000;

/** An index, and what to look for there; without keys it is one over the time alone. */
export type IndexChoice = [indexName: string, keys?: IDBValidKey[]];

/** So few records are read at once and looked through, whatever is wanted of them. */
export const SHORT_STRETCH = 150;

/** The index that fits the filter best for a stretch of that size, after so many records have been read for it. */
export function chooseIndex(filter: Filter, readCount: number, stretchSize?: number): IndexChoice {
  if (stretchSize === SHORT_STRETCH) return ["createdAtIndex"];
  const tagName = INDEXED_TAGS.find((name) => filter[`#${name}`]);
  if (tagName) return ["tagKeysIndex", filter[`#${tagName}`]?.map((value) => toTagKey(tagName, value))];
  const { authors, kinds } = filter;
  const isByKind = kinds && (!authors || (authors.length > MANY_AUTHORS && readCount < MANY_RECORDS));
  if (isByKind) return ["kindIndex", kinds];
  return authors ? ["authorIndex", authors] : ["createdAtIndex"];
}

export const listRanges = ([, keys]: IndexChoice, { from, to }: Stretch): IDBKeyRange[] =>
  keys?.map((key) => IDBKeyRange.bound([key, from], [key, to])) ?? [IDBKeyRange.bound(from, to)];

/** The newest part of a stretch, in which no more than some `count` records lie. */
export async function shortenStretch(
  store: IDBObjectStore,
  { from, to }: Stretch,
  count: number,
): Promise<Stretch> {
  const request = store.index("createdAtIndex").openKeyCursor(IDBKeyRange.bound(from, to), "prev");
  const newest = await answerTo(request);
  newest?.advance(count);
  const next = newest && (await answerTo(request));
  return { from: next ? Number(next.key) : from, to };
}
