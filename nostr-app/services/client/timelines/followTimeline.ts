import type { NostrEvent } from "nostr-tools/core";
import { keepRelaysConnected, watchSilentRelays } from "../../relays/keepRelaysConnected.ts";
import type { SubRequest } from "../relayChoice.ts";
import type { TimelineHandlers, TimelineOptions } from "./timelineRequest.ts";
import type { Timelines } from "./timelines.ts";

/**
 * Takes the whole answer so far. `hasAnswer` says at its end whether any relay has given one; `completeUntil`, in seconds,
 * is when the list last had all of what those relays hold.
 */
export type TakeEvents = (
  events: NostrEvent[],
  isDone: boolean,
  hasAnswer: boolean,
  completeUntil: number | undefined,
) => void;

export interface FollowHandlers extends Pick<TimelineHandlers, "onAnswer" | "onClose"> {
  /** Takes the first answer. Without it there is a list already, and that answer joins it, too. */
  beginList?: TakeEvents | undefined;
  /** Whether that answer has joined notes that somebody was reading already: there may be others between them. */
  hasJoinedOlder?: () => boolean;
  /** Takes what a relay that was lost or silent answers when it is asked again, alone. */
  joinList: TakeEvents;
  onNew: (event: NostrEvent) => void;
  /** From before `completeFrom`, in seconds, events may be missing. */
  onGap: (completeFrom: number) => void;
  /** A full answer that ends with an event of the list leaves none out. Without it all may. */
  has?: (event: NostrEvent) => boolean;
  /** False for what the list never holds: that says nothing of what it lacks. */
  isWanted?: (event: NostrEvent) => boolean;
  /** Seconds. Up to then the list has all; asked when a relay is lost. Without it `has` tells. */
  getCompleteUntil?: () => number | undefined;
}

export interface FollowOptions extends TimelineOptions {
  /** Ends it: after that no handler is called. */
  signal: AbortSignal;
  /** For the log. */
  area: string;
  /** The same for all relays, of a list that is there already. */
  completeUntil?: number | undefined;
}

/** Follows a list for as long as somebody wants it. Relays that are lost or stay silent are asked again by themselves. */
export async function followTimeline(
  { subscribeTimeline }: Pick<Timelines, "subscribeTimeline">,
  requests: SubRequest[],
  handlers: FollowHandlers,
  { signal, area, completeUntil: firstCompleteUntil, ...options }: FollowOptions,
): Promise<{ timelineKey: string }> {
  let markFirst = () => {};
  const first = new Promise<void>((resolve) => {
    markFirst = resolve;
  });

  /** Of relays that were lost, until they are really there again. */
  const completeAtLoss = new Map<string, number>();

  /** A relay sends its newest events: a full answer may leave out older ones than its last. */
  function findCut(events: NostrEvent[]): NostrEvent | undefined {
    const isFull = events.length >= (requests[0]?.filter.limit ?? Number.POSITIVE_INFINITY);
    return isFull ? events.findLast((event) => handlers.isWanted?.(event) ?? true) : undefined;
  }

  /** When it ends above what the list has of that relay, more lies between. */
  function findGap(events: NostrEvent[], completeUntil: number | undefined): number | undefined {
    const last = findCut(events);
    if (!last) return undefined;
    const isReached = completeUntil === undefined ? handlers.has?.(last) : last.created_at <= completeUntil;
    return isReached ? undefined : last.created_at;
  }

  function listen(asked: SubRequest[], lateUrl?: string) {
    const completeUntil = lateUrl === undefined ? firstCompleteUntil : completeAtLoss.get(lateUrl);
    const begin = lateUrl === undefined ? handlers.beginList : undefined;
    const take = begin ?? handlers.joinList;
    const silence = watchSilentRelays([...new Set(asked.flatMap(({ urls }) => urls))], askAgain);
    return subscribeTimeline(
      asked,
      {
        onNew: (event) => {
          if (signal.aborted) return;
          if (lateUrl) completeAtLoss.delete(lateUrl);
          handlers.onNew(event);
        },
        onAnswer: (url) => {
          if (signal.aborted) return;
          silence.hear(url);
          handlers.onAnswer?.(url);
        },
        onGap: (completeFrom) => signal.aborted || handlers.onGap(completeFrom),
        onClose: (url, reason) => {
          if (signal.aborted) return;
          silence.handleClose(url);
          handlers.onClose?.(url, reason);
          const until = handlers.getCompleteUntil?.();
          if (until !== undefined && !completeAtLoss.has(url)) completeAtLoss.set(url, until);
          askAgain(url, reason);
        },
        onEvents: (events, isDone) => {
          if (signal.aborted) return;
          const lateGap = begin ? undefined : findGap(events, completeUntil);
          take(events, isDone, isDone && silence.end(), completeUntil);
          const hasJoinedOlder = begin && isDone && handlers.hasJoinedOlder?.();
          const gap = hasJoinedOlder ? findCut(events)?.created_at : lateGap;
          if (gap !== undefined) handlers.onGap(gap);
          if (isDone) markFirst();
        },
      },
      options,
    );
  }

  const reconnect = keepRelaysConnected(signal, async (url) => {
    // Until then the list is replaced as a whole.
    await first;
    const alone = requests
      .filter(({ urls }) => urls.includes(url))
      .map(({ filter }) => ({ urls: [url], filter }));
    return listen(alone, url);
  });
  function askAgain(url: string, reason: string): void {
    reconnect(url, reason).catch((error: unknown) => console.warn(`[${area}] relay stays away:`, error));
  }

  const { closer, timelineKey } = await listen(requests);
  if (signal.aborted) closer();
  else signal.addEventListener("abort", closer);
  return { timelineKey };
}
