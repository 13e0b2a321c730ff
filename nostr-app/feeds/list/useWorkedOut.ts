import { useEffect, useMemo, useRef, useState } from "react";

/**
 * Gives what `work` works out, each time it is another function. While that takes time the former result stays, and a
 * newer one takes its place as it comes, so that steady changes never hold it back.
 */
export function useWorkedOut<T>(work: () => T | Promise<T>, first: T): { value: T; isWorking: boolean } {
  const result = useMemo(work, [work]);
  const [latest, setLatest] = useState<{ of: unknown; value: T }>({ of: undefined, value: first });
  const runs = useRef({ last: 0, shown: 0 });

  useEffect(() => {
    const run = ++runs.current.last;
    function show(value: T) {
      if (run < runs.current.shown) return;
      runs.current.shown = run;
      setLatest({ of: result, value });
    }
    if (result instanceof Promise) {
      result.then(show, (error: unknown) => console.error("[feed] could not sort its notes:", error));
    } else runs.current.shown = run;
  }, [result]);

  if (result instanceof Promise) return { value: latest.value, isWorking: latest.of !== result };
  // Kept for when the next result takes time.
  if (latest.of !== result) setLatest({ of: result, value: result });
  return { value: result, isWorking: false };
}
