import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { BoundedMap } from "../../util/boundedMap.ts";
import type { SubRequest } from "../relayChoice.ts";
import type { TimelineEntry } from "./timelineEntry.ts";

export const TIMELINE_CACHE_SIZE = 200;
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
