import { type RefObject, useEffect } from "react";

/** Takes the focus to the first button of a menu that has opened, and back when it closes. */
export function useBorrowedFocus(menu: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const opener = document.activeElement;
    // A phone's keyboard would go and come again, and move everything.
    if (!(opener instanceof HTMLElement) || opener.isContentEditable) return;
    menu.current?.querySelector("button")?.focus({ preventScroll: true });
    return () => opener.focus({ preventScroll: true });
  }, [menu]);
}
