import { useEffect, useRef } from "preact/hooks";

/** Calls the newest callback when the page comes to the front or leaves it. */
export function usePageVisibility(callback: (isVisible: boolean) => void): void {
  const newest = useRef(callback);
  newest.current = callback;
  useEffect(() => {
    const tell = () => newest.current(document.visibilityState === "visible");
    document.addEventListener("visibilitychange", tell);
    return () => document.removeEventListener("visibilitychange", tell);
  }, []);
}
