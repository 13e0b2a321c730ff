const openSheets: HTMLElement[] = [];
const listeners = new Set<() => void>();

/** Tells whenever a sheet comes to cover the page, or another sheet. */
export const watchSheets = (onOpen: () => void) => void listeners.add(onOpen);

function showCovering(): void {
  for (const sheet of openSheets) {
    // Not the sheet itself: without use, that means minimised.
    sheet.firstElementChild?.toggleAttribute("inert", sheet !== openSheets.at(-1));
  }
}

/** Makes the sheets below unusable until the returned function is called. */
export function coverLowerSheets(sheet: HTMLElement | null): () => void {
  if (sheet) openSheets.push(sheet);
  showCovering();
  for (const tell of listeners) tell();
  return () => {
    const position = sheet ? openSheets.indexOf(sheet) : -1;
    if (position >= 0) openSheets.splice(position, 1);
    sheet?.firstElementChild?.removeAttribute("inert");
    showCovering();
  };
}

/** Whether a sheet covers the page. One that is minimised doesn't. */
export function isSheetOpen(): boolean {
  return openSheets.length > 0;
}
