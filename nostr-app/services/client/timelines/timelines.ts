import type { NostrEvent } from "nostr-tools/core";
import { sortEventsNewestFirst } from "../../events/eventOrder.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import { NoAnswerError } from "../lookups/lookUp.ts";
import type { SubRequest } from "../relayChoice.ts";
import { mergeTimelines, mergeTwoTimelines, takeNewest } from "./mergeTimelines.ts";
import type { TimelineEntry } from "./timelineEntry.ts";
import {
  subscribeToRequest,
  type TimelineDeps,
  type TimelineHandlers,
  type TimelineOptions,
} from "./timelineRequest.ts";
import { generateMultipleTimelinesKey, TimelineStore } from "./timelineStore.ts";

/** Relays that gave no answer last time get no longer once the others are done. */
const SILENT_TIME_LIMIT_MS = 1000;

/** What one request gives for a page of older events. */
interface RequestPage {
  /** The newest first. */
  events: NostrEvent[];
  /** Otherwise a relay may have more: they come from memory alone. */
  isComplete: boolean;
  /** Seconds. A relay that sends fewer than it is asked for may have more before that. */
  completeFrom: number;
}

const NO_GAP = Number.NEGATIVE_INFINITY;
const NOTHING: RequestPage = { events: [], isComplete: false, completeFrom: NO_GAP };

