import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../../../services/client/clientService.ts";
import { followTimeline, type TakeEvents } from "../../../services/client/timelines/followTimeline.ts";
import { mergeTwoTimelines } from "../../../services/client/timelines/mergeTimelines.ts";
import { NOTIFICATION_FETCH_LIMIT } from "../../../services/constants/limits.ts";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { isTooFarAhead } from "../../../services/events/eventOrder.ts";
import { getDefaultRelayUrls } from "../../../services/relays/relayUrls.ts";
import { NOTIFICATION_KINDS } from "./notificationKinds.ts";

const MAX_RELAYS = 5;
/** More than a night brings. A relay with few notifications has some from years ago. */
const MAX_PAGES_OF_GAP = 10;

/** Whether something may be missing between what the relays sent and what was stored on an earlier visit. */
function areApart([newestStored]: NostrEvent[], received: NostrEvent[]): boolean {
  const oldest = received.at(-1);
  return !!oldest && !!newestStored && newestStored.created_at < oldest.created_at - 1;
}

export interface NotificationTimelineDeps {
  client: Pick<
    ClientService,
    "getEventsFromIndexed" | "fetchRelayList" | "subscribeTimeline" | "loadMoreTimeline"
  >;
  /** For others who want to know of answers and reactions to the user's notes. */
  onReceived: (events: NostrEvent[]) => void;
}

