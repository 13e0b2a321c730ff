export interface PinScrollOptions {
  /** Where the scroller should stand; null ends the pinning. */
  targetY: number | (() => number | null);
  durationMs?: number;
  scroller?: HTMLElement | Window;
  shouldStop?: (currentY: number, lastPinnedY: number | undefined) => boolean;
}

/** Holds a scroll position for a moment while content around it still grows; the user's own scrolling ends it. */
export function pinScrollPosition({
  targetY,
  durationMs = 1000,
  scroller = window,
  shouldStop,
}: PinScrollOptions): () => void {
  const read = () => (scroller instanceof Window ? scroller.scrollY : scroller.scrollTop);
  const write = (top: number) => {
    if (scroller instanceof Window) scroller.scrollTo({ left: scroller.scrollX, top, behavior: "instant" });
    else scroller.scrollTop = top;
  };
  const startMs = performance.now();
  let lastPinnedY: number | undefined;
  let frame = 0;
  let isStopped = false;

  const stop = () => {
    isStopped = true;
    cancelAnimationFrame(frame);
    scroller.removeEventListener("touchmove", stop);
    scroller.removeEventListener("wheel", stop);
    window.removeEventListener("keydown", stop);
    window.removeEventListener("page-transition", stop);
  };
  const step = () => {
    if (shouldStop?.(read(), lastPinnedY)) {
      stop();
      return;
    }
    const target = typeof targetY === "function" ? targetY() : targetY;
    if (target === null) stop();
    if (target === null || isStopped) return;
    if (Math.abs(read() - target) >= 1) write(target);
    // The platform may not have gone all the way.
    lastPinnedY = read();
    if (performance.now() - startMs < durationMs) frame = requestAnimationFrame(step);
    else stop();
  };

  scroller.addEventListener("touchmove", stop, { passive: true });
  scroller.addEventListener("wheel", stop, { passive: true });
  window.addEventListener("keydown", stop);
  window.addEventListener("page-transition", stop);
  step();
  return stop;
}
