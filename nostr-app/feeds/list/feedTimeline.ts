import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import type { ClientService } from "../../services/client/clientService.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { followTimeline, type TakeEvents } from "../../services/client/timelines/followTimeline.ts";
import { mergeTwoTimelines } from "../../services/client/timelines/mergeTimelines.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { compareEvents, isTooFarAhead, sortEventsNewestFirst } from "../../services/events/eventOrder.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { createStore, type Store } from "../../services/util/store.ts";

export interface FeedRequest {
  subRequests: SubRequest[];
  /** Asked for where a filter names no kinds. */
  showKinds?: number[] | undefined;
  /** Events per subscription and per page. */
  limit: number;
  /** The relays choose and order the events themselves. */
  areAlgoRelays?: boolean | undefined;
  /** A feed of known authors: what the database has of them shows first, and what comes is stored. */
  storedFilter?: Pick<Filter, "since" | "limit"> | undefined;
  /** Shown at once, as what the database has. */
  firstNotes?: NostrEvent[] | undefined;
}

export interface FeedState {
  /** From the relays, newest first. */
  events: NostrEvent[];
  storedEvents: NostrEvent[];
  /** Arrivals that wait until the reader asks for them, newest first. */
  newEvents: NostrEvent[];
  loading: boolean;
  /** All relays have said what they hold: what isn't there is nowhere. */
  areAllHeard: boolean;
  /** The first answer was so thin that the stored events are what somebody reads. */
  restsOnStored: boolean;
  /** A relay answers only to who is logged in. */
  needsLogin: boolean;
  /** There is nothing older than `events`. */
  reachedEnd: boolean;
  timelineKey: string | undefined;
  /** Grows when something is missing below `events` again, so that there are more pages after all. */
  gapCount: number;
}

export interface FeedHandlers {
  startLogin: () => void;
  /** Which arrivals join the list at once; the others wait. */
  chooseDirect: (arrivals: NostrEvent[], events: NostrEvent[]) => NostrEvent[];
  /**
   * Somebody reads further down, and must not lose the place; with a time, in seconds, only whoever has come to what is
   * older. A list that can't tell needs all of its events.
   */
  isReadingBelow?: (olderThan?: number) => boolean | undefined;
  onRelayClose?: (url: string, reason: string) => void;
}

export interface FeedDeps {
  client: Pick<
    ClientService,
    "subscribeTimeline" | "loadMoreTimeline" | "getEventsFromIndexed" | "determineRelaysByFilter"
  >;
  addRepliesToThread: (events: NostrEvent[]) => void;
  /** After notes have been drawn. */
  untilNamesAsked: () => Promise<void>;
}

/** A busy relay brings more than that in a night, and each arrival goes through all of them. */
const MAX_EVENTS = 3000;
const KEPT_EVENTS = 1000;
/** At a time, for whoever reads below a gap. */
const MAX_PAGES_OF_GAP = 10;

const nowInSeconds = () => Math.floor(Date.now() / 1000);

export function isInFuture({ created_at }: NostrEvent): boolean {
  return created_at > nowInSeconds();
}

function namesKinds({ filter }: SubRequest): boolean {
  return (filter.kinds ?? []).length > 0;
}

function takeUnknown(events: NostrEvent[], ...known: NostrEvent[][]): NostrEvent[] {
  const ids = new Set(known.flat().map(({ id }) => id));
  return events.filter(({ id }) => !ids.has(id));
}

/** Waiting events whose newer version is in the list already. */
function dropOutdated(waiting: NostrEvent[], joined: NostrEvent[]): NostrEvent[] {
  const newest = new Map<string, NostrEvent>();
  for (const event of joined) {
    const key = getEventKey(event);
    const other = newest.get(key);
    if (!other || compareEvents(event, other) > 0) newest.set(key, event);
  }
  return waiting.filter((event) => {
    const joinedVersion = newest.get(getEventKey(event));
    return !joinedVersion || compareEvents(event, joinedVersion) > 0;
  });
}

/**
 * What one feed holds, for as long as its list is on the screen. Another feed gets another object, so that answers to
 * questions of the former one reach nobody.
 */
