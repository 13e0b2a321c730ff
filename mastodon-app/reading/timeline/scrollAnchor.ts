import type { RefObject } from "preact";
import { useEffect, useRef } from "preact/hooks";
import type { ScrollAnchor } from "./storedWindow.ts";
import { useScrollRest } from "./useScrollRest.ts";

const EDGE_PX = 10;
/** The posts of the list itself: those that they answer to or quote come later, and so can't hold the place. */
const ENTRY_POSTS = "[data-state-post-id]:not(.compact-reply, .status-card, .status-card *)";

/** The topmost post that is really in view */
export function findAnchor(container: HTMLElement): ScrollAnchor | undefined {
  const { top, bottom } = container.getBoundingClientRect();
  for (const element of container.querySelectorAll<HTMLElement>(ENTRY_POSTS)) {
    const box = element.getBoundingClientRect();
    if (box.bottom > top + EDGE_PX && box.top < bottom - EDGE_PX) {
      return { itemId: element.dataset.statePostId?.split(" ")[0] ?? "", offset: box.top - top };
    }
  }
  return undefined;
}

/** Puts a post back to where it stood. */
export function restoreAnchor(container: HTMLElement, { itemId, offset }: ScrollAnchor): void {
  const element = container.querySelector(`[data-state-post-id~="${CSS.escape(itemId)}"]`);
  if (!element) return;
  const moved = element.getBoundingClientRect().top - container.getBoundingClientRect().top - offset;
  if (Math.abs(moved) > 1) container.scrollBy({ top: moved, behavior: "instant" });
}

/** Keeps the reader at the same post when the column gets another width. Not all browsers do so when a phone is turned. */
export function useHeldPlace(column: RefObject<HTMLElement>): void {
  const anchor = useRef<ScrollAnchor>();
  useScrollRest(column, (element) => {
    anchor.current = element.scrollTop > 0 ? findAnchor(element) : undefined;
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
      if (anchor.current) restoreAnchor(element, anchor.current);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
}
