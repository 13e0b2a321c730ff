import { useCallback, useEffect, useState } from "react";
import { threadService } from "../../services/singletons.ts";
import type { Stuff } from "../../services/threads/stuff.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";

/** Of the first load, and of each page of older ones. */
export const REPLY_FETCH_LIMIT = 100;
const RETRY_AFTER_MS = 30_000;

/** Keeps the replies to something loaded and up to date. What failed is tried again by itself, or with `retry`. */
export function useThreadSubscription(stuff: Stuff) {
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const [attempt, setAttempt] = useState(0);
  const retry = useCallback(() => setAttempt((count) => count + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    const ended = new AbortController();
    const { signal } = ended;
    let isHeld = true;
    setState("loading");

    async function open(): Promise<void> {
      try {
        await threadService.subscribe(stuff, REPLY_FETCH_LIMIT);
        if (!signal.aborted) setState("default");
      } catch (error) {
        isHeld = false;
        if (signal.aborted) return;
        console.error("[note] could not load the replies:", error);
        setState("error");
        await untilOnline(RETRY_AFTER_MS, signal);
        if (!signal.aborted) retry();
      }
    }
    void open();
    return () => {
      ended.abort();
      if (isHeld) void threadService.unsubscribe(stuff);
    };
  }, [stuff, attempt, retry]);

  return { state, retry };
}
