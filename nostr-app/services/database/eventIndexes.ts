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

function listStretches({ since = 0, until = Number.MAX_SAFE_INTEGER, limit }: Filter, now: number) {
  const end = Math.min(until, now);
  const starts = STRETCH_HOURS.map((hours) => end - hours * 3600).filter((start) => start > since);
  let to = until;
  return [...(limit === undefined ? [] : starts), since].map((from) => {
    const stretch = { from, to };
    to = from - 1;
    return stretch;
  });
}

/**
 * The ranges of the one index that fits the filter best, stretch by stretch, the newest first. `now` is in seconds.
 */
export function listRanges(filter: Filter, now: number): { indexName: string; stretches: IDBKeyRange[][] } {
  const stretches = listStretches(filter, now);
  const tagName = INDEXED_TAGS.find((name) => filter[`#${name}`]);
  const keys = tagName ? filter[`#${tagName}`]?.map((value) => toTagKey(tagName, value)) : filter.authors;
  if (!keys) {
    return {
      indexName: "createdAtIndex",
      stretches: stretches.map(({ from, to }) => [IDBKeyRange.bound(from, to)]),
    };
  }
  return {
    indexName: tagName ? "tagKeysIndex" : "authorIndex",
    stretches: stretches.map(({ from, to }) => keys.map((key) => IDBKeyRange.bound([key, from], [key, to]))),
  };
}
