import { startTransition, useEffect, useEffectEvent, useState } from "react";
import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";
import { hasBeenSilentSince } from "../../services/relays/silence.ts";
import { listenOnline } from "../../services/util/online.ts";

/** Relays can be silent while the network is there. */
const RETRY_AFTER_MS = 30_000;

interface Outcome<K, T> {
  key: K;
  isFetching: boolean;
  error: unknown;
  isSilent?: boolean;
  value?: T | undefined;
}

export interface Lookup<K, T> {
  isFetching: boolean;
  error: unknown;
  /** Nothing was found while relays were silent: it may be there all the same. */
  isSilent?: boolean;
  value: T | undefined;
  /** What was found last, also when that was for another key. */
  latest: { key: K; value?: T | undefined } | undefined;
}

/** What shows already stays as it is. */
const isSame = <K, T>(shown: Outcome<K, T> | undefined, next: Outcome<K, T>) =>
  shown?.key === next.key &&
  shown.value === next.value &&
  !shown.isFetching &&
  !shown.isSilent &&
  !next.isSilent &&
  !shown.error &&
  !next.error;

/**
 * Looks something up whenever the key changes, compared by identity; without a key nothing. When nothing was found, it
 * is looked up again once the network is back, and after a while when the relays were silent. The signal says that
 * nobody waits any longer. What `peek` knows at once shows until then.
 */
export function useLookup<K, T>(
  key: K | undefined,
  lookUp: (key: K, signal: AbortSignal) => Promise<T>,
  isFound: (value: T) => boolean = (value) => value !== undefined && value !== null,
  peek?: (key: K) => T | undefined,
): Lookup<K, T> {
  function findKnown(): Outcome<K, T> | undefined {
    const value = key === undefined ? undefined : peek?.(key);
    return key === undefined || value === undefined
      ? undefined
      : { key, isFetching: false, error: null, value };
  }
  const [found, setOutcome] = useState(findKnown);
  const outcome = found && found.key === key ? found : (findKnown() ?? found);
  const run = useEffectEvent(lookUp);
  const isEnough = useEffectEvent(isFound);

  useEffect(() => {
    if (key === undefined) return;
    const ended = new AbortController();
    const { signal } = ended;
    let stopWaiting = () => {};

    async function look(wantedKey: K): Promise<void> {
      const startMs = performance.now();
      const result = await run(wantedKey, signal).then(
        (value) => ({ value, error: null }),
        (error: unknown) => ({ value: undefined, error }),
      );
      if (signal.aborted) return;
      const isDone = result.value !== undefined && isEnough(result.value);
      // Relays can also refuse.
      const isUnanswered = result.error instanceof NoAnswerError || hasBeenSilentSince(startMs);
      const isSilent = !isDone && isUnanswered;
      // A whole list of rows can get its answers at once. A press in between doesn't wait for their drawing.
      const next = { key: wantedKey, isFetching: false, isSilent, ...result };
      startTransition(() => setOutcome((shown) => (shown && isSame(shown, next) ? shown : next)));
      if (isDone) return;

      function lookAgain(): void {
        stopWaiting();
        look(wantedKey);
      }
      const stopListening = listenOnline(() => {
        setOutcome({ key: wantedKey, isFetching: true, error: null, value: result.value });
        lookAgain();
      });
      // Behind the scenes: what the page says stays until there is something new.
      const timer = isSilent ? setTimeout(lookAgain, RETRY_AFTER_MS) : undefined;
      stopWaiting = () => {
        stopListening();
        clearTimeout(timer);
      };
    }

    look(key);
    return () => {
      ended.abort();
      stopWaiting();
    };
  }, [key]);

  if (outcome && outcome.key === key) return { ...outcome, value: outcome.value, latest: outcome };
  return { isFetching: key !== undefined, error: null, value: undefined, latest: outcome };
}