/** Everything that tells one account of something, newest first, for all screens together. */
export function createNotificationTimelineService({ client, onReceived }: NotificationTimelineDeps) {
  const dataChangedListeners = new Set<() => void>();
  const newEventListeners = new Set<(event: NostrEvent) => void>();
  const loadingListeners = new Set<(isLoading: boolean) => void>();

  let currentPubkey: string | null = null;
  let events: NostrEvent[] = [];
  /** Of the relays that were followed first, then of those where the account has read since. */
  let timelineKeys: string[] = [];
  /** Seconds, of the newest event that the next page may hold. */
  let until: number | undefined;
  let initialLoading = false;
  let startPromise: Promise<void> | undefined;
  let followElsewhere = async (_urls: string[]) => {};
  /** Ends with the next start, restart or stop: whatever was asked for before reaches nobody. */
  let run = new AbortController();

  function listen<T>(listeners: Set<T>, listener: T): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  /** Only the list itself wants to know whether it still loads. */
  const isListOpen = () => loadingListeners.size > 0;

  function setEvents(next: NostrEvent[]): void {
    events = next;
    for (const listener of dataChangedListeners) listener();
  }

  function setLoading(isLoading: boolean): void {
    initialLoading = isLoading;
    for (const listener of loadingListeners) listener(isLoading);
  }

  async function chooseRelays(pubkey: string): Promise<string[]> {
    const read = await client.fetchRelayList(pubkey).then(
      (list) => list.read,
      () => [],
    );
    return read.length > 0 ? read.slice(0, MAX_RELAYS) : getDefaultRelayUrls();
  }

  /** Puts the next older page into the list; false when there is none. Fails when no relay could be asked. */
  async function loadMore(limit = NOTIFICATION_FETCH_LIMIT): Promise<boolean> {
    if (timelineKeys.length === 0 || until === undefined) return false;
    const { signal } = run;
    const pubkey = currentPubkey;
    const wanted = until;
    const page = await client.loadMoreTimeline(timelineKeys, wanted, limit);
    if (signal.aborted) return false;
    // Another gap has come up above it.
    if (until !== wanted) return true;
    const oldest = page.at(-1);
    until = oldest && oldest.created_at - 1;
    setEvents(
      mergeTwoTimelines(
        events,
        page.filter((event) => getEventAuthor(event) !== pubkey),
      ),
    );
    return oldest !== undefined;
  }

  function createFollower(pubkey: string, signal: AbortSignal) {
    const filter = { "#p": [pubkey], kinds: [...NOTIFICATION_KINDS], limit: NOTIFICATION_FETCH_LIMIT };
    const isWanted = (event: NostrEvent) => getEventAuthor(event) !== pubkey && !isTooFarAhead(event);

    function handleNew(event: NostrEvent): void {
      if (signal.aborted || !isWanted(event) || events.some(({ id }) => id === event.id)) return;
      events = mergeTwoTimelines(events, [event]);
      for (const listener of newEventListeners) listener(event);
      setEvents(events);
      onReceived([event]);
    }

    /** On a new device nobody waits for the slowest relay. */
    function showEarly(answer: NostrEvent[]): void {
      const wanted = answer.filter(isWanted);
      if (events.length === 0 && wanted.length > 0) setEvents(wanted);
    }

    let isFilling = false;

    /** The reader may be anywhere in the list: what is older stays, and what is missing joins it. */
    async function fillGaps(): Promise<void> {
      if (isFilling) return;
      isFilling = true;
      const isEventBelow = () => (events.at(-1)?.created_at ?? Number.POSITIVE_INFINITY) <= (until ?? 0);
      try {
        let pageCount = 0;
        while (isEventBelow() && pageCount < MAX_PAGES_OF_GAP && (await loadMore())) pageCount += 1;
        // They come back with the pages down to them.
        if (pageCount === MAX_PAGES_OF_GAP) {
          setEvents(events.filter(({ created_at }) => created_at > (until ?? 0)));
        }
      } catch (error) {
        console.warn("[notifications] what is missing comes at the end of the list:", error);
      }
      isFilling = false;
    }

    function handleGap(completeFrom: number): void {
      if (signal.aborted || (until !== undefined && until >= completeFrom)) return;
      until = completeFrom - 1;
      setEvents(events);
      void fillGaps();
    }

    function handleFirstAnswer(answer: NostrEvent[], hasAnswer: boolean): void {
      const received = answer.filter(isWanted);
      const isGapPossible = areApart(events, received);
      // Somebody may read the stored ones already. Otherwise they come back with the pages down to them.
      events = isGapPossible && !isListOpen() ? received : mergeTwoTimelines(received, events);
      const oldest = answer.at(-1);
      if (oldest) until = oldest.created_at - 1;
      // Nobody could be asked: what paging then says is true, and it goes on when the network is back.
      else if (!hasAnswer) until = (events.at(-1)?.created_at ?? Math.floor(Date.now() / 1000)) - 1;
      else until = undefined;
      onReceived(answer);
      setLoading(false);
      setEvents(events);
      if (isGapPossible) void fillGaps();
    }

    /** Of a relay that was lost or silent: its events belong between those of the others. */
    function handleLateAnswer(answer: NostrEvent[]): void {
      const wanted = answer.filter(isWanted);
      if (wanted.length === 0) return;
      onReceived(wanted);
      setEvents(mergeTwoTimelines(events, wanted));
    }

    const take =
      (handleAnswer: (answer: NostrEvent[], hasAnswer: boolean) => void): TakeEvents =>
      (answer, isDone, hasAnswer) =>
        isDone ? handleAnswer(answer, hasAnswer) : showEarly(answer);

    const followedUrls = new Set<string>();

    return {
      async showStored(): Promise<void> {
        const stored = await client.getEventsFromIndexed(filter).catch(() => []);
        const wanted = stored.filter(isWanted);
        if (!signal.aborted && wanted.length > 0) setEvents(mergeTwoTimelines(wanted, events));
      },

      /** Listens to these relays, and goes on listening to those that were given before. */
      async follow(urls: string[]): Promise<void> {
        const newUrls = urls.filter((url) => !followedUrls.has(url));
        const isFollowing = timelineKeys.length > 0;
        if (signal.aborted || (isFollowing && newUrls.length === 0)) return;
        for (const url of newUrls) followedUrls.add(url);
        try {
          const followed = await followTimeline(
            client,
            [{ urls: newUrls, filter }],
            {
              onNew: handleNew,
              onGap: handleGap,
              beginList: isFollowing ? undefined : take(handleFirstAnswer),
              joinList: take(handleLateAnswer),
              has: ({ id }) => events.some((event) => event.id === id),
              isWanted,
            },
            { signal, area: "notifications", needSaveToDb: true },
          );
          if (!signal.aborted) timelineKeys = [...timelineKeys, followed.timelineKey];
        } catch (error) {
          // The next start asks them again.
          for (const url of newUrls) followedUrls.delete(url);
          console.error("[notifications] could not subscribe:", error);
          if (!signal.aborted) setLoading(false);
        }
      },
    };
  }

  async function begin(pubkey: string): Promise<void> {
    run.abort();
    run = new AbortController();
    [timelineKeys, until] = [[], undefined];
    setLoading(true);
    const { showStored, follow } = createFollower(pubkey, run.signal);
    followElsewhere = follow;
    const [urls] = await Promise.all([chooseRelays(pubkey), showStored()]);
    await follow(urls);
  }

  function track(start: Promise<void>): Promise<void> {
    startPromise = start;
    void start.then(() => {
      if (startPromise === start) startPromise = undefined;
    });
    return start;
  }

  function stop(): void {
    run.abort();
    [currentPubkey, timelineKeys, until, startPromise] = [null, [], undefined, undefined];
    setLoading(false);
    setEvents([]);
  }

  return {
    stop,

    /**
     * Follows this account from now on, and no other. Settles when its relays are being asked. Once more, it asks those
     * where the account reads by now.
     */
    async start(pubkey: string): Promise<void> {
      if (currentPubkey === pubkey && (startPromise || timelineKeys.length > 0)) {
        // Another account may come meanwhile, with a follower of its own.
        const follow = followElsewhere;
        await startPromise;
        return follow(await chooseRelays(pubkey));
      }
      stop();
      currentPubkey = pubkey;
      return track(begin(pubkey));
    },

    /** Asks all relays again. What is shown stays until they have answered. */
    async restart(): Promise<void> {
      if (currentPubkey) await track(begin(currentPubkey));
    },

    loadMore,

    /** The same array until something in it changes. */
    getEvents: () => events,
    /** True until the relays have answered for the first time. */
    getInitialLoading: () => initialLoading,
    getUntil: () => until,
    hasMore: () => until !== undefined,

    /** These three return what ends the listening. */
    onDataChanged: (listener: () => void) => listen(dataChangedListeners, listener),
    onNewEvent: (listener: (event: NostrEvent) => void) => listen(newEventListeners, listener),
    onLoadingChanged: (listener: (isLoading: boolean) => void) => listen(loadingListeners, listener),
  };
}

export type NotificationTimelineService = ReturnType<typeof createNotificationTimelineService>;
