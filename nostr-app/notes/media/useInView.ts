import { type RefObject, useEffect } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";

/**
 * Tells when a box comes into view, is in view as a whole, or has left it. With the second threshold alone browsers
 * report a box as gone when its edge is, and say nothing when it really leaves. It tells anew when `setting` changes.
 */
export function useInView(
  box: RefObject<Element | null>,
  onReport: (isInView: boolean) => void,
  setting?: unknown,
): void {
  const getReport = useLatest(onReport);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer reports at once
  useEffect(() => {
    if (!box.current) return;
    const observer = new IntersectionObserver(
      (entries) => {
        const last = entries.at(-1);
        if (last) getReport()(last.isIntersecting);
      },
      { threshold: [0, 1] },
    );
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [box, getReport, setting]);
}
