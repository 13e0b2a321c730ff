import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { LONG_PRESS_DELAY } from "../../services/constants/limits.ts";

/** A finger that goes further wants to scroll. */
const MAX_FINGER_MOVE = 10;

export type PressPhase = "none" | "pressed" | "held";

interface PressOptions {
  /** An ordinary press: begun and ended on the control, and not held. */
  onPress: (press: { isByKeyboard: boolean; control: Element }) => void;
  /** As soon as the control has been held for `holdDelay` milliseconds. */
  onHold?: () => void;
  /** The end of a press that was held, if it ends on the control. */
  onHeldRelease?: () => void;
  holdDelay?: number;
}

interface Press {
  x: number;
  y: number;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** Undefined once it has left the control or become a scroll. */
  phase: PressPhase | undefined;
  hasEnded: boolean;
}

/**
 * Handlers for a button that is pressed or held. Each tap does one thing once; a scroll, a selection of text, a press of
 * another mouse button and the second half of a double click do nothing.
 */
export function usePress({ onPress, onHold, onHeldRelease, holdDelay = LONG_PRESS_DELAY }: PressOptions) {
  const current = useRef<Press>(undefined);
  const [phase, setPhase] = useState<PressPhase>("none");
  const getOnHold = useLatest(onHold);
  useEffect(() => () => clearTimeout(current.current?.timer), []);

  function end(press: Press): void {
    clearTimeout(press.timer);
    press.hasEnded = true;
    setPhase("none");
  }

  function cancel(): void {
    const press = current.current;
    if (!press || press.hasEnded) return;
    press.phase = undefined;
    end(press);
  }

  const handlers = {
    onPointerDown({ button, isPrimary, clientX: x, clientY: y }: PointerEvent) {
      cancel();
      if (button !== 0 || !isPrimary) return;
      const press: Press = { x, y, timer: undefined, phase: "pressed", hasEnded: false };
      current.current = press;
      setPhase("pressed");
      if (!onHold) return;
      press.timer = setTimeout(() => {
        press.phase = "held";
        setPhase("held");
        getOnHold()?.();
      }, holdDelay);
    },
    onPointerMove({ pointerType, clientX, clientY }: PointerEvent) {
      const press = current.current;
      if (!press || pointerType === "mouse") return;
      const move = Math.max(Math.abs(clientX - press.x), Math.abs(clientY - press.y));
      if (move > MAX_FINGER_MOVE) cancel();
    },
    onPointerUp() {
      const press = current.current;
      if (!press || press.hasEnded) return;
      end(press);
      if (press.phase === "held") onHeldRelease?.();
    },
    onPointerCancel: cancel,
    onPointerLeave: cancel,
    /** The menu that a long press opens would end it. */
    onContextMenu(event: MouseEvent) {
      if (onHold && current.current?.hasEnded === false) event.preventDefault();
    },
    onClick(click: MouseEvent<Element>) {
      const isByKeyboard = click.detail === 0;
      const press = current.current;
      current.current = undefined;
      const isPress = press?.phase === "pressed" && click.detail === 1;
      if (isByKeyboard || isPress) onPress({ isByKeyboard, control: click.currentTarget });
    },
  };
  return { phase, handlers };
}
