import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";

const SCROLL_PAUSE_MS = 100;

/**
 * Calls the newest `onRest` once a column has come to rest, or when it goes before that. To read its place in each frame
 * would lay the page out once more.
 */
export function useScrollRest(
  column: RefObject<HTMLElement>,
  onRest: (element: HTMLElement) => void,
  pauseMs = SCROLL_PAUSE_MS,
): void {
  const newest = useRef(onRest);
  newest.current = onRest;
  useEffect(() => {
    const element = column.current;
    if (!element) return;
    let pause: ReturnType<typeof setTimeout> | undefined;
    const rest = () => {
      pause = undefined;
      newest.current(element);
    };
    const wait = () => {
      clearTimeout(pause);
      pause = setTimeout(rest, pauseMs);
    };
    element.addEventListener("scroll", wait, { passive: true });
    return () => {
      element.removeEventListener("scroll", wait);
      if (pause === undefined) return;
      clearTimeout(pause);
      rest();
    };
  }, []);
}
