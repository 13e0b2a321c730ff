import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { compareEvents } from "../../events/eventOrder.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import type { SubRequest } from "../relayChoice.ts";

export const TIMELINE_CACHE_SIZE = 200;
export const TIMELINE_REFS_LIMIT = 2000;

export type TimelineRef = [id: string, createdAt: number];

/** What is known of one request: its newest events, the newest first. */
export interface TimelineEntry {
  refs: TimelineRef[];
  filter: Filter;
  urls: string[];
  /** No relay answered when they were last asked. */
  isSilent: boolean;
  /** Relays that may have more, also from before the newest event: they were silent when all were asked. */
  lateUrls: Set<string>;
  /** Seconds. One of the relays was lost after that, and may have newer events that are missing here. */
  completeUntil?: number;
  /** There may be events below the oldest one: an answer was as long as it could be, and no page has found the end. */
  isCut: boolean;
  /** So many pages in a row came without its relays. */
  missedPages: number;
}

function hash(value: unknown): string {
  return bytesToHex(sha256(new TextEncoder().encode(JSON.stringify(value))));
}

/** The same for all requests that differ only in the order of their values, or in how many events they want. */
export function generateTimelineKey({ urls, filter: { limit: _limit, ...filter } }: SubRequest): string {
  const values = Object.entries(filter).map(([name, value]) => [
    name,
    Array.isArray(value) ? [...value].sort() : value,
  ]);
  return hash({
    urls: [...new Set(urls)].sort(),
    filter: Object.fromEntries(values.sort(([a], [b]) => (String(a) < String(b) ? -1 : 1))),
  });
}

export function generateMultipleTimelinesKey(requests: SubRequest[]): string {
  return hash(requests.map(generateTimelineKey).sort());
}

export const toDated = ([id, created_at]: TimelineRef) => ({ id, created_at });

/** Puts an event at its place. One that is older than all others, or dated ahead of the clock, has none. */
export function insertRef(refs: TimelineRef[], { id, created_at }: NostrEvent): TimelineRef[] {
  const index = refs.findIndex((ref) => compareEvents({ id, created_at }, toDated(ref)) >= 0);
  if (index < 0 || refs[index]?.[0] === id || isAheadOfClock({ created_at })) return refs;
  return refs.toSpliced(index, 0, [id, created_at]).slice(0, TIMELINE_REFS_LIMIT);
}

/** Any author can date an event so; as the newest known one it would hide all that follows. */
export function isAheadOfClock({ created_at }: Pick<NostrEvent, "created_at">): boolean {
  return created_at > Math.floor(Date.now() / 1000);
}

export function createRefs(events: NostrEvent[]): TimelineRef[] {
  return events
    .filter((event) => !isAheadOfClock(event))
    .slice(0, TIMELINE_REFS_LIMIT)
    .map(({ id, created_at }) => [id, created_at]);
}

/** Timelines by key: the entry of one request, or the keys of several. Only closed ones are ever forgotten. */
export class TimelineStore {
  readonly #open = new Map<string, { value?: TimelineEntry | string[]; holders: number }>();
  readonly #closed = new BoundedMap<string, TimelineEntry | string[]>({ maxSize: TIMELINE_CACHE_SIZE });

  get(key: string): TimelineEntry | string[] | undefined {
    return this.#open.get(key)?.value ?? this.#closed.get(key);
  }

  getEntry(key: string): TimelineEntry | undefined {
    const value = this.get(key);
    return Array.isArray(value) ? undefined : value;
  }

  set(key: string, value: TimelineEntry | string[]): void {
    const open = this.#open.get(key);
    if (open) open.value = value;
    else this.#closed.set(key, value);
  }

  /** Gives what ends the holding. */
  hold(key: string): () => void {
    const open = this.#open.get(key) ?? { value: this.#closed.get(key), holders: 0 };
    open.holders += 1;
    this.#open.set(key, open);
    this.#closed.delete(key);
    return () => {
      open.holders -= 1;
      if (open.holders > 0) return;
      this.#open.delete(key);
      if (open.value) this.#closed.set(key, open.value);
    };
  }
}
