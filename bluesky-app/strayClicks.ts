const BACK_BUTTONS = ".header-back-button, .floating-back-button";

/** The way back is the same on all pages: whoever presses it quickly wants to go as many steps. */
function findSurface(target: EventTarget | null): Element | "back" | null {
  const surface = target instanceof Element ? target.closest("dialog, .page") : null;
  const isBack = target instanceof Element && surface?.matches(".page") && target.closest(BACK_BUTTONS);
  return isBack ? "back" : surface;
}

/**
 * The second click of a double click is meant for what got the first one: not for a question that has opened in between,
 * nor for the post that has come to light under a closed one.
 */
export function ignoreStrayClicks(signal?: AbortSignal): void {
  let surface: ReturnType<typeof findSurface> | undefined;
  const onClick = (event: MouseEvent) => {
    const pressed = findSurface(event.target);
    if (event.detail < 2 || surface === undefined) surface = pressed;
    if (pressed === surface) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("click", onClick, { capture: true, ...(signal && { signal }) });
}
