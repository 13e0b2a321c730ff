import { useEffect, useRef } from "react";
import { LONG_PRESS_DELAY } from "../../services/constants/limits.ts";

/** Handlers for a button that does something else when it is held. The click that ends a long press does nothing. */
export function useLongPress(onClick: () => void, onLongPress: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const wasLong = useRef(false);
  const stop = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    onPointerDown() {
      stop();
      wasLong.current = false;
      timer.current = setTimeout(() => {
        wasLong.current = true;
        onLongPress();
      }, LONG_PRESS_DELAY);
    },
    onPointerUp: stop,
    // A finger that goes on to scroll never comes up here.
    onPointerCancel: stop,
    onPointerLeave: stop,
    onClick() {
      if (!wasLong.current) onClick();
      wasLong.current = false;
    },
  };
}
