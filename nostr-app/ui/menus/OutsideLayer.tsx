import { type MouseEvent, useRef } from "react";
import { createPortal } from "react-dom";
import { isRepeatedPress } from "../controls/repeatedPress.ts";
import "./OutsideLayer.css";

/**
 * Covers the screen below an open menu, so that the press beside it closes the menu and reaches nothing else. A click
 * whose press began before the menu opened does nothing, nor does the second half of the double click that opened it.
 */
export function OutsideLayer({ onClose }: { onClose: () => void }) {
  const isPressed = useRef(false);

  function handleClickCapture(event: MouseEvent) {
    if (isPressed.current) return;
    event.preventDefault();
    event.stopPropagation();
  }

  function handleClick(event: MouseEvent) {
    event.stopPropagation();
    if (!isRepeatedPress()) onClose();
  }

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes a menu with Escape
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className="outside-layer"
      onPointerDownCapture={() => {
        isPressed.current = true;
      }}
      onClickCapture={handleClickCapture}
      onClick={handleClick}
    />,
    document.body,
  );
}

/** For panels above the layer: the kit would close them when the press begins, and the click would land beneath. */
export function leaveClosingToLayer(event: Event): void {
  event.preventDefault();
}
