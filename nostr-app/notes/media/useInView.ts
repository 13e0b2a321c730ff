import { type RefObject, useEffect } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { isMobileDevice } from "../../services/util/device.ts";

/** So long the page still moves after a phone was turned. */
const TURN_MS = 1000;

/**
 * Tells when a box comes into view, is in view as a whole, or has left it. With the second threshold alone browsers
 * report a box as gone when its edge is, and say nothing when it really leaves. It tells anew when `setting` changes.
 *
 * Turning a phone moves the box behind a film in full screen out of view, and not every phone tells the page of full
 * screen. A box that leaves like this is looked at again once a finger moves the page.
 */
export function useInView(
  box: RefObject<Element | null>,
  onReport: (isInView: boolean) => void,
  setting?: unknown,
): void {
  const getReport = useLatest(onReport);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer reports at once
  useEffect(() => {
    const element = box.current;
    if (!element) return;
    const ended = new AbortController();
    // Read with the first report: while notes are being drawn it would cost a layout.
    let viewWidth: number | undefined;
    let turnedAtMs = Number.NEGATIVE_INFINITY;
    const observer = new IntersectionObserver(
      (entries) => {
        const last = entries.at(-1);
        if (!last) return;
        viewWidth ??= window.innerWidth;
        if (window.innerWidth !== viewWidth) turnedAtMs = last.time;
        viewWidth = window.innerWidth;
        const isByTurning = !last.isIntersecting && last.time - turnedAtMs < TURN_MS && isMobileDevice();
        if (!isByTurning) return getReport()(last.isIntersecting);
        const lookAgain = () => {
          turnedAtMs = Number.NEGATIVE_INFINITY;
          observer.unobserve(element);
          observer.observe(element);
        };
        window.addEventListener("touchmove", lookAgain, { once: true, passive: true, signal: ended.signal });
      },
      { threshold: [0, 1] },
    );
    observer.observe(element);
    return () => {
      ended.abort();
      observer.disconnect();
    };
  }, [box, getReport, setting]);
}
