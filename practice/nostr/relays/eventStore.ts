import type { Event } from "nostr-tools/core";
import { type Filter, matchFilter } from "nostr-tools/filter";
import { isAddressableKind, isEphemeralKind, isReplaceableKind } from "nostr-tools/kinds";

const DELETION = 5;

/** What became of an event: only "stored" and "passing" ones reach the subscribers. */
export type PutResult = "stored" | "passing" | "duplicate" | "replaced" | "dropped" | "deleted" | "expired";

const getTag = (event: Event, name: string) => event.tags.find((tag) => tag[0] === name)?.[1];

function getAddress(event: Event): string | undefined {
  if (isReplaceableKind(event.kind)) return `${event.kind}:${event.pubkey}:`;
  if (isAddressableKind(event.kind)) return `${event.kind}:${event.pubkey}:${getTag(event, "d") ?? ""}`;
  return undefined;
}

/** Newest first; of two events of one second the lower id comes first. */
function compareEvents(a: Event, b: Event): number {
  return b.created_at - a.created_at || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);
}

/** The events of one relay, in memory, under the network's rules about what replaces, deletes and expires. */
export class EventStore {
  readonly #nowMs: () => number;
  readonly #byId = new Map<string, Event>();
  readonly #byAddress = new Map<string, Event>();
  readonly #deletedIds = new Map<string, Set<string>>();
  readonly #deletedAddresses = new Map<string, number>();
  /** The events in their order, until one comes or goes. */
  #ordered: Event[] | undefined;

  constructor(nowMs: () => number = Date.now) {
    this.#nowMs = nowMs;
  }

  get size(): number {
    return this.#byId.size;
  }

  #isExpired(event: Event): boolean {
    const expiresAt = Number(getTag(event, "expiration") ?? Number.POSITIVE_INFINITY);
    return expiresAt <= this.#nowMs() / 1000;
  }

  #remove(event: Event): void {
    this.#byId.delete(event.id);
    this.#ordered = undefined;
    const address = getAddress(event);
    if (address && this.#byAddress.get(address) === event) this.#byAddress.delete(address);
  }

  #applyDeletion(deletion: Event): void {
    for (const [name, value] of deletion.tags) {
      if (value === undefined) continue;
      if (name === "e") {
        const deleters = this.#deletedIds.get(value) ?? new Set();
        this.#deletedIds.set(value, deleters.add(deletion.pubkey));
        const event = this.#byId.get(value);
        if (event?.pubkey === deletion.pubkey && event.kind !== DELETION) this.#remove(event);
      } else if (name === "a" && value.split(":")[1] === deletion.pubkey) {
        const deletedUntil = Math.max(this.#deletedAddresses.get(value) ?? 0, deletion.created_at);
        this.#deletedAddresses.set(value, deletedUntil);
        const event = this.#byAddress.get(value);
        if (event && event.created_at <= deletedUntil) this.#remove(event);
      }
    }
  }

  #isDeleted(event: Event, address: string | undefined): boolean {
    if (event.kind === DELETION) return false;
    if (this.#deletedIds.get(event.id)?.has(event.pubkey)) return true;
    return address !== undefined && event.created_at <= (this.#deletedAddresses.get(address) ?? -1);
  }

  /** The stored version of what the event would replace, which can be itself. */
  findVersion(event: Event): Event | undefined {
    return this.#byAddress.get(getAddress(event) ?? "");
  }

  /** Events that are only passed on are not stored, unless `keepsPassing` says so. */
  put(event: Event, keepsPassing = false, ignoresDeletions = false): PutResult {
    if (isEphemeralKind(event.kind) && !keepsPassing) return "passing";
    if (this.#byId.has(event.id)) return "duplicate";
    if (this.#isExpired(event)) return "expired";
    const address = getAddress(event);
    if (this.#isDeleted(event, address)) return "deleted";
    if (address) {
      const current = this.#byAddress.get(address);
      if (current && compareEvents(current, event) < 0) return "replaced";
      if (current) this.#remove(current);
      this.#byAddress.set(address, event);
    }
    this.#byId.set(event.id, event);
    this.#ordered = undefined;
    if (event.kind === DELETION && !ignoresDeletions) this.#applyDeletion(event);
    return "stored";
  }

  #find(filter: Filter, limit: number): Event[] {
    this.#ordered ??= [...this.#byId.values()].sort(compareEvents);
    const found: Event[] = [];
    const candidates = filter.ids
      ? filter.ids.flatMap((id) => this.#byId.get(id) ?? []).sort(compareEvents)
      : this.#ordered;
    for (const event of candidates) {
      if (found.length >= limit) break;
      if (matchFilter(filter, event) && matchesSearch(filter, event) && !this.#isExpired(event)) {
        found.push(event);
      }
    }
    return found;
  }

  /** The newest events that match one of the filters, at most `maxLimit` for each filter. */
  query(filters: Filter[], maxLimit = Number.POSITIVE_INFINITY): Event[] {
    const found = new Set<Event>();
    for (const filter of filters) {
      for (const event of this.#find(filter, Math.min(filter.limit ?? maxLimit, maxLimit))) found.add(event);
    }
    return filters.length > 1 ? [...found].sort(compareEvents) : [...found];
  }

  /** The same as a relay answers that takes the first filter's limit for all of them. */
  queryWithOneLimit(filters: Filter[], maxLimit: number): Event[] {
    const unlimited = filters.map(({ limit: _limit, ...filter }) => filter);
    return this.query(unlimited).slice(0, Math.min(filters[0]?.limit ?? maxLimit, maxLimit));
  }

  clear(): void {
    this.#byId.clear();
    this.#byAddress.clear();
    this.#deletedIds.clear();
    this.#deletedAddresses.clear();
    this.#ordered = undefined;
  }
}

/** Every word must be in the content; words such as "language:en" are hints that this relay doesn't know. */
export function matchesSearch(filter: Filter, event: Event): boolean {
  if (!filter.search) return true;
  const content = event.content.toLowerCase();
  const words = filter.search.toLowerCase().split(/\s+/);
  return words.filter((word) => !/^\w+:\S/.test(word)).every((word) => content.includes(word));
}
