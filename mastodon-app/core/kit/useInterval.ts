import { useEffect, useRef } from "preact/hooks";

/**
 * Calls the newest `callback` every `delay` milliseconds; null or false pauses. With `immediate` it also calls it at once.
 * A new callback alone never restarts the interval.
 */
export function useInterval(
  callback: () => void,
  delay: number | null | false,
  deps: unknown[] = [],
  immediate = false,
): void {
  const newest = useRef(callback);
  const isPaused = delay === null || delay === false;

  useEffect(() => {
    newest.current = callback;
  }, [callback, ...deps]);

  // Only a change of `immediate` asks for a call at once, never one of `delay`.
  useEffect(() => {
    if (immediate && !isPaused) newest.current();
  }, [immediate]);

  useEffect(() => {
    if (delay === null || delay === false) return;
    const timer = setInterval(() => newest.current(), delay);
    return () => clearInterval(timer);
  }, [delay]);
}
