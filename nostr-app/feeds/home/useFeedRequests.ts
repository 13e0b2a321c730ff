import { useEffect, useEffectEvent, useRef, useState } from "react";
import { untilOnline } from "../../services/util/untilOnline.ts";

const RETRY_AFTER_MS = 30_000;

interface FeedRequestsOptions<T> {
  /** What is found for one of them is never shown for another; without one there is nothing to find. */
  owner: string | null;
  /** Another value has everything found anew; until then what was found stays. */
  version: unknown;
  load: (owner: string) => Promise<T>;
  /** What is known already for the first one. */
  first?: T | undefined;
}

/** Finds out what a feed has to ask for. Only the newest question counts, and one that fails is asked again. */
export function useFeedRequests<T>({ owner, version, load, first }: FeedRequestsOptions<T>): T | undefined {
  const [found, setFound] = useState<{ owner: string; value: T } | undefined>(
    owner !== null && first ? { owner, value: first } : undefined,
  );
  const known = useRef(found && { owner, version });
  const loadLatest = useEffectEvent(load);

  useEffect(() => {
    if (owner === null) return;
    if (known.current?.owner === owner && known.current.version === version) return;
    known.current = undefined;
    const ended = new AbortController();
    const { signal } = ended;
    async function find(wantedOwner: string): Promise<void> {
      while (!signal.aborted) {
        try {
          const value = await loadLatest(wantedOwner);
          if (!signal.aborted) setFound({ owner: wantedOwner, value });
          return;
        } catch (error) {
          console.error("[feed] could not find out whom to ask:", error);
          await untilOnline(RETRY_AFTER_MS, signal);
        }
      }
    }
    void find(owner);
    return () => ended.abort();
  }, [owner, version]);

  return found && found.owner === owner ? found.value : undefined;
}
