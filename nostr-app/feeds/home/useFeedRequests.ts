import { useEffect, useEffectEvent, useRef, useState } from "react";
import { askUntilAnswered } from "../../services/util/askUntilAnswered.ts";

/** After so long without an answer somebody wants to know what is the matter. */
const PATIENCE_MS = 15_000;

interface FeedRequestsOptions<T> {
  /** What is found for one of them is never shown for another; without one there is nothing to find. */
  owner: string | null;
  /** Another value has everything found anew; until then what was found stays. */
  version: unknown;
  load: (owner: string) => Promise<T>;
  /** What is known already for the first one. */
  first?: T | undefined;
}

interface FeedRequests<T> {
  found: T | undefined;
  /** Nothing has been found for a while. It goes on being looked for. */
  isLate: boolean;
  /** Looks for it at once. */
  retry: () => void;
}

/** Finds out what a feed has to ask for. Only the newest question counts, and one that fails is asked again. */
export function useFeedRequests<T>({ owner, version, load, first }: FeedRequestsOptions<T>): FeedRequests<T> {
  const [attempt, setAttempt] = useState(0);
  const [lateOwner, setLateOwner] = useState<string | null>(null);
  const [found, setFound] = useState<{ owner: string; value: T } | undefined>(
    owner !== null && first ? { owner, value: first } : undefined,
  );
  const known = useRef(found && { owner, version });
  const loadLatest = useEffectEvent(load);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    if (owner === null) return;
    if (known.current?.owner === owner && known.current.version === version) return;
    known.current = undefined;
    const ended = new AbortController();
    setLateOwner(null);
    const timer = setTimeout(() => setLateOwner(owner), PATIENCE_MS);
    void askUntilAnswered(async () => ({ owner, value: await loadLatest(owner) }), {
      signal: ended.signal,
      onFailure: (error) => console.error("[feed] could not find out whom to ask:", error),
    }).then((answer) => answer && setFound(answer));
    return () => {
      ended.abort();
      clearTimeout(timer);
    };
  }, [owner, version, attempt]);

  const value = found && found.owner === owner ? found.value : undefined;
  return {
    found: value,
    isLate: value === undefined && owner !== null && lateOwner === owner,
    retry: () => setAttempt((count) => count + 1),
  };
}
