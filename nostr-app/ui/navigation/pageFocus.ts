import { createContext, type RefObject, useContext, useEffect } from "react";

/**
 * What had the focus when the page was opened. None for those who don't use the keyboard: they see where they are. Weak,
 * since it would keep the page that it stands in.
 */
export const OpenerContext = createContext<WeakRef<HTMLElement> | undefined>(undefined);

/** A menu goes once something in it was chosen; what has opened it stays. */
function leaveMenus(element: Element | null): Element | null {
  const triggerId = element?.closest("[role=menu]")?.getAttribute("aria-labelledby");
  return triggerId ? leaveMenus(document.getElementById(triggerId)) : element;
}

/** What has the focus, or has led there. */
export function findFocused(): WeakRef<HTMLElement> | undefined {
  const focused = leaveMenus(document.activeElement);
  return focused instanceof HTMLElement ? new WeakRef(focused) : undefined;
}

/** To be asked while the page is first drawn: what it covers loses the focus. */
export const findOpener = (): WeakRef<HTMLElement> | undefined =>
  document.activeElement?.matches(":focus-visible") ? findFocused() : undefined;

export const isInField = (): boolean =>
  document.activeElement?.matches("input, textarea, [contenteditable]") ?? false;

/** A text field shows its focus to everybody, so it tells nothing. */
export const isOpenedByKey = (): boolean => !isInField() && findOpener() !== undefined;

/**
 * For what opens over the page. A key leads to its first control. After any other press the panel itself takes the focus,
 * which brings up no phone's keyboard: that is how a screen reader, whose presses look like a finger's, finds it.
 */
export function leadIntoPanel(opening: Event): void {
  if (isOpenedByKey()) return;
  opening.preventDefault();
  const panel = opening.currentTarget;
  if (!isInField() && panel instanceof HTMLElement) panel.focus({ preventScroll: true });
}

/** Leads the keyboard into a page that has opened, and when it closes back to where it was opened. */
export function usePageFocus(area: RefObject<HTMLElement | null>): void {
  const opener = useContext(OpenerContext);
  useEffect(() => {
    const page = area.current;
    if (!page || !opener) return;
    const { activeElement, body } = document;
    // Whoever has gone elsewhere meanwhile stays there.
    if (activeElement === body || activeElement === opener.deref()) page.focus({ preventScroll: true });
    return () => {
      const isLost = !page.isConnected && document.activeElement === document.body;
      if (isLost) opener.deref()?.focus({ preventScroll: true });
    };
  }, [area, opener]);
}
