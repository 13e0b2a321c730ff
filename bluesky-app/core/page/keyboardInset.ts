import { isZoomed } from "../utils.ts";

/**
 * Keeps `--keyboard-inset` on an element at the height by which the on-screen keyboard covers the page. Phones
 * lay the keyboard over what is fixed to the bottom edge instead of making room for it.
 */
export function trackKeyboardInset(element: HTMLElement): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => {};
  const update = () => {
    const covered = isZoomed() ? 0 : window.innerHeight - viewport.height - viewport.offsetTop;
    element.style.setProperty("--keyboard-inset", `${Math.max(0, Math.round(covered))}px`);
  };
  const listeners = new AbortController();
  viewport.addEventListener("resize", update, { signal: listeners.signal });
  viewport.addEventListener("scroll", update, { signal: listeners.signal });
  update();
  return () => {
    listeners.abort();
    element.style.removeProperty("--keyboard-inset");
  };
}
