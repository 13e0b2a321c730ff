import { useEffect, useState } from "preact/hooks";
import { LatestRun } from "../../core/util/latestRun.ts";

export interface Loaded<Value> {
  value: Value;
  state: "loading" | "default" | "error";
  /** Why the last load has failed */
  error?: unknown;
  reload: () => void;
}

/** What a page shows whole. A failed load keeps what was there; each change of `key` loads anew. */
export function useLoaded<Value>(load: () => Promise<Value>, first: Value, key?: unknown): Loaded<Value> {
  const [value, setValue] = useState(first);
  const [state, setState] = useState<Loaded<Value>["state"]>("loading");
  const [error, setError] = useState<unknown>();
  const [runs] = useState(() => new LatestRun());

  async function reload() {
    setState("loading");
    try {
      const found = await runs.run(load);
      if (found === undefined) return;
      setValue(() => found);
      setState("default");
    } catch (reason) {
      setError(reason);
      setState("error");
    }
  }
  useEffect(() => void reload(), [key]);
  return { value, state, error, reload: () => void reload() };
}
