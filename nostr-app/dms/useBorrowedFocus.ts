import { type RefObject, useEffect } from "react";

/** Takes the focus to the first button of a menu that has opened, and back when it closes. */
export function useBorrowedFocus(menu: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const opener = document.activeElement;
    menu.current?.querySelector("button")?.focus({ preventScroll: true });
    return () => {
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [menu]);
}
