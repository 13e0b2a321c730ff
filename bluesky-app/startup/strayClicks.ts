const BACK_BUTTONS = ".header-back-button, .floating-back-button";

/** Taps aren't counted by the platform as the clicks of a mouse are. */
const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_PX = 30;

function isDoubleTap(tap: MouseEvent, previous: MouseEvent | undefined): boolean {
  const isTap = tap.detail > 0 && !("pointerType" in tap && tap.pointerType === "mouse");
  if (!isTap || !previous || tap.timeStamp - previous.timeStamp > DOUBLE_TAP_MS) return false;
  return Math.hypot(tap.clientX - previous.clientX, tap.clientY - previous.clientY) < DOUBLE_TAP_PX;
}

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
  let previous: MouseEvent | undefined;
  const onClick = (event: MouseEvent) => {
    const pressed = findSurface(event.target);
    const isRepeated = event.detail > 1 || isDoubleTap(event, previous);
    previous = event;
    if (!isRepeated || surface === undefined) surface = pressed;
    if (pressed === surface) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("click", onClick, { capture: true, ...(signal && { signal }) });
}
