import { useCallback, useEffect, useState } from "react";
import { threadService } from "../../services/singletons.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";

/** Of the first load, and of each page of older ones. */
export const REPLY_FETCH_LIMIT = 100;
const RETRY_AFTER_MS = 30_000;

type State = "loading" | "default" | "error";

/**
 * Keeps the replies to something loaded, and up to date while the page is on view: relays take only so many subscriptions.
 * What failed is tried again by itself, or with `retry`.
 */
export function useThreadSubscription(stuff: Stuff) {
  const isActive = usePageActive();
  const [{ state }, setStatus] = useState<{ state: State; loaded?: Stuff }>({ state: "loading" });
  const [attempt, setAttempt] = useState(0);
  const retry = useCallback(() => setAttempt((count) => count + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    if (!isActive) return;
    const ended = new AbortController();
    const { signal } = ended;
    let isHeld = true;
    // Who comes back finds the list as it was.
    setStatus((last) => (last.loaded === stuff ? last : { state: "loading" }));

    async function open(): Promise<void> {
      try {
        await threadService.subscribe(stuff, REPLY_FETCH_LIMIT);
        if (!signal.aborted) setStatus({ state: "default", loaded: stuff });
      } catch (error) {
        isHeld = false;
        if (signal.aborted) return;
        console.error("[note] could not load the replies:", error);
        setStatus({ state: "error" });
        await untilOnline(RETRY_AFTER_MS, signal);
        if (!signal.aborted) retry();
      }
    }
    void open();
    return () => {
      ended.abort();
      if (isHeld) void threadService.unsubscribe(stuff);
    };
  }, [isActive, stuff, attempt, retry]);

  return { state, retry };
}
