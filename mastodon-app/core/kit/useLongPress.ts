import { useEffect, useRef } from "preact/hooks";

const LONG_PRESS_MS = 600;
const MOVE_PX = 10;

/** Handlers for an element that answers to a finger that rests on it. The tap that ends the press is swallowed. */
export function useLongPress(onLongPress: (event: PointerEvent) => void) {
  const newest = useRef(onLongPress);
  newest.current = onLongPress;
  const press = useRef<{ x: number; y: number; timer: ReturnType<typeof setTimeout>; isLong: boolean }>();

  const stop = () => {
    clearTimeout(press.current?.timer);
  };
  useEffect(() => stop, []);

  return {
    onPointerDown(event: PointerEvent) {
      stop();
      press.current = undefined;
      if (event.pointerType === "mouse") return;
      const own = {
        x: event.clientX,
        y: event.clientY,
        isLong: false,
        timer: setTimeout(() => {
          own.isLong = true;
          newest.current(event);
        }, LONG_PRESS_MS),
      };
      press.current = own;
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x = clientX, y = clientY } = press.current ?? {};
      if (Math.hypot(clientX - x, clientY - y) > MOVE_PX) stop();
    },
    onPointerUp: stop,
    onPointerCancel: stop,
    onClickCapture(event: MouseEvent) {
      // Not every long press ends in a tap, and a press by key has no detail.
      if (!press.current?.isLong || event.detail === 0) return;
      press.current = undefined;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}
