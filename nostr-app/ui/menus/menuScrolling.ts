import { useEffect } from "react";

const isScrollable = (list: Element) => list.scrollHeight > list.clientHeight;

/** Keeps the page in its place while a menu is open. */
export function usePageScrollLock(isLocked: boolean): void {
  useEffect(() => {
    if (!isLocked) return;
    const block = (event: Event) => {
      if (event.cancelable) event.preventDefault();
    };
    document.addEventListener("wheel", block, { passive: false });
    document.addEventListener("touchmove", block, { passive: false });
    return () => {
      document.removeEventListener("wheel", block);
      document.removeEventListener("touchmove", block);
    };
  }, [isLocked]);
}

/** Lets wheel and finger scroll a menu's own list, past the lock of the page. For the list's `ref`. */
export function allowOwnScrolling(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  const keep = (event: Event) => {
    if (isScrollable(list)) event.stopPropagation();
  };
  list.addEventListener("wheel", keep, { passive: true });
  list.addEventListener("touchmove", keep, { passive: true });
  return () => {
    list.removeEventListener("wheel", keep);
    list.removeEventListener("touchmove", keep);
  };
}
