import type { NostrEvent } from "nostr-tools/core";
import type { IndexedDbService } from "../../database/indexedDbService.ts";
import { sortEventsNewestFirst } from "../../events/eventOrder.ts";
import { fireAndForget } from "../../util/fireAndForget.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import type { EventLookups } from "../lookups/eventLookups.ts";
import type { SubRequest } from "../relayChoice.ts";
import type { SeenEvents } from "../seenEvents.ts";
import type { Subscription, Subscriptions } from "../subscriptions.ts";
import { mergeTwoTimelines } from "./mergeTimelines.ts";
import { isAheadOfClock, TimelineEntry } from "./timelineEntry.ts";
import { generateTimelineKey, type TimelineStore } from "./timelineStore.ts";

/** A list that is opened again waits no longer for an event that has left the memory. */
const REPLAY_TIME_LIMIT_MS = 1000;

export interface TimelineHandlers {
  /** The whole list so far, each time that more of it is there. */
  onEvents: (events: NostrEvent[], isDone: boolean) => void;
  /** An event that came after the list was complete. */
  onNew?: (event: NostrEvent) => void;
  /** A relay has sent all it holds. When the list is complete without it, something of that relay may be missing. */
  onAnswer?: (url: string) => void;
  /**
   * A relay that was away, or late, has sent only its newest events: from before `completeFrom`, in seconds, some may be
   * missing. Pages have them.
   */
  onGap?: (completeFrom: number) => void;
  onClose?: (url: string, reason: string) => void;
}

export interface TimelineOptions {
  startLogin?: () => void;
  /** Without it the events stay in the order in which the relays sent them. */
  needSort?: boolean;
  needSaveToDb?: boolean;
}

export interface TimelineDeps
  extends Pick<Subscriptions, "subscribe" | "query">,
    Pick<EventLookups, "fetchEvent" | "addEventToCache">,
    Pick<SeenEvents, "getEventHints"> {
  database: Pick<IndexedDbService, "putEvents">;
  store: TimelineStore;
}

