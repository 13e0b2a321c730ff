import { noteOpener } from "../oauth/accounts.ts";

/** What is opened from this page in a new tab goes on as `did`, too. */
export function lendAccount(did: string): void {
  const handlePress = (event: MouseEvent | KeyboardEvent) => {
    if ("key" in event && event.key !== "Enter") return;
    const hasModifier = event.ctrlKey || event.metaKey || event.shiftKey;
    if (hasModifier || event.type === "auxclick" || event.type === "contextmenu") noteOpener(did);
  };
  // The browser's own menu offers new tabs, too.
  for (const type of ["click", "auxclick", "contextmenu", "keydown"] as const) {
    window.addEventListener(type, handlePress, true);
  }
}
