import { createContext, type RefObject, useContext, useEffect } from "react";

/** What had the focus when the page was opened. None for those who don't use the keyboard: they see where they are. */
export const OpenerContext = createContext<HTMLElement | undefined>(undefined);

/** To be asked while the page is first drawn: what it covers loses the focus. */
export function findOpener(): HTMLElement | undefined {
  const { activeElement } = document;
  return activeElement instanceof HTMLElement && activeElement.matches(":focus-visible")
    ? activeElement
    : undefined;
}

/** Leads the keyboard into a page that has opened, and when it closes back to where it was opened. */
export function usePageFocus(area: RefObject<HTMLElement | null>): void {
  const opener = useContext(OpenerContext);
  useEffect(() => {
    const page = area.current;
    if (!page || !opener) return;
    if (!page.contains(document.activeElement)) page.focus({ preventScroll: true });
    return () => {
      const isLost = !page.isConnected && document.activeElement === document.body;
      if (isLost) opener.focus({ preventScroll: true });
    };
  }, [area, opener]);
}