/** Follows one request. What is known of it from an earlier time shows at once, and only newer events are asked for. */
export function subscribeToRequest(
  deps: TimelineDeps,
  request: SubRequest,
  handlers: TimelineHandlers,
  options: TimelineOptions,
) {
  const { subscribe, fetchEvent, addEventToCache, getEventHints, database, store } = deps;
  const { filter } = request;
  const { startLogin, needSort = true, needSaveToDb = false } = options;
  const { limit } = filter;
  const timelineKey = generateTimelineKey(request);
  const release = store.hold(timelineKey);
  const urls = [...new Set(request.urls)];
  let subscription: Subscription | undefined;
  let isClosed = false;

  let known: NostrEvent[] = [];
  /** Seconds. Only what is newer is asked for. */
  let completeUntil = 0;
  /** What came of earlier answers that all broke off: everything is asked for again. */
  let fragment: NostrEvent[] = [];
  let events: NostrEvent[] = [];
  let isDone = false;
  const heardUrls = new Set<string>();
  /** Seconds. Some relay has sent nothing older, though it may have more. */
  let completeFrom: number | undefined;
  /** Seconds; what is later is new to the reader. */
  let newestKnownAt = Number.NEGATIVE_INFINITY;

  const isFull = (list: unknown[]) => limit !== undefined && list.length >= limit;

  async function recallEvents(): Promise<NostrEvent[]> {
    const ids = store.getEntry(timelineKey)?.listNewestIds(limit) ?? [];
    const recalled = await Promise.all(
      ids.map((id) => withTimeLimit(fetchEvent(id), REPLAY_TIME_LIMIT_MS).catch(() => undefined)),
    );
    return recalled.filter((event) => event !== undefined);
  }

  const joinKnown = () => mergeTwoTimelines(events, known).slice(0, limit);

  function save(saved: NostrEvent[]): void {
    if (!needSaveToDb || saved.length === 0) return;
    fireAndForget(() =>
      database.putEvents(saved.map((event) => ({ event, relays: getEventHints(event.id) }))),
    );
  }

  function handleEvent(event: NostrEvent): void {
    addEventToCache(event);
    if (!isDone) {
      if (!fragment.some(({ id }) => id === event.id)) events.push(event);
      return;
    }
    if (event.created_at > newestKnownAt) handlers.onNew?.(event);
    save([event]);
    if (heardUrls.size > 0) store.getEntry(timelineKey)?.add(event);
  }

  /** One relay alone that has sent all it holds is always asked for what comes after its own events. */
  function findLateUrls(): Set<string> {
    const isComplete = urls.length === 1 && known.length > 0;
    const silentUrls = isComplete ? [] : urls.filter((url) => !heardUrls.has(url));
    const lateBefore = known.length > 0 && store.getEntry(timelineKey)?.lateUrls;
    return new Set([...silentUrls, ...(lateBefore || [])]);
  }

  /** Gives the list to show. */
  function rememberEvents(): NostrEvent[] {
    const entry = store.getEntry(timelineKey);
    const outcome = { isSilent: heardUrls.size === 0, lateUrls: findLateUrls(), isCut: isFull(events) };
    if (entry && !entry.isEmpty && fragment.length === 0)
      return entry.joinNewer(events, outcome) ? joinKnown() : events;
    outcome.isCut ||= completeFrom !== undefined;
    store.set(timelineKey, new TimelineEntry(request, events, outcome));
    return events;
  }

  function handleEose(areAllDone: boolean): void {
    if (areAllDone && !isDone) {
      isDone = true;
      // The clock may be wrong, and a future date must not hide what follows.
      const times = [...events, ...known]
        .filter((event) => !isAheadOfClock(event))
        .map((event) => event.created_at);
      newestKnownAt = Math.max(newestKnownAt, ...times);
    }
    if (!needSort) {
      handlers.onEvents([...events], isDone);
      return;
    }
    events = sortEventsNewestFirst(events).slice(0, limit);
    if (!isDone) {
      handlers.onEvents(joinKnown(), false);
      return;
    }
    save(events);
    const last = limit !== undefined ? events[limit - 1] : undefined;
    const [newest] = known;
    handlers.onEvents(rememberEvents(), true);
    // Among the known ones below may be missing what a relay had while it was lost.
    const wasRelayLost = newest !== undefined && completeUntil < newest.created_at;
    if (last && wasRelayLost) completeFrom = Math.max(last.created_at, completeFrom ?? 0);
    // Mostly the limit has left out all that lies below.
    const isLeftOut = last !== undefined && completeFrom !== undefined && last.created_at >= completeFrom;
    if (completeFrom !== undefined && (wasRelayLost || !isLeftOut)) handleGap(completeFrom);
  }

  function handleGap(from: number): void {
    if (isClosed) return;
    if (!isDone) {
      completeFrom = Math.max(completeFrom ?? from, from);
      return;
    }
    store.getEntry(timelineKey)?.forgetBefore(from);
    handlers.onGap?.(from);
  }

  async function begin(): Promise<void> {
    const recalled = needSort ? await recallEvents() : [];
    if (isClosed) return;
    const entry = store.getEntry(timelineKey);
    if (urls.every((url) => entry?.lateUrls.has(url))) {
      fragment = recalled;
      events = [...fragment];
    } else known = recalled;
    const [newest] = known;
    // Another list may have wanted fewer, or the relay sends few at a time.
    if (entry?.isCut && !isFull(known)) completeFrom = known.at(-1)?.created_at;
    if (recalled.length > 0) handlers.onEvents(recalled, false);
    if (newest) completeUntil = Math.min(newest.created_at, entry?.completeUntil ?? newest.created_at);
    subscription = subscribe(urls, newest ? { ...filter, since: completeUntil + 1 } : filter, {
      startLogin,
      onclose: handlers.onClose,
      ongap: handleGap,
      onanswer: (url) => {
        heardUrls.add(url);
        // It has told only of what is newer than the others' events.
        const isPartial = newest && store.getEntry(timelineKey)?.lateUrls.has(url);
        if (!isPartial) handlers.onAnswer?.(url);
      },
      onevent: (event) => !isClosed && handleEvent(event),
      oneose: (areAllDone) => !isClosed && handleEose(areAllDone),
    });
  }

  /** The next one who opens the list asks also for what lost relays have not sent yet. */
  function noteLostRelays(): void {
    const lostAfter = isDone ? subscription?.getCompleteUntil?.(heardUrls) : undefined;
    if (lostAfter !== undefined) store.getEntry(timelineKey)?.noteLoss(Math.max(lostAfter, completeUntil));
  }

  begin();
  return {
    timelineKey,
    closer(): void {
      if (isClosed) return;
      isClosed = true;
      noteLostRelays();
      subscription?.close();
      release();
    },
  };
}
