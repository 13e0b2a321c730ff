import type { NostrEvent } from "nostr-tools/core";
import { keepRelaysConnected, watchSilentRelays } from "../../relays/keepRelaysConnected.ts";
import type { SubRequest } from "../relayChoice.ts";
import type { TimelineHandlers, TimelineOptions } from "./timelineRequest.ts";
import type { Timelines } from "./timelines.ts";

/** Takes the whole answer so far. `hasAnswer` says at its end whether any relay has given one. */
export type TakeEvents = (events: NostrEvent[], isDone: boolean, hasAnswer: boolean) => void;

export interface FollowHandlers extends Pick<TimelineHandlers, "onAnswer" | "onGap" | "onClose"> {
  onEvents: TakeEvents;
  /** `lateUrl` is a relay that had to be asked again. */
  onNew: (event: NostrEvent, lateUrl?: string) => void;
  /** A relay that was lost or silent is asked again, alone: gives who takes its answer. */
  takeLate: (url: string) => TakeEvents;
}

export interface FollowOptions extends TimelineOptions {
  /** Ends it: after that no handler is called. */
  signal: AbortSignal;
  /** For the log. */
  area: string;
}

/** Follows a list for as long as somebody wants it. Relays that are lost or stay silent are asked again by themselves. */
export async function followTimeline(
  { subscribeTimeline }: Pick<Timelines, "subscribeTimeline">,
  requests: SubRequest[],
  handlers: FollowHandlers,
  { signal, area, ...options }: FollowOptions,
): Promise<{ timelineKey: string }> {
  let markFirst = () => {};
  const first = new Promise<void>((resolve) => {
    markFirst = resolve;
  });

  function listen(asked: SubRequest[], take: TakeEvents, lateUrl?: string) {
    const silence = watchSilentRelays([...new Set(asked.flatMap(({ urls }) => urls))], askAgain);
    return subscribeTimeline(
      asked,
      {
        onNew: (event) => signal.aborted || handlers.onNew(event, lateUrl),
        onAnswer: (url) => {
          if (signal.aborted) return;
          silence.hear(url);
          handlers.onAnswer?.(url);
        },
        onGap: (completeFrom) => signal.aborted || handlers.onGap?.(completeFrom),
        onClose: (url, reason) => {
          if (signal.aborted) return;
          silence.handleClose(url);
          handlers.onClose?.(url, reason);
          askAgain(url, reason);
        },
        onEvents: (events, isDone) => {
          if (signal.aborted) return;
          take(events, isDone, isDone && silence.end());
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
    return listen(alone, handlers.takeLate(url), url);
  });
  function askAgain(url: string, reason: string): void {
    reconnect(url, reason).catch((error: unknown) => console.warn(`[${area}] relay stays away:`, error));
  }

  const { closer, timelineKey } = await listen(requests, handlers.onEvents);
  if (signal.aborted) closer();
  else signal.addEventListener("abort", closer);
  return { timelineKey };
}
