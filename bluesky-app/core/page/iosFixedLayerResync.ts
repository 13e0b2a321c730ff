import { isIOS, raf } from "../utils.ts";

const SETTLE_MS = 150;
/** The resync scrolls too; without the pause it would call for the next one. */
const SUPPRESS_MS = 500;

async function nudgeScroll(): Promise<void> {
  await raf();
  await raf();
  const { scrollX: x, scrollY: y } = window;
  const largestY = Math.max(0, document.documentElement.scrollHeight - window.innerHeight);
  const nudgedY = y < largestY ? y + 1 : Math.max(0, y - 1);
  if (nudgedY === y) return;
  window.scrollTo(x, nudgedY);
  await raf();
  window.scrollTo(x, y);
}

/** iOS can leave fixed layers, such as the footer, out of place; a scroll of one pixel makes it place them anew. */
export function resyncIOSFixedLayers(): void {
  if (isIOS()) void nudgeScroll();
}

/** Resyncs after every change of the visible area. The client leaves it off. Returns its remover. */
export function installIOSFixedLayerResync(): () => void {
  if (!isIOS()) return () => {};
  const listeners = new AbortController();
  let settleTimer: ReturnType<typeof setTimeout> | undefined;
  let suppressTimer: ReturnType<typeof setTimeout> | undefined;
  let isSuppressed = false;

  const resync = () => {
    isSuppressed = true;
    resyncIOSFixedLayers();
    clearTimeout(suppressTimer);
    suppressTimer = setTimeout(() => {
      isSuppressed = false;
    }, SUPPRESS_MS);
  };
  const schedule = () => {
    if (isSuppressed) return;
    clearTimeout(settleTimer);
    settleTimer = setTimeout(resync, SETTLE_MS);
  };

  const { signal } = listeners;
  window.visualViewport?.addEventListener("resize", schedule, { signal });
  window.visualViewport?.addEventListener("scroll", schedule, { signal });
  window.addEventListener("scrollend", schedule, { signal });
  window.addEventListener("pageshow", schedule, { signal });
  return () => {
    clearTimeout(settleTimer);
    clearTimeout(suppressTimer);
    listeners.abort();
  };
}
