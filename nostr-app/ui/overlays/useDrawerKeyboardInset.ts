import { useEffect } from "react";
import { isInField } from "../navigation/pageFocus.ts";

const GAP_PX = 12;

/** How far the keyboard and the gap above it cover the focused field of the panel; 0 when they don't. */
function measureOverlap(panel: Element, viewport: VisualViewport): number {
  const field = document.activeElement;
  // Somebody who has enlarged the page sees less of it, too, and moves about in it.
  if (!field || !isInField() || !panel.contains(field) || viewport.scale > 1) return 0;
  const visibleBottom = viewport.offsetTop + viewport.height;
  if (window.innerHeight <= visibleBottom) return 0;
  return Math.max(field.getBoundingClientRect().bottom + GAP_PX - visibleBottom, 0);
}

/** Lifts a bottom panel so far that the on-screen keyboard doesn't cover the field somebody types in. */
export function useDrawerKeyboardInset(panel: HTMLElement | null, isEnabled: boolean): void {
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!isEnabled || !panel || !viewport) return;
    const update = () => {
      // The field is measured where it lies without a lift.
      panel.style.bottom = "";
      const overlap = measureOverlap(panel, viewport);
      if (overlap > 0) panel.style.bottom = `${overlap}px`;
    };
    const stop = new AbortController();
    const { signal } = stop;
    viewport.addEventListener("resize", update, { signal });
    viewport.addEventListener("scroll", update, { signal });
    document.addEventListener("focusin", update, { signal });
    document.addEventListener("focusout", update, { signal });
    update();
    return () => {
      stop.abort();
      panel.style.bottom = "";
    };
  }, [panel, isEnabled]);
}
