import { isTouchDevice } from "../device.ts";
import { ClickSuppressor } from "./clickSuppressor.ts";

const LONG_PRESS_TIMEOUT_MS = 500;
const LONG_PRESS_MOVE_CANCEL_THRESHOLD_PX = 10;
const LONG_PRESS_GHOST_CLICK_WINDOW_MS = 400;

const enabled = new WeakSet<HTMLElement>();

/** From now on the element receives a "long-press" event when it is pressed and held. */
export function enableLongPress(element: HTMLElement, holdMs = LONG_PRESS_TIMEOUT_MS): void {
  if (enabled.has(element)) return;
  enabled.add(element);
  const suppressor = new ClickSuppressor();
  let pressTimer: ReturnType<typeof setTimeout> | undefined;
  let ghostClickTimer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };

  const begin = (x: number, y: number) => {
    start = { x, y };
    clearTimeout(pressTimer);
    pressTimer = setTimeout(() => {
      clearTimeout(ghostClickTimer);
      suppressor.arm();
      element.dispatchEvent(new CustomEvent("long-press"));
    }, holdMs);
  };
  const end = () => {
    clearTimeout(pressTimer);
    if (!suppressor.isArmed) return;
    // A release that brings no click must leave the user's next one alone.
    clearTimeout(ghostClickTimer);
    ghostClickTimer = setTimeout(() => suppressor.disarm(), LONG_PRESS_GHOST_CLICK_WINDOW_MS);
  };
  /** The mouse may be released anywhere, or the press may turn into the drag of a link. */
  const endMousePress = () => {
    window.removeEventListener("mouseup", endMousePress, { capture: true });
    window.removeEventListener("dragstart", endMousePress, { capture: true });
    end();
  };

  element.addEventListener("mousedown", (event) => {
    if (event.button !== 0) return;
    begin(event.clientX, event.clientY);
    window.addEventListener("mouseup", endMousePress, { capture: true });
    window.addEventListener("dragstart", endMousePress, { capture: true });
  });
  element.addEventListener(
    "touchstart",
    (event) => {
      const touch = event.touches[0];
      if (touch) begin(touch.clientX, touch.clientY);
    },
    { passive: true },
  );
  element.addEventListener(
    "touchmove",
    (event) => {
      const touch = event.touches[0];
      if (!touch) return;
      const movedPx = Math.max(Math.abs(touch.clientX - start.x), Math.abs(touch.clientY - start.y));
      if (movedPx > LONG_PRESS_MOVE_CANCEL_THRESHOLD_PX) clearTimeout(pressTimer);
    },
    { passive: true },
  );
  element.addEventListener("touchend", end);
  element.addEventListener("touchcancel", end);
  element.addEventListener("contextmenu", (event) => {
    if (isTouchDevice()) event.preventDefault();
  });
}
