import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { isGoingToTop } from "./scrollToTop.ts";
import type { ScrollAnchor } from "./storedWindow.ts";
import { useScrollRest } from "./useScrollRest.ts";

const EDGE_PX = 10;
/** The posts of the list itself: those that they answer to or quote come later, and so can't hold the place. */
const ENTRY_POSTS = "[data-state-post-id]:not(.compact-reply, .status-card, .status-card *)";

/** What the reader sees, and how far below the top of the column */
export interface SeenPlace {
  element: HTMLElement;
  offset: number;
}

/** The topmost post or notification that is really in view */
export function findSeenPlace(container: HTMLElement): SeenPlace | undefined {
  const { top, bottom } = container.getBoundingClientRect();
  for (const element of container.querySelectorAll<HTMLElement>(`${ENTRY_POSTS}, .notification`)) {
    const box = element.getBoundingClientRect();
    if (box.bottom > top + EDGE_PX && box.top < bottom - EDGE_PX) return { element, offset: box.top - top };
  }
  return undefined;
}

/** Puts it back to where it stood. */
export function restoreSeenPlace(container: HTMLElement, { element, offset }: SeenPlace): void {
  if (!element.isConnected) return;
  const moved = element.getBoundingClientRect().top - container.getBoundingClientRect().top - offset;
  if (Math.abs(moved) > 1) container.scrollBy({ top: moved, behavior: "instant" });
}

/** The same for a list that is drawn anew, and in which a post stands only once */
export function findAnchor(container: HTMLElement): ScrollAnchor | undefined {
  const seen = findSeenPlace(container);
  return seen && { itemId: seen.element.dataset.statePostId?.split(" ")[0] ?? "", offset: seen.offset };
}

export function restoreAnchor(container: HTMLElement, { itemId, offset }: ScrollAnchor): void {
  const element = container.querySelector<HTMLElement>(`[data-state-post-id~="${CSS.escape(itemId)}"]`);
  if (element) restoreSeenPlace(container, { element, offset });
}

/**
 * Keeps the reader at the same place when the column gets another width, or other entries. Not all browsers do so when a
 * phone is turned, and Safari never does.
 */
export function useHeldPlace(column: RefObject<HTMLElement>, entries?: readonly unknown[]): void {
  const drawn = useRef(entries);
  const before = useRef<SeenPlace>();
  if (drawn.current !== entries) {
    const element = column.current;
    const isReading = element && element.scrollTop > 0 && !isGoingToTop(element);
    before.current = isReading ? findSeenPlace(element) : undefined;
    drawn.current = entries;
  }
  useLayoutEffect(() => {
    if (column.current && before.current) restoreSeenPlace(column.current, before.current);
    before.current = undefined;
  }, [entries]);

  const seen = useRef<SeenPlace>();
  useScrollRest(column, (element) => {
    seen.current = element.scrollTop > 0 ? findSeenPlace(element) : undefined;
  });
  useEffect(() => {
    const element = column.current;
    if (!element) return;
    let width = element.clientWidth;
    const observer = new ResizeObserver(() => {
      const { clientWidth } = element;
      // A hidden page has no sizes.
      if (clientWidth === 0 || clientWidth === width) return;
      width = clientWidth;
      if (seen.current) restoreSeenPlace(element, seen.current);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
}
