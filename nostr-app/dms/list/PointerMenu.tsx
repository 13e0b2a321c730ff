/*
 * Draws a menu into the body at a pressed point and covers the page with a layer that takes the
 * presses. The first render uses the raw point, then a layout effect measures the menu and moves
 * it inside the window before the browser paints. Clicks on an entry bubble to the layer too, so
 * choosing one closes the menu.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";
import { useBorrowedFocus } from "../useBorrowedFocus.ts";
import "./PointerMenu.css";

const MARGIN = 8;

interface PointerMenuProps {
  /** Where the pointer was pressed, in the window. */
  point: { x: number; y: number };
  onClose: () => void;
  children: ReactNode;
}

/** A menu at the pointer. Any press beside it, Escape and Back close it. */
export function PointerMenu({ point, onClose, children }: PointerMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  // With a menu 200 wide in a window of 1000, a press at x 950 is moved to 1000 - 200 - 8 = 792.
  const [place, setPlace] = useState({ left: point.x, top: point.y });
  useModalEntry(true, onClose, { reportsRemoval: false });

  useLayoutEffect(() => {
    if (!menu.current) return;
    const { width, height } = menu.current.getBoundingClientRect();
    setPlace({
      left: Math.max(MARGIN, Math.min(point.x, window.innerWidth - width - MARGIN)),
      top: Math.max(MARGIN, Math.min(point.y, window.innerHeight - height - MARGIN)),
    });
  }, [point]);

  useBorrowedFocus(menu);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: takes every press beside the menu
    <div
      className="pointer-menu-layer"
      onClick={(event) => {
        // React events bubble through a portal to the component that rendered it, so without this
        // the press would reach the handlers there as well.
        event.stopPropagation();
        onClose();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape") return;
        event.stopPropagation();
        onClose();
      }}
    >
      <div ref={menu} role="menu" className="pointer-menu" style={place}>
        {children}
      </div>
    </div>,
    document.body,
  );
}
