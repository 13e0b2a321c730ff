import { useEffect, useEffectEvent, useState } from "react";
import { listenOnline } from "../../services/util/online.ts";

interface Outcome<K, T> {
  key: K;
  isFetching: boolean;
  error: unknown;
  value?: T | undefined;
}

export interface Lookup<K, T> {
  isFetching: boolean;
  error: unknown;
  value: T | undefined;
  /** What was found last, also when that was for another key. */
  latest: { key: K; value?: T | undefined } | undefined;
}

/**
 * Looks something up whenever the key changes, compared by identity; without a key nothing. When nothing was found, it
 * is looked up again once the network is back.
 */
export function useLookup<K, T>(
  key: K | undefined,
  lookUp: (key: K) => Promise<T>,
  isFound: (value: T) => boolean = (value) => value !== undefined && value !== null,
): Lookup<K, T> {
  const [outcome, setOutcome] = useState<Outcome<K, T>>();
  const run = useEffectEvent(lookUp);
  const isEnough = useEffectEvent(isFound);

  useEffect(() => {
    if (key === undefined) return;
    const wanted = new AbortController();
    const { signal } = wanted;

    async function look(wantedKey: K): Promise<void> {
      const result = await run(wantedKey).then(
        (value) => ({ value, error: null }),
        (error: unknown) => ({ value: undefined, error }),
      );
      if (signal.aborted) return;
      setOutcome({ key: wantedKey, isFetching: false, ...result });
      if (result.value !== undefined && isEnough(result.value)) return;
      const stopListening = listenOnline(() => {
        stopListening();
        setOutcome({ key: wantedKey, isFetching: true, error: null, value: result.value });
        look(wantedKey);
      });
      signal.addEventListener("abort", stopListening);
    }

    look(key);
    return () => wanted.abort();
  }, [key]);

  if (outcome && outcome.key === key) return { ...outcome, value: outcome.value, latest: outcome };
  return { isFetching: key !== undefined, error: null, value: undefined, latest: outcome };
}
