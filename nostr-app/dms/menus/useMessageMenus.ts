import {
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  type SyntheticEvent,
  type TouchEvent,
  useEffect,
  useRef,
  useState,
} from "react";
import { supportsHover } from "../../services/util/device.ts";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";

/** Longer than for a note: a message is also text that one may want to touch. Milliseconds. */
const LONG_PRESS_MS = 500;

export type OpenMenu =
  | { name: "overlay"; originRect: DOMRect }
  | { name: "context"; originRect: DOMRect; anchorPoint: { x: number; y: number } }
  | { name: "emoji" };

/** Its enlarged pictures, its dialogs and its drawer lie elsewhere on the page, but tell a message of their events too. */
const isWithin = ({ target, currentTarget }: SyntheticEvent) =>
  target instanceof Node && currentTarget.contains(target);

/** Opens a message's menus by a long press, a right click or Enter. `content` is what they place themselves by. */
export function useMessageMenus(content: RefObject<HTMLElement | null>) {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** What has come of the touch that is under way. */
  const touch = useRef<"begun" | "held">(undefined);
  const close = () => setMenu(null);
  // The drawer with all emoji follows upon a menu, and closes by itself.
  const closeMenu = () => setMenu((open) => (open?.name === "emoji" ? open : null));
  useModalEntry(menu !== null && menu.name !== "emoji", closeMenu, { reportsRemoval: false });
  useEffect(() => () => clearTimeout(timer.current), []);

  function stopPress() {
    clearTimeout(timer.current);
    if (touch.current === "begun") touch.current = undefined;
  }
  const handlers = {
    onTouchStartCapture: (event: TouchEvent) => {
      stopPress();
      touch.current = isWithin(event) ? "begun" : undefined;
      if (!touch.current) return;
      timer.current = setTimeout(() => {
        const originRect = content.current?.getBoundingClientRect();
        if (!originRect) return;
        touch.current = "held";
        setMenu({ name: "overlay", originRect });
      }, LONG_PRESS_MS);
    },
    onTouchMoveCapture: stopPress,
    onTouchCancelCapture: stopPress,
    onTouchEndCapture: (event: TouchEvent) => {
      stopPress();
      if (touch.current === "held" && event.cancelable) event.preventDefault();
      touch.current = undefined;
    },
    onContextMenuCapture: (event: MouseEvent) => {
      // With the menu open, a right click anywhere moves it there.
      const isOnMenu = event.target instanceof Element && event.target.closest(".message-layer") !== null;
      if (!supportsHover()) {
        // The browser's menu for a picture or a link would end the long press.
        if (touch.current) event.preventDefault();
        return;
      }
      if (!isWithin(event) && !isOnMenu) return;
      const originRect = content.current?.getBoundingClientRect();
      if (!originRect) return;
      event.preventDefault();
      event.stopPropagation();
      setMenu({ name: "context", originRect, anchorPoint: { x: event.clientX, y: event.clientY } });
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== "Enter" || event.target !== event.currentTarget) return;
      const originRect = content.current?.getBoundingClientRect();
      if (!originRect) return;
      event.preventDefault();
      const { left, top, width, height } = originRect;
      const anchorPoint = { x: left + width / 2, y: top + height / 2 };
      setMenu(
        supportsHover() ? { name: "context", originRect, anchorPoint } : { name: "overlay", originRect },
      );
    },
  };
  return { menu, handlers, close, openEmoji: () => setMenu({ name: "emoji" }) };
}
