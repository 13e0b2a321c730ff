import { noteLinkAccount } from "../storage/accounts.ts";

/** A page that is opened in a tab of its own goes on as the account whose page it was pressed on. */
export function lendAccount(): void {
  function handlePress(event: MouseEvent) {
    const { type, target, button, ctrlKey, metaKey, shiftKey } = event;
    if (type === "click" && !ctrlKey && !metaKey && !shiftKey) return;
    const link = target instanceof Element ? target.closest("a") : null;
    if (link?.origin === location.origin) noteLinkAccount(type === "contextmenu" || button === 2);
  }
  // The browser's own menu offers new tabs, too.
  for (const type of ["click", "auxclick", "contextmenu"] as const) addEventListener(type, handlePress, true);
}