export function createFeedTimeline(
  { client, addRepliesToThread, untilNamesAsked }: FeedDeps,
  request: FeedRequest,
  handlers: FeedHandlers,
) {
  const { subRequests, showKinds, limit, areAlgoRelays = false, storedFilter, firstNotes = [] } = request;
  const firstEvents = firstNotes.filter(
    (event) => (!showKinds || showKinds.includes(event.kind)) && !isTooFarAhead(event),
  );
  const store: Store<FeedState> = createStore<FeedState>({
    events: [],
    storedEvents: firstEvents,
    newEvents: [],
    loading: true,
    areAllHeard: false,
    restsOnStored: false,
    needsLogin: false,
    reachedEnd: false,
    timelineKey: undefined,
    gapCount: 0,
  });
  const canShowNothing = showKinds?.length === 0 && !subRequests.some(namesKinds);
  const toldRelays = new Set<string>();
  /** All relays have answered once, so that what lies before the newest event is there. */
  let isComplete = false;
  /** Seconds. Something is missing between the events from here on and the older ones. */
  let gapBefore: number | undefined;
  let isFillingGap = false;

  const merge = (a: NostrEvent[], b: NostrEvent[]) =>
    areAlgoRelays ? [...a, ...takeUnknown(b, a)] : mergeTwoTimelines(a, b);

  /** Relays that want a login are asked again and again. Whoever has said no once goes on reading. */
  function startLogin(): void {
    if (store.get().needsLogin) return;
    store.set({ needsLogin: true });
    handlers.startLogin();
  }

  /** Seconds. What is later is new to this list. */
  function getCompleteUntil(): number | undefined {
    if (!isComplete) return undefined;
    const { newEvents, events } = store.get();
    const isPast = (event: NostrEvent) => !isInFuture(event);
    const newest = newEvents.find(isPast) ?? events.find(isPast);
    return newest?.created_at;
  }

  function placeArrivals(arrivals: NostrEvent[]): void {
    const { events, newEvents } = store.get();
    const unknown = takeUnknown(arrivals, events, newEvents);
    if (unknown.length === 0) return;
    if (!areAlgoRelays) sortEventsNewestFirst(unknown);
    const direct = handlers.chooseDirect(unknown, events);
    const waiting = merge(takeUnknown(unknown, direct), newEvents);
    store.set({
      events: direct.length > 0 ? merge(direct, events) : events,
      newEvents: dropOutdated(waiting, direct),
    });
  }

  function noteGap(completeFrom: number): void {
    if (!areAlgoRelays) gapBefore = Math.max(gapBefore ?? completeFrom, completeFrom);
  }

  /** What a list that has grown too long loses comes back page by page. */
  function limitLength(): void {
    const { events, newEvents } = store.get();
    const hasWaiting = newEvents.length > 0;
    const growing = hasWaiting ? newEvents : events;
    const last = growing[KEPT_EVENTS - 1];
    if (areAlgoRelays || !last || growing.length <= MAX_EVENTS) return;
    if (hasWaiting) store.set({ newEvents: newEvents.slice(0, KEPT_EVENTS) });
    else if (handlers.isReadingBelow?.() ?? true) return;
    // Others of the same second may be among those that go.
    noteGap(last.created_at + 1);
  }

  /** Whoever reads below the gap would pass over it on the way back: pages fill it from above. */
  async function fillGap(): Promise<void> {
    if (isFillingGap) return;
    isFillingGap = true;
    try {
      for (let pageCount = 0; pageCount < MAX_PAGES_OF_GAP; pageCount += 1) {
        const completeFrom = gapBefore;
        const { timelineKey } = store.get();
        if (completeFrom === undefined || !timelineKey) break;
        const page = await client.loadMoreTimeline(timelineKey, completeFrom - 1, limit);
        // It has been closed, or another has come up above it.
        if (gapBefore !== completeFrom) continue;
        const oldest = store.get().events.at(-1);
        const reached = page.at(-1);
        const isFilled = !oldest || !reached || reached.created_at <= oldest.created_at;
        gapBefore = isFilled ? undefined : reached.created_at;
        store.set({ events: merge(store.get().events, page) });
      }
    } catch (error) {
      console.warn("[feed] a gap stays until the reader is at the top:", error);
    }
    isFillingGap = false;
  }

  /** Where the gap is filled by events that wait, the reader closes it by asking for them. */
  function closeGap(): void {
    const { events, newEvents } = store.get();
    const completeFrom = gapBefore;
    if (completeFrom === undefined) return;
    // Down to the last event that stays the stored ones stay, too.
    const last = events.findLast(({ created_at }) => created_at >= completeFrom);
    const waiting = newEvents.at(-1);
    if (waiting && !(last && last.created_at <= waiting.created_at)) return;
    if (handlers.isReadingBelow?.(last?.created_at)) void fillGap();
    else leaveOutGap(events, newEvents);
  }

  /** Until all relays have answered. Whoever goes down meanwhile waits above the gap, and pages go on from there. */
  function hideBelowGap(events: NostrEvent[]): NostrEvent[] {
    const completeFrom = gapBefore ?? Number.NEGATIVE_INFINITY;
    const complete = events.filter(({ created_at }) => created_at >= completeFrom);
    const last = complete.at(-1);
    return !last || handlers.isReadingBelow?.(last.created_at) ? events : complete;
  }

  /** What is older than a gap goes, also what was stored, and comes back page by page. */
  function leaveOutGap(events: NostrEvent[], newEvents: NostrEvent[]): void {
    const { reachedEnd, gapCount } = store.get();
    const completeFrom = gapBefore ?? Number.NEGATIVE_INFINITY;
    const complete = events.filter(({ created_at }) => created_at >= completeFrom);
    const hasMore = complete.length < events.length || (gapBefore !== undefined && reachedEnd);
    gapBefore = undefined;
    store.set({
      events: complete,
      newEvents,
      restsOnStored: false,
      ...(hasMore && { reachedEnd: false, gapCount: gapCount + 1 }),
    });
  }

  /** Nothing waits any more. */
  function joinNewEvents(): void {
    const { events, newEvents } = store.get();
    leaveOutGap(newEvents.length > 0 ? merge(newEvents, events) : events, []);
  }

  /**
   * Places what the list lacks, down to where its pages go on: a relay may have been silent until now. What relays order
   * themselves has no such end, and counts from `completeUntil` on.
   */
  function placeLacking(answer: NostrEvent[], completeUntil = Number.NEGATIVE_INFINITY): void {
    const { events, reachedEnd, gapCount } = store.get();
    const since = areAlgoRelays ? completeUntil + 1 : (events.at(-1)?.created_at ?? 0);
    const reasonable = answer.filter((event) => !isTooFarAhead(event));
    const lacking = reasonable.filter(({ created_at }) => created_at >= since);
    // There are more pages after all.
    if (reachedEnd && lacking.length < reasonable.length) {
      store.set({ reachedEnd: false, gapCount: gapCount + 1 });
    }
    placeArrivals(lacking);
    limitLength();
    closeGap();
  }

  async function resolveRequest({ urls, filter }: SubRequest): Promise<SubRequest> {
    return {
      urls: urls.length > 0 ? urls : await client.determineRelaysByFilter(filter),
      filter: { ...(showKinds && { kinds: showKinds }), ...filter, limit },
    };
  }

  async function readStoredEvents(): Promise<void> {
    if (!storedFilter) return;
    const authors = [...new Set(subRequests.flatMap(({ filter }) => filter.authors ?? []))];
    const kinds = showKinds && { kinds: showKinds };
    const storedEvents = await client.getEventsFromIndexed({ authors, ...kinds, ...storedFilter });
    const reasonable = storedEvents.filter((event) => !isTooFarAhead(event));
    store.set({ storedEvents: mergeTwoTimelines(reasonable, firstEvents) });
  }

  /** Puts the next page of older events into the list; false when there is none. */
  async function loadMore(): Promise<boolean> {
    const { timelineKey, events, gapCount } = store.get();
    if (!timelineKey || areAlgoRelays) return false;
    const oldest = events.at(-1);
    const until = oldest ? oldest.created_at - 1 : nowInSeconds();
    const page = await client.loadMoreTimeline(timelineKey, until, limit);
    const now = store.get();
    // The list has begun anew above what was asked for.
    if (now.gapCount !== gapCount) return true;
    if (page.length === 0) {
      store.set({ reachedEnd: true });
      return false;
    }
    store.set({ events: merge(now.events, page), reachedEnd: false });
    return true;
  }

  /** A relay is there again: between its notes and the stored ones may be others, which nobody would miss. */
  async function leaveStoredEvents(): Promise<void> {
    const { restsOnStored, events } = store.get();
    if (!restsOnStored || events.length === 0) return;
    await loadMore();
    if (!handlers.isReadingBelow?.()) store.set({ restsOnStored: false });
  }

  /** Follows the relays until the returned function is called. Opened again it goes on where it was. */
  function open(): () => void {
    if (subRequests.length === 0) return () => {};
    if (canShowNothing) {
      store.set({ loading: false, reachedEnd: true });
      return () => {};
    }
    const ended = new AbortController();
    const { signal } = ended;
    const completeUntil = getCompleteUntil();
    store.set({
      loading: true,
      areAllHeard: false,
      ...(completeUntil === undefined && { restsOnStored: false }),
    });
    // What can't be read counts as not stored. Later the database also holds what waits above the reader.
    if (completeUntil === undefined) fireAndForget(readStoredEvents);

    async function subscribe(): Promise<void> {
      if (completeUntil === undefined && firstEvents.length > 0) await untilNamesAsked();
      const requests = await Promise.all(subRequests.map(resolveRequest));
      if (signal.aborted) return;
      let isFirstAnswer = completeUntil === undefined;
      const unheard = new Set(requests.flatMap((request) => request.urls));
      /** What every answer has in common. */
      function finishAnswer(events: NostrEvent[], hasAnswer: boolean): void {
        isComplete = true;
        const { events: heard, storedEvents } = store.get();
        const isThin = heard.length === 0 || (unheard.size > 0 && heard.length < storedEvents.length);
        store.set({ loading: false, ...(isFirstAnswer && isThin && { restsOnStored: true }) });
        closeGap();
        addRepliesToThread(events);
        if (!isFirstAnswer && hasAnswer) fireAndForget(leaveStoredEvents);
        isFirstAnswer = false;
      }
      const joinList: TakeEvents = (events, isDone, hasAnswer, until) => {
        placeLacking(events, until);
        if (isDone) finishAnswer(events, hasAnswer);
      };
      let isRead = false;
      const beginList: TakeEvents = (events, isDone, hasAnswer) => {
        const reasonable = events.filter((event) => !isTooFarAhead(event));
        const oldest = reasonable.at(-1);
        // Whoever has gone down into what was stored keeps it, and the answer joins that.
        if (!isRead && !areAlgoRelays && oldest && handlers.isReadingBelow?.(oldest.created_at)) {
          isRead = true;
          const { events: shown, storedEvents } = store.get();
          store.set({ events: mergeTwoTimelines(shown, storedEvents) });
        }
        if (isRead) placeLacking(events);
        else if (oldest) store.set({ events: isDone ? reasonable : hideBelowGap(reasonable) });
        if (isDone) finishAnswer(events, hasAnswer);
      };

      const { timelineKey } = await followTimeline(
        client,
        requests,
        {
          onNew(event) {
            if (isTooFarAhead(event)) return;
            placeLacking([event]);
            addRepliesToThread([event]);
          },
          onAnswer(url) {
            unheard.delete(url);
            if (unheard.size === 0 && !store.get().areAllHeard) store.set({ areAllHeard: true });
          },
          onGap(completeFrom) {
            noteGap(completeFrom);
            // Until then the list is replaced as a whole.
            if (isComplete) closeGap();
            else store.set({ events: hideBelowGap(store.get().events) });
          },
          onClose(url, reason) {
            if (!toldRelays.has(url)) handlers.onRelayClose?.(url, reason);
            toldRelays.add(url);
          },
          beginList: completeUntil === undefined ? beginList : undefined,
          hasJoinedOlder: () => isRead,
          joinList,
          isWanted: (event) => !isTooFarAhead(event),
          has: (event) => takeUnknown([event], store.get().events, store.get().newEvents).length === 0,
          getCompleteUntil,
        },
        {
          signal,
          area: "feed",
          completeUntil,
          startLogin,
          needSort: !areAlgoRelays,
          needSaveToDb: storedFilter !== undefined,
        },
      );
      if (!signal.aborted) store.set({ timelineKey });
    }

    subscribe().catch((error: unknown) => {
      console.error("[feed] could not subscribe:", error);
      if (!signal.aborted) store.set({ loading: false });
    });
    return () => ended.abort();
  }

  return {
    get: store.get,
    listen: store.listen,
    open,

    loadMore,

    /** Call when the reader has come back to the top. */
    closeGap,

    /** Brings the reader to the top. */
    showNewEvents: joinNewEvents,
  };
}

export type FeedTimeline = ReturnType<typeof createFeedTimeline>;
