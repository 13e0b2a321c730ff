const OFFERS_NOTHING = '[autocomplete="off"]';

/**
 * After Back Safari empties fields that offer no former entries, though the page and its state are as they were left.
 * So all of them do for as long as the page is left.
 */
export function keepTypedFields(): void {
  let changed: Element[] = [];
  window.addEventListener("pagehide", () => {
    changed = [...document.querySelectorAll(OFFERS_NOTHING)];
    for (const element of changed) element.setAttribute("autocomplete", "on");
  });
  window.addEventListener("pageshow", () => {
    for (const element of changed) element.setAttribute("autocomplete", "off");
    changed = [];
  });
}
