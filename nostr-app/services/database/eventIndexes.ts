import type { Filter } from "nostr-tools/filter";
import type { EventRecord } from "./records.ts";

/** Tags by which events are looked for: what they refer to, and whom they name. */
const INDEXED_TAGS = ["e", "E", "a", "A", "i", "I", "q", "p", "P"];

type TagKey = [nameAndValue: string, createdAt: number];

/** A record as it lies in the database, with the keys of the index over its tags. */
export interface StoredEvent extends EventRecord {
  tagKeys: TagKey[];
}

const toTagKey = (name: string, value: string) => `${name}:${value}`;

export function createStoredEvent({ event, relays }: EventRecord): StoredEvent {
  const keys = new Set(
    event.tags.flatMap(([name = "", value]) =>
      value && INDEXED_TAGS.includes(name) ? [toTagKey(name, value)] : [],
    ),
  );
  return { event, relays, tagKeys: Array.from(keys, (key) => [key, event.created_at]) };
}

/** Most questions are answered by the last hours, so older records are read only when these don't suffice. */
const STRETCH_HOURS = [1, 4, 16, 64];

/** Seconds, both included. */
interface Stretch {
  from: number;
  to: number;
}

/** The time that a filter covers, piece by piece, the newest first. `now` is in seconds. */
export function listStretches(
  { since = 0, until = Number.MAX_SAFE_INTEGER, limit }: Filter,
  now: number,
): Stretch[] {
  const end = Math.min(until, now);
  const starts = STRETCH_HOURS.map((hours) => end - hours * 3600).filter((start) => start > since);
  let to = until;
  return [...(limit === undefined ? [] : starts), since].map((from) => {
    const stretch = { from, to };
    to = from - 1;
    return stretch;
  });
}

/** A feed of many authors is mostly what was stored last; asking for each of them costs more, up to a point. */
const MANY_AUTHORS = 50;
const MANY_RECORDS = 5000;

/** The index that fits the filter best, after so many records have been read for it, and what to look for there. */
function chooseIndex(filter: Filter, readCount: number): [indexName: string, keys?: IDBValidKey[]] {
  const tagName = INDEXED_TAGS.find((name) => filter[`#${name}`]);
  if (tagName) return ["tagKeysIndex", filter[`#${tagName}`]?.map((value) => toTagKey(tagName, value))];
  const { authors, kinds } = filter;
  const isByKind = kinds && (!authors || (authors.length > MANY_AUTHORS && readCount < MANY_RECORDS));
  if (isByKind) return ["kindIndex", kinds];
  return authors ? ["authorIndex", authors] : ["createdAtIndex"];
}

export function listRanges(
  filter: Filter,
  { from, to }: Stretch,
  readCount: number,
): { indexName: string; ranges: IDBKeyRange[] } {
  const [indexName, keys] = chooseIndex(filter, readCount);
  const ranges = keys?.map((key) => IDBKeyRange.bound([key, from], [key, to])) ?? [
    IDBKeyRange.bound(from, to),
  ];
  return { indexName, ranges };
}
