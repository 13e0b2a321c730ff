import { useEffect, useRef } from "preact/hooks";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { useSentPosts } from "./useSentPosts.ts";

export const CHECK_INTERVAL_MS = 15_000;
const AWAY_MS = 3000;

/** Why a timeline looks for news: some time has passed, the page is in view again, or the user has sent a post. */
export type NewsOccasion = "interval" | "return" | "sent";

export interface NewsOptions {
  /** Resolves to whether there were newer posts, which it has shown or announced. */
  look: (occasion: NewsOccasion) => Promise<boolean>;
  /** While news are announced already, or nobody could tell of any */
  isPaused: boolean;
  intervalMs?: number;
  /** Somebody who reads further down needs no news as quickly. */
  isFarDown?: () => boolean;
}

/** Asks for newer posts whenever there may be some. */
export function useNews({ look, isPaused, intervalMs = CHECK_INTERVAL_MS, isFarDown }: NewsOptions): void {
  const newest = useRef({ look, isFarDown });
  newest.current = { look, isFarDown };
  const hiddenAt = useRef(0);

  useEffect(() => {
    if (isPaused) return;
    let count = 0;
    const timer = setInterval(() => {
      count++;
      const { look, isFarDown } = newest.current;
      const isDue = count % 2 === 0 || !isFarDown?.();
      if (isDue && document.visibilityState === "visible") void look("interval");
    }, intervalMs);
    return () => clearInterval(timer);
  }, [isPaused, intervalMs]);

  useSentPosts(() => newest.current.look("sent"));

  usePageVisibility((isVisible) => {
    if (!isVisible) hiddenAt.current = Date.now();
    else if (Date.now() - hiddenAt.current > AWAY_MS) void newest.current.look("return");
  });
}
