/*
 * Reads the value from memory under the page's history key at the first drawing, and writes the
 * newest one back when the component goes.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import type { HistoryMemory } from "./HistoryMemory.ts";
import { useHistoryKey } from "./useHistoryKey.ts";

/** State that Back and Forward find as it was left. */
export function useKeptState<Value>(memory: HistoryMemory<Value>, first: Value) {
  const getPlace = useHistoryKey();
  const [value, setValue] = useState(() => memory.get(getPlace()) ?? first);
  const newest = useRef(value);
  newest.current = value;
  // This cleanup belongs to the first drawing, so it reads the value through a ref.
  useEffect(() => () => memory.set(getPlace(), newest.current), []);
  return [value, setValue] as const;
}
