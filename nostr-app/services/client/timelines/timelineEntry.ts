import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { compareEvents } from "../../events/eventOrder.ts";
import type { SubRequest } from "../relayChoice.ts";

export const TIMELINE_REFS_LIMIT = 2000;
/** After so many the list goes on without a relay. */
const MAX_MISSED_PAGES = 2;

type TimelineRef = [id: string, createdAt: number];

/** What became of the question for the newest events. */
export interface Outcome {
  /** No relay answered. */
  isSilent: boolean;
  /** Relays that were silent while others answered. */
  lateUrls: ReadonlySet<string>;
  /** There may be more events below those that came. */
  isCut: boolean;
}

const toDated = ([id, created_at]: TimelineRef) => ({ id, created_at });

/** Any author can date an event so; as the newest known one it would hide all that follows. */
export function isAheadOfClock({ created_at }: Pick<NostrEvent, "created_at">): boolean {
  return created_at > Math.floor(Date.now() / 1000);
}

const createRefs = (events: NostrEvent[]): TimelineRef[] =>
  events
    .filter((event) => !isAheadOfClock(event))
    .slice(0, TIMELINE_REFS_LIMIT)
    .map(({ id, created_at }) => [id, created_at]);

/** Puts an event at its place. One that is older than all others, or dated ahead of the clock, has none. */
function insertRef(refs: TimelineRef[], { id, created_at }: NostrEvent): TimelineRef[] {
  const index = refs.findIndex((ref) => compareEvents({ id, created_at }, toDated(ref)) >= 0);
  if (index < 0 || refs[index]?.[0] === id || isAheadOfClock({ created_at })) return refs;
  return refs.toSpliced(index, 0, [id, created_at]).slice(0, TIMELINE_REFS_LIMIT);
}

/** What is known of one request: its newest events, and what may be missing among them and below. Times are in seconds. */
export class TimelineEntry {
  readonly urls: string[];
  readonly filter: Filter;
  /** The newest first. */
  #refs: TimelineRef[];
  #isSilent: boolean;
  #lateUrls: ReadonlySet<string>;
  #isCut: boolean;
  #completeUntil: number | undefined;
  #missedPageCount = 0;

  constructor({ urls, filter }: SubRequest, events: NostrEvent[], { isSilent, lateUrls, isCut }: Outcome) {
    this.urls = urls;
    this.filter = filter;
    this.#refs = createRefs(events);
    this.#isSilent = isSilent;
    this.#lateUrls = lateUrls;
    this.#isCut = isCut;
  }

  get isEmpty(): boolean {
    return this.#refs.length === 0;
  }
  /** No relay answered when they were last asked. */
  get isSilent(): boolean {
    return this.#isSilent;
  }
  /** Relays that may have more, also from before the newest event: they were silent when all were asked. */
  get lateUrls(): ReadonlySet<string> {
    return this.#lateUrls;
  }
  /** There may be events below the oldest one: an answer was as long as it could be, and no page has found the end. */
  get isCut(): boolean {
    return this.#isCut;
  }
  /** One of the relays was lost after that, and may have newer events that are missing here. */
  get completeUntil(): number | undefined {
    return this.#completeUntil;
  }

  listNewestIds(limit: number | undefined): string[] {
    return this.#refs.slice(0, limit).map(([id]) => id);
  }

  /** None where a relay that was late may have others between them. */
  listIdsOfPage(until: number, limit: number): string[] {
    const start = this.#refs.findIndex(([, createdAt]) => createdAt <= until);
    if (start < 0 || this.#lateUrls.size > 0) return [];
    return this.#refs.slice(start, start + limit).map(([id]) => id);
  }

  /** Some write many notes in one second. Gives those that are known when a full answer may have ended among them. */
  listIdsOfCutSecond(second: number): Set<string> {
    const isLast = this.#isCut && this.#refs.at(-1)?.[1] === second;
    return new Set(
      isLast ? this.#refs.filter(([, createdAt]) => createdAt === second).map(([id]) => id) : [],
    );
  }

  /** Takes an event that came by itself. */
  add(event: NostrEvent): void {
    this.#refs = insertRef(this.#refs, event);
  }

  /**
   * Takes an answer to the question for what is newer. False when something may be missing between it and what was known,
   * which is forgotten then.
   */
  joinNewer(events: NostrEvent[], { isSilent, lateUrls, isCut }: Outcome): boolean {
    this.#isSilent = isSilent;
    this.#lateUrls = lateUrls;
    // An answer that broke off lacks what lies above the known ones: the next one has to begin there, too.
    if (isSilent) return true;
    this.#completeUntil = undefined;
    const joined = events.reduce(insertRef, this.#refs);
    const isJoined = !isCut || joined[0] === this.#refs[0];
    this.#refs = isJoined ? joined : createRefs(events);
    this.#isCut ||= !isJoined;
    return isJoined;
  }

  /** Takes a page of events from `until` on; `isCut` says that there may be more below. */
  joinOlder(events: NostrEvent[], until: number, { isSilent, isCut }: Omit<Outcome, "lateUrls">): void {
    this.#isSilent = isSilent;
    const oldestRef = this.#refs.at(-1);
    // A page that begins far below would leave out what lies between.
    if (oldestRef && until < oldestRef[1] - 1) return;
    const isOlder = (event: NostrEvent) => !oldestRef || compareEvents(event, toDated(oldestRef)) < 0;
    // Nearly all are: each of the others goes through the whole list.
    const withOthers = events.filter((event) => !isOlder(event)).reduce(insertRef, this.#refs);
    this.#refs = [...withOthers, ...createRefs(events.filter(isOlder))].slice(0, TIMELINE_REFS_LIMIT);
    if (!isSilent) this.#isCut = isCut;
  }

  /** A relay may have others from before that: pages begin there again. */
  forgetBefore(completeFrom: number): void {
    this.#refs = this.#refs.filter(([, createdAt]) => createdAt >= completeFrom);
    this.#isCut = true;
  }

  noteLoss(completeUntil: number): void {
    const [newestRef] = this.#refs;
    if (newestRef && completeUntil < newestRef[1])
      this.#completeUntil = Math.min(completeUntil, this.#completeUntil ?? completeUntil);
  }

  /** Counts the pages in a row that lack its relays. Says whether the list waits for them. */
  waitsForPage(hasAnswer: boolean, isNetworkThere: boolean): boolean {
    if (hasAnswer) this.#missedPageCount = 0;
    else if (isNetworkThere) this.#missedPageCount += 1;
    return !hasAnswer && this.#missedPageCount <= MAX_MISSED_PAGES;
  }
}
