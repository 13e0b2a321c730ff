/*
 * Shows a button that leads back to the top, either of the page's own scroll area or of the
 * window. The area uses the browser's smooth scrolling, the window an animation made here, frame
 * by frame.
 */
import { ArrowUp } from "lucide-react";
import type { MouseEvent } from "react";
import { useIsOverPlayer } from "../../providers/hooks/useIsOverPlayer.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../controls/Button.tsx";
import { joinClasses } from "../joinClasses.ts";
import { useWantsTop } from "./DeepBrowsing.tsx";
import type { ScrollAreaRef } from "./pageScroll.ts";
import "./ScrollToTopButton.css";

const DURATION_MS = 500;

/**
 * Maps 0 to 1 onto itself, slow at both ends: 0.25 gives 0.125, 0.5 gives 0.5 and 0.75 gives
 * 0.875.
 */
const easeInOut = (part: number) => (part < 0.5 ? 2 * part ** 2 : -1 + (4 - 2 * part) * part);

/** The browser's own smooth scrolling takes its time over a long list. Ends once another page has come. */
function scrollWindowToTop(button: Element): void {
  const start = window.scrollY;
  const startedAtMs = performance.now();
  const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
  const step = (nowMs: number) => {
    if (!button.checkVisibility()) return;
    // A frame's timestamp can lie before the start, hence the lower bound of 0. With reduced
    // motion the first frame jumps to the top.
    const part = isStill ? 1 : Math.min(1, Math.max(0, nowMs - startedAtMs) / DURATION_MS);
    // From 4000 px, half the time leads to 2000. Instant, as a smooth scroll in each frame would
    // lag behind.
    window.scrollTo({ top: start * (1 - easeInOut(part)), behavior: "instant" });
    if (part < 1) requestAnimationFrame(step);
  };
  requestAnimationFrame(step);
}

interface ScrollToTopButtonProps {
  scrollAreaRef?: ScrollAreaRef;
  className?: string;
}

/** Comes when the user, far down in a list, begins to scroll back. */
export function ScrollToTopButton({ scrollAreaRef, className }: ScrollToTopButtonProps) {
  const t = useMessages();
  const isVisible = useWantsTop();
  const isOverPlayer = useIsOverPlayer();
  function handleClick({ currentTarget }: MouseEvent) {
    if (scrollAreaRef) scrollAreaRef.current?.scrollTo({ top: 0, behavior: "smooth" });
    else scrollWindowToTop(currentTarget);
  }
  return (
    <div
      className={joinClasses("to-top", className)}
      data-shown={isVisible || undefined}
      data-over-player={isOverPlayer || undefined}
    >
      <Button variant="secondary-2" aria-label={t("Back to top")} disabled={!isVisible} onClick={handleClick}>
        <ArrowUp aria-hidden />
      </Button>
    </div>
  );
}
