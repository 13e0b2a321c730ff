import { useCallback, useLayoutEffect, useRef } from "react";

/** A function, always the same one, that gives the value of the latest drawing: for what runs after a press or a wait. */
export function useLatest<T>(value: T): () => T {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return useCallback(() => latest.current, []);
}
