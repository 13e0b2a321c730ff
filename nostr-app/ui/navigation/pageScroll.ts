import { createContext, type RefObject, useContext, useLayoutEffect, useMemo, useRef } from "react";
import { holdPlace } from "./holdPlace.ts";

/** Where a page was left. It outlives the page itself, which may be made anew when it comes to the top again. */
export interface ScrollMemory {
  top: number;
  /** What the user had before their eyes. What stands above it can grow meanwhile. */
  anchor?: Anchor | undefined;
}

interface Anchor {
  element: WeakRef<Element>;
  /** How far below the window's top. */
  y: number;
  /** The entry of a list around it: a page made anew has the same. */
  entry: { name: string; y: number } | undefined;
}

export const ScrollMemoryContext = createContext<ScrollMemory>({ top: 0 });

/** The area that a page scrolls in; none where it scrolls with the window. */
export type ScrollAreaRef = RefObject<HTMLElement | null> | undefined;

export const getScroller = (area: ScrollAreaRef): Element => area?.current ?? document.documentElement;

/** The window's own scrolling is told to the window only. */
export const getScrollEvents = (area: ScrollAreaRef): EventTarget => area?.current ?? window;

/** The client grows behind it, where the user already scrolls. */
const isLastScreenShown = () => globalThis.lastScreen?.host.isConnected ?? false;

/** What says that the user wants to be elsewhere. */
const USER_EVENTS = ["wheel", "touchstart", "pointerdown", "click", "keydown"];
/** What can lead to another page, before the browser has told of the last scrolling. */
const LEAVING_EVENTS = ["click", "keydown", "popstate"];
const GIVE_UP_AFTER_MS = 10_000;

function forget(memory: ScrollMemory): void {
  memory.top = 0;
  memory.anchor = undefined;
}

/** What was pressed, or else what lies in the middle of the page. */
function findAnchor({ target }: Event, content: Element): ScrollMemory["anchor"] {
  const { left, width } = content.getBoundingClientRect();
  const isPressed = target instanceof Element && target !== content && content.contains(target);
  const element = isPressed ? target : document.elementFromPoint(left + width / 2, window.innerHeight / 2);
  if (!element || !content.contains(element)) return undefined;
  const entry = element.closest("[data-entry]");
  const name = entry?.getAttribute("data-entry");
  return {
    element: new WeakRef(element),
    y: element.getBoundingClientRect().top,
    entry: entry && name ? { name, y: entry.getBoundingClientRect().top } : undefined,
  };
}

/** How far what the user saw lies from where it was; undefined while it isn't there. */
function measureShift({ element, y, entry }: Anchor, content: Element): number | undefined {
  const seen = element.deref();
  if (seen?.checkVisibility()) return seen.getBoundingClientRect().top - y;
  const again = entry && content.querySelector(`[data-entry="${CSS.escape(entry.name)}"]`);
  return again ? again.getBoundingClientRect().top - entry.y : undefined;
}

/**
 * Goes to a place that may be there only once the page has loaded, and stays there while what stands above it grows.
 * `signal` ends that, and so does the user.
 */
function restore(
  area: ScrollAreaRef,
  content: Element,
  { top, anchor }: ScrollMemory,
  signal: AbortSignal,
  onDone: () => void,
) {
  const scroller = getScroller(area);
  let isFound = false;
  let height = 0;
  /** False when there is nothing to wait for any more. */
  const follow = () => {
    if (!isFound) {
      scroller.scrollTop = top;
      if (scroller.scrollTop < top - 1) return true;
    }
    if (top === 0 || !anchor) return false;
    const shift = measureShift(anchor, content);
    if (shift !== undefined) scroller.scrollTop += Math.round(shift);
    height = content.clientHeight;
    isFound ||= shift !== undefined;
    // The entry follows when more of the list has been drawn.
    return isFound || anchor.entry !== undefined;
  };
  if (!follow()) return onDone();

  const observer = new ResizeObserver(() => follow() || finish());
  const done = new AbortController();
  function end() {
    done.abort();
    observer.disconnect();
    clearTimeout(timer);
  }
  function finish() {
    end();
    onDone();
  }
  const timer = setTimeout(finish, GIVE_UP_AFTER_MS);
  signal.addEventListener("abort", end, { signal: done.signal });
  for (const type of USER_EVENTS) {
    window.addEventListener(type, finish, { signal: done.signal, capture: true, passive: true });
  }
  // Not all that scrolls a page is told to it before: a search of the browser's own, a reader for the blind.
  const leaveWhenMoved = () => {
    if (!isFound || !anchor || content.clientHeight !== height) return;
    if (Math.abs(measureShift(anchor, content) ?? 0) >= 1) finish();
  };
  getScrollEvents(area).addEventListener("scroll", leaveWhenMoved, { signal: done.signal, passive: true });
  observer.observe(content);
}

/**
 * Keeps the place of a page while it is not on view. `content` is what grows while the page loads, and another `reader`
 * finds the page at its top. Gives what brings it there, also before it has come back.
 */
export function usePageScroll(
  isActive: boolean,
  area: ScrollAreaRef,
  content: RefObject<Element | null>,
  reader: string | null,
) {
  const memory = useContext(ScrollMemoryContext);
  const restoring = useRef<AbortController>(undefined);
  const lastReader = useRef(reader);

  // Stands before the effect that goes to the place: reader and page can change in one step.
  useLayoutEffect(() => {
    if (lastReader.current !== reader) forget(memory);
    lastReader.current = reader;
  }, [reader, memory]);

  // In the same step that hides the page: the shorter document scrolls by itself, which is not the user's place.
  useLayoutEffect(() => {
    if (!isActive || !content.current) return;
    const scroller = getScroller(area);
    const mine = new AbortController();
    restoring.current = mine;
    if (isLastScreenShown()) {
      memory.top = scroller.scrollTop;
      mine.abort();
    } else restore(area, content.current, { ...memory }, mine.signal, () => mine.abort());
    const events = getScrollEvents(area);
    const page = content.current;
    const save = (event: Event) => {
      if (!mine.signal.aborted) return;
      memory.top = scroller.scrollTop;
      memory.anchor = event.type === "scroll" ? undefined : findAnchor(event, page);
    };
    const shown = new AbortController();
    events.addEventListener("scroll", save, { signal: shown.signal, passive: true });
    holdPlace(scroller, events, page, shown.signal, () => mine.signal.aborted);
    for (const type of LEAVING_EVENTS) {
      window.addEventListener(type, save, { signal: shown.signal, capture: true, passive: true });
    }
    return () => {
      mine.abort();
      shown.abort();
    };
  }, [isActive, area, content, memory]);

  return useMemo(
    () => ({
      scrollToTop(behavior: ScrollBehavior = "smooth") {
        restoring.current?.abort();
        forget(memory);
        const isCovered = isLastScreenShown() || !content.current?.checkVisibility();
        if (!isCovered) getScroller(area).scrollTo({ top: 0, behavior });
      },
    }),
    [area, content, memory],
  );
}
