import { type RefObject, useEffect } from "react";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";

/**
 * What still changes in a page that has left the screen is laid out while the browser has time. Otherwise the press that
 * brings the page back waits for it.
 */
export function useHiddenLayout(page: RefObject<Element | null>, isHidden: boolean): void {
  useEffect(() => {
    const element = page.current;
    if (!isHidden || !element) return;
    let isDue = false;
    const observer = new MutationObserver(() => {
      if (isDue) return;
      isDue = true;
      runWhenIdle(() => {
        isDue = false;
        // Whoever asks for a place gets a finished layout.
        element.firstElementChild?.getBoundingClientRect();
      });
    });
    observer.observe(element, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [page, isHidden]);
}
