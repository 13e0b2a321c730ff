/**
 * Some phones lay their keyboard over the page in place of making room for it: buttons at the lower edge would be gone
 * while one types. Keeps the height that it covers as `--keyboard-height` on an element, until the returned function is
 * called.
 */
export function avoidKeyboard(element: HTMLElement | null): () => void {
  const { visualViewport: view } = window;
  if (!view || !element) return () => {};
  const measure = () => {
    // What a page that is zoomed in doesn't show is under no keyboard.
    const covered = view.scale > 1.01 ? 0 : innerHeight - view.height - view.offsetTop;
    element.style.setProperty("--keyboard-height", `${Math.max(0, Math.round(covered))}px`);
  };
  measure();
  view.addEventListener("resize", measure);
  view.addEventListener("scroll", measure);
  return () => {
    view.removeEventListener("resize", measure);
    view.removeEventListener("scroll", measure);
  };
}
