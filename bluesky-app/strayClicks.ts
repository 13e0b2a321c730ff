const findSurface = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest("dialog, .page") : null;

/**
 * The second click of a double click is meant for what got the first one: not for a question that has opened in between,
 * nor for the post that has come to light under a closed one.
 */
export function ignoreStrayClicks(signal?: AbortSignal): void {
  let surface: Element | null | undefined;
  const onClick = (event: MouseEvent) => {
    const pressed = findSurface(event.target);
    if (event.detail < 2 || surface === undefined) surface = pressed;
    if (pressed === surface) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("click", onClick, { capture: true, ...(signal && { signal }) });
}