/** Lists of notes, each made of one request or many. */
export function createTimelines(given: Omit<TimelineDeps, "store">) {
  const store = new TimelineStore();
  const deps: TimelineDeps = { ...given, store };
  const { query, fetchEvent, addEventToCache } = given;

  /** Asks the relays for `count` events from `until` on, which no page had yet. */
  async function askForOlder(entry: TimelineEntry, until: number, count: number): Promise<RequestPage> {
    const { urls, filter } = entry;
    // Without a relay to ask, what is known is all there is.
    let isComplete = urls.length === 0;
    let completeFrom = NO_GAP;
    const known = entry.listIdsOfCutSecond(until + 1);
    async function ask(before: number, limit: number): Promise<NostrEvent[]> {
      completeFrom = NO_GAP;
      const question = { ...filter, until: before, limit };
      const answer = await query(urls, question, {
        onanswer: () => {
          isComplete = true;
        },
        ongap: (from) => {
          completeFrom = Math.max(completeFrom, from);
        },
      });
      return answer.filter(({ id, created_at }) => created_at >= completeFrom && !known.has(id));
    }
    let answer = known.size > 0 ? await ask(until + 1, count + known.size) : [];
    // A relay that sends few at a time may never get beyond those of one second.
    const isStuck = answer.length === 0 && completeFrom !== NO_GAP;
    if (known.size === 0 || isStuck) answer = await ask(until, count);
    const events = sortEventsNewestFirst(answer).slice(0, count);
    for (const event of events) addEventToCache(event);
    const isCut = completeFrom !== NO_GAP || events.length >= count;
    entry.joinOlder(events, until, { isSilent: !isComplete, isCut });
    return { events, isComplete, completeFrom };
  }

  async function loadMoreOfRequest(key: string, until: number, limit: number): Promise<RequestPage> {
    const entry = store.getEntry(key);
    if (!entry) return { ...NOTHING, isComplete: true };
    const ids = entry.listIdsOfPage(until, limit);
    const recalled = await Promise.all(ids.map((id) => fetchEvent(id).catch(() => undefined)));
    const loaded = recalled.filter((event) => event !== undefined);
    if (loaded.length >= limit) return { events: loaded, isComplete: true, completeFrom: NO_GAP };
    const oldest = loaded.at(-1);
    const page = await askForOlder(entry, oldest ? oldest.created_at - 1 : until, limit - loaded.length);
    return { ...page, events: [...loaded, ...page.events] };
  }

  /**
   * Seconds back to which a page leaves nothing out. Without the relays that had notes before it would have a gap, or end
   * the list too early. But one relay that has gone must not stop the reader, and neither must those that stay away.
   */
  function findCompleteFrom(keys: string[], pages: RequestPage[]): number {
    const isNetworkThere = pages.some(({ isComplete }) => isComplete);
    const isEmpty = pages.every(({ events }) => events.length === 0);
    let withNotesCount = 0;
    const missing: number[] = [];
    for (const [index, { events, isComplete }] of pages.entries()) {
      const entry = store.getEntry(keys[index] ?? "");
      if (!entry || entry.isEmpty) continue;
      withNotesCount += 1;
      if (entry.waitsForPage(isComplete, isNetworkThere))
        missing.push(events.at(-1)?.created_at ?? Number.POSITIVE_INFINITY);
    }
    const isOutage = missing.length > 0 && (isEmpty || missing.length >= withNotesCount / 2);
    return isOutage ? Math.max(...missing) : NO_GAP;
  }

  async function loadMoreOfRequests(keys: string[], until: number, limit: number): Promise<NostrEvent[]> {
    const isSilent = (key: string) => store.getEntry(key)?.isSilent ?? false;
    const isOneAnswering = !keys.every(isSilent);
    const pages = keys.map((key) => ({
      isAwaited: !isSilent(key),
      page: loadMoreOfRequest(key, until, limit).catch(() => NOTHING),
    }));
    await Promise.all(pages.filter(({ isAwaited }) => isAwaited).map(({ page }) => page));
    const timeLimitMs = isOneAnswering ? SILENT_TIME_LIMIT_MS : undefined;
    const found = await Promise.all(
      pages.map(({ page }) => withTimeLimit(page, timeLimitMs).catch(() => NOTHING)),
    );
    const completeFrom = Math.max(findCompleteFrom(keys, found), ...found.map((page) => page.completeFrom));
    const events = found
      .flatMap((page) => page.events)
      .filter(({ created_at }) => created_at >= completeFrom);
    const isKnown = completeFrom === NO_GAP && found.some(({ isComplete }) => isComplete);
    if (events.length === 0 && found.length > 0 && !isKnown) throw new NoAnswerError();
    const distinct = new Map(events.toReversed().map((event) => [event.id, event]));
    return takeNewest(sortEventsNewestFirst([...distinct.values()]), limit);
  }

  return {
    /** Tells of the list once half of the requests are complete, and again whenever more is there. */
    async subscribeTimeline(
      requests: SubRequest[],
      { onEvents, onNew, onAnswer, onGap, onClose }: TimelineHandlers,
      options: TimelineOptions = {},
    ): Promise<{ closer: () => void; timelineKey: string }> {
      const timelineKey = generateMultipleTimelinesKey(requests);
      const release = store.hold(timelineKey);
      const lists = requests.map((): NostrEvent[] => []);
      const newIds = new Set<string>();
      let doneCount = 0;
      let isClosed = false;

      const subscriptions = requests.map((request, index) =>
        subscribeToRequest(
          deps,
          request,
          {
            onAnswer,
            onGap,
            onClose,
            onEvents: (events, isDone) => {
              lists[index] = events;
              if (isDone) doneCount += 1;
              if (isClosed || doneCount < Math.floor(requests.length / 2)) return;
              onEvents(mergeTimelines(lists, request.filter.limit), doneCount === requests.length);
            },
            onNew: (event) => {
              if (isClosed || newIds.has(event.id)) return;
              newIds.add(event.id);
              // Until all are complete the list is told of again as a whole.
              if (doneCount < requests.length) lists[index] = mergeTwoTimelines([event], lists[index] ?? []);
              onNew?.(event);
            },
          },
          options,
        ),
      );
      store.set(
        timelineKey,
        subscriptions.map((subscription) => subscription.timelineKey),
      );
      // Nobody to ask: the list is complete as it is.
      if (requests.length === 0) queueMicrotask(() => !isClosed && onEvents([], true));

      return {
        timelineKey,
        closer(): void {
          if (isClosed) return;
          isClosed = true;
          for (const { closer } of subscriptions) closer();
          release();
        },
      };
    },

    /**
     * Older events, newest first. An empty list means that there are none; it fails when no relay could be asked.
     * `until` is in seconds. Several keys are those of one list that is followed at several places.
     */
    async loadMoreTimeline(
      key: string | readonly string[],
      until: number,
      limit: number,
    ): Promise<NostrEvent[]> {
      // Nothing is older than a note from the beginning of time, and relays refuse the question.
      if (until < 0) return [];
      if (typeof key !== "string") {
        const requestKeys = key.flatMap((one) => {
          const value = store.get(one);
          return Array.isArray(value) ? value : one;
        });
        return loadMoreOfRequests([...new Set(requestKeys)], until, limit);
      }
      const value = store.get(key);
      if (Array.isArray(value)) return loadMoreOfRequests(value, until, limit);
      const { events, isComplete } = await loadMoreOfRequest(key, until, limit);
      if (events.length === 0 && !isComplete) throw new NoAnswerError();
      return events;
    },
  };
}

export type Timelines = ReturnType<typeof createTimelines>;
