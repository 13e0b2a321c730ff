import type { NostrEvent } from "nostr-tools/core";
import { compareEvents, sortEventsNewestFirst } from "../../events/eventOrder.ts";
import { withTimeLimit } from "../../util/withTimeLimit.ts";
import { NoAnswerError } from "../lookups/lookUp.ts";
import type { SubRequest } from "../relayChoice.ts";
import { mergeTimelines } from "./mergeTimelines.ts";
import {
  subscribeToRequest,
  type TimelineDeps,
  type TimelineHandlers,
  type TimelineOptions,
} from "./timelineRequest.ts";
import {
  createRefs,
  generateMultipleTimelinesKey,
  TIMELINE_REFS_LIMIT,
  TimelineStore,
  toDated,
} from "./timelineStore.ts";

/** Relays that gave no answer last time get no longer once the others are done. */
const SILENT_TIME_LIMIT_MS = 1000;

/** After so many the list goes on without a relay. */
const MAX_MISSED_PAGES = 2;

/** Lists of notes, each made of one request or many. */
export function createTimelines(given: Omit<TimelineDeps, "store">) {
  const store = new TimelineStore();
  const deps: TimelineDeps = { ...given, store };
  const { query, fetchEvent, addEventToCache } = given;

  async function loadMoreOfRequest(key: string, until: number, limit: number): Promise<NostrEvent[]> {
    const entry = store.getEntry(key);
    if (!entry) return [];
    const start = entry.refs.findIndex(([, createdAt]) => createdAt <= until);
    const refs = start < 0 ? [] : entry.refs.slice(start, start + limit);
    const recalled = await Promise.all(refs.map(([id]) => fetchEvent(id).catch(() => undefined)));
    const loaded = recalled.filter((event) => event !== undefined);
    const missingCount = limit - loaded.length;
    if (missingCount <= 0) return loaded;

    let hasAnswer = false;
    const onanswer = () => {
      hasAnswer = true;
    };
    const oldest = loaded.at(-1);
    const filter = { ...entry.filter, until: oldest ? oldest.created_at - 1 : until, limit: missingCount };
    const found = sortEventsNewestFirst(await query(entry.urls, filter, { onanswer })).slice(0, missingCount);
    for (const event of found) addEventToCache(event);
    entry.isSilent = !hasAnswer;
    if (!hasAnswer && loaded.length + found.length === 0) throw new NoAnswerError();

    const oldestRef = entry.refs.at(-1);
    // A page that begins far below would leave out what lies between.
    if (!oldestRef || until >= oldestRef[1] - 1) {
      const older = found.filter((event) => !oldestRef || compareEvents(event, toDated(oldestRef)) < 0);
      entry.refs = [...entry.refs, ...createRefs(older)].slice(0, TIMELINE_REFS_LIMIT);
    }
    return [...loaded, ...found];
  }

  /**
   * A page without relays that had notes before would leave a gap in the list, or end it too early. One relay that has
   * gone must not stop the reader, and neither must those that stay away.
   */
  function isMissingNotes(keys: string[], hasFailed: boolean[], isEmpty: boolean): boolean {
    let withNotesCount = 0;
    let missingCount = 0;
    for (const [index, key] of keys.entries()) {
      const entry = store.getEntry(key);
      if (!entry?.refs.length) continue;
      withNotesCount += 1;
      entry.missedPages = hasFailed[index] ? (entry.missedPages ?? 0) + 1 : 0;
      if (entry.missedPages > 0 && entry.missedPages <= MAX_MISSED_PAGES) missingCount += 1;
    }
    return missingCount > 0 && (isEmpty || missingCount >= withNotesCount / 2);
  }

  async function loadMoreOfRequests(keys: string[], until: number, limit: number): Promise<NostrEvent[]> {
    const isSilent = (key: string) => store.getEntry(key)?.isSilent ?? false;
    const isOneAnswering = !keys.every(isSilent);
    const pages = keys.map((key) => ({
      isAwaited: !isSilent(key),
      page: loadMoreOfRequest(key, until, limit),
    }));
    // One that fails before anybody waits for it is no error of the page.
    for (const { page } of pages) page.catch(() => {});
    await Promise.allSettled(pages.filter(({ isAwaited }) => isAwaited).map(({ page }) => page));
    const results = await Promise.allSettled(
      pages.map(({ page }) => withTimeLimit(page, isOneAnswering ? SILENT_TIME_LIMIT_MS : undefined)),
    );
    const events = results.flatMap((result) => (result.status === "fulfilled" ? result.value : []));
    const hasFailed = results.map(({ status }) => status === "rejected");
    const isIncomplete = isMissingNotes(keys, hasFailed, events.length === 0);
    if (results.length > 0 && (hasFailed.every(Boolean) || isIncomplete)) throw new NoAnswerError();
    const distinct = new Map(events.toReversed().map((event) => [event.id, event]));
    return sortEventsNewestFirst([...distinct.values()]).slice(0, limit);
  }

  return {
    /** Tells of the list once half of the requests are complete, and again whenever more is there. */
    async subscribeTimeline(
      requests: SubRequest[],
      { onEvents, onNew, onAnswer, onClose }: TimelineHandlers,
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
     * `until` is in seconds.
     */
    async loadMoreTimeline(key: string, until: number, limit: number): Promise<NostrEvent[]> {
      const value = store.get(key);
      if (Array.isArray(value)) return loadMoreOfRequests(value, until, limit);
      return loadMoreOfRequest(key, until, limit);
    },
  };
}
