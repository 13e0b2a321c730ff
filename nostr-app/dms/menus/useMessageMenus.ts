import { type MouseEvent, type RefObject, type TouchEvent, useEffect, useRef, useState } from "react";
import { supportsHover } from "../../services/util/device.ts";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";

/** Longer than for a note: a message is also text that one may want to touch. Milliseconds. */
const LONG_PRESS_MS = 500;

export type OpenMenu =
  | { name: "overlay"; originRect: DOMRect }
  | { name: "context"; originRect: DOMRect; anchorPoint: { x: number; y: number } }
  | { name: "emoji" };

/** Opens a message's menus by a long press or a right click. `content` is what they place themselves by. */
export function useMessageMenus(content: RefObject<HTMLElement | null>) {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hasFired = useRef(false);
  const close = () => setMenu(null);
  // The drawer with all emoji follows upon a menu, and closes by itself.
  const closeMenu = () => setMenu((open) => (open?.name === "emoji" ? open : null));
  useModalEntry(menu !== null && menu.name !== "emoji", closeMenu, { reportsRemoval: false });
  useEffect(() => () => clearTimeout(timer.current), []);

  const stopPress = () => clearTimeout(timer.current);
  const handlers = {
    onTouchStartCapture: () => {
      stopPress();
      hasFired.current = false;
      timer.current = setTimeout(() => {
        const originRect = content.current?.getBoundingClientRect();
        if (!originRect) return;
        hasFired.current = true;
        setMenu({ name: "overlay", originRect });
      }, LONG_PRESS_MS);
    },
    onTouchMoveCapture: stopPress,
    onTouchCancelCapture: stopPress,
    onTouchEndCapture: (event: TouchEvent) => {
      stopPress();
      if (hasFired.current && event.cancelable) event.preventDefault();
    },
    onContextMenuCapture: (event: MouseEvent) => {
      if (!supportsHover()) return;
      const originRect = content.current?.getBoundingClientRect();
      if (!originRect) return;
      event.preventDefault();
      event.stopPropagation();
      setMenu({ name: "context", originRect, anchorPoint: { x: event.clientX, y: event.clientY } });
    },
  };
  return { menu, handlers, close, openEmoji: () => setMenu({ name: "emoji" }) };
}
