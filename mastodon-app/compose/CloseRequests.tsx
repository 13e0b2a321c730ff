import type { RefObject } from "preact";
import { useEffect } from "preact/hooks";
import { useCloseWatcher } from "../core/kit/sheets/useCloseWatcher.ts";
import { isComposingKey } from "../core/util/isComposingKey.ts";

export interface CloseRequestsProps {
  /** Lies in the sheet that Escape is about. */
  anchor: RefObject<HTMLElement>;
  onRequest: () => void;
}

/** Escape and the back gesture ask the composer to close, not while it is minimised or another sheet lies over it. */
export function CloseRequests({ anchor, onRequest }: CloseRequestsProps) {
  useCloseWatcher(onRequest);

  useEffect(() => {
    if ("CloseWatcher" in window) return;
    let isPressed = false;
    const isEscape = (event: KeyboardEvent) =>
      event.key === "Escape" &&
      !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) &&
      !(event.defaultPrevented || isComposingKey(event));
    const handleKeyDown = (event: KeyboardEvent) => {
      // What lies below another sheet, or is minimised, is inert.
      isPressed = isEscape(event) && !anchor.current?.closest("[inert]");
    };
    const handleKeyUp = (event: KeyboardEvent) => {
      if (isPressed && isEscape(event)) onRequest();
      isPressed = false;
    };
    document.addEventListener("keydown", handleKeyDown);
    document.addEventListener("keyup", handleKeyUp);
    return () => {
      document.removeEventListener("keydown", handleKeyDown);
      document.removeEventListener("keyup", handleKeyUp);
    };
  }, [anchor, onRequest]);

  return null;
}
