import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";

export interface ScrollReport {
  scrollDirection: "start" | "end" | undefined;
  reachStart: boolean;
  nearReachStart: boolean;
}

const REPORT_MS = 500;
const THRESHOLD_START = 44;
const THRESHOLD_END = 10;

/**
 * Tells, twice a second at most, which way a column is being scrolled and whether it stands near its top.
 * @param start where the column stands when it is first drawn
 */
export function useScrollDirection(
  ref: RefObject<HTMLElement>,
  onReport: (report: ScrollReport) => void,
  start = 0,
): void {
  const newest = useRef(onReport);
  newest.current = onReport;

  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    let last = start;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let scrollDirection: ScrollReport["scrollDirection"];
    function report() {
      timer = undefined;
      if (!element) return;
      const { scrollTop, clientHeight } = element;
      const moved = scrollTop - last;
      if (moved >= THRESHOLD_END || -moved >= THRESHOLD_START) {
        scrollDirection = moved > 0 ? "end" : "start";
        last = scrollTop;
      }
      newest.current({
        scrollDirection,
        reachStart: scrollTop <= 0,
        nearReachStart: scrollTop <= clientHeight,
      });
    }
    const listen = () => {
      timer ??= setTimeout(report, REPORT_MS);
    };
    element.addEventListener("scroll", listen, { passive: true });
    return () => {
      clearTimeout(timer);
      element.removeEventListener("scroll", listen);
    };
  }, []);
}
