import { type RefObject, useState } from "react";
import { modalManager } from "../overlays/modalManager.ts";
import type { useInfiniteScroll } from "./useInfiniteScroll.ts";

/** Title bar and tabs stand above it then, and nothing of the list. */
const MIN_TOP_PX = 50;

/** Whoever has opened something over the list comes back to it as it was: it may belong to a row. */
export function isTopInView(top: Element | null): boolean {
  if (modalManager.modals.length > 0) return false;
  if (!top) return true;
  // A page that another one covers lies unscrolled until it comes back.
  return top.checkVisibility() && top.getBoundingClientRect().top >= MIN_TOP_PX;
}

/** Calls back each time that the reader comes to the top. Returns what ends it. */
export function listenTopInView(top: Element | null, onTop: () => void): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      if (entries.at(-1)?.isIntersecting) onTop();
    },
    { rootMargin: `${-MIN_TOP_PX}px 0px 0px` },
  );
  if (top) observer.observe(top);
  return () => observer.disconnect();
}

/** For a reader further down the last row on the screen stays when others join above it. */
export function useKeepShown<T>(
  top: RefObject<Element | null>,
  items: T[],
  list: Pick<ReturnType<typeof useInfiniteScroll<T>>, "visibleItems" | "setShowCount">,
  getKey: (item: T) => string,
) {
  const last = list.visibleItems.at(-1);
  const lastKey = last && getKey(last);
  const [shown, setShown] = useState({ items, lastKey });
  if (shown.items === items && shown.lastKey === lastKey) return;
  const place = shown.items === items ? -1 : items.findIndex((item) => getKey(item) === shown.lastKey);
  const isKept = place >= list.visibleItems.length && !isTopInView(top.current);
  if (isKept) list.setShowCount((count) => Math.max(count, place + 1));
  setShown({ items, lastKey: isKept ? shown.lastKey : lastKey });
}
