interface Holder {
  /** This column stays usable, and so do the bars around the columns. */
  spared: Element | undefined;
}

const holders = new Set<Holder>();

/** The columns, and the parts of the page outside of them that a sheet covers too. */
const PAGE_PARTS = ".deck-container, [data-behind-sheets]";

function isHeld(part: Element): boolean {
  for (const { spared } of holders) {
    if (!spared) return true;
    if (part.matches(".deck-container") && part !== spared) return true;
  }
  return false;
}

function showInertness(): void {
  for (const part of document.querySelectorAll(PAGE_PARTS)) part.toggleAttribute("inert", isHeld(part));
}

/** Columns that come while something covers the page are covered too. */
const arrivals = new MutationObserver((records) => {
  if (records.some((record) => record.addedNodes.length > 0)) showInertness();
});

/**
 * Makes the page unusable behind what covers it, for keyboard, pointer and screen reader, until the returned function is called.
 * With several holders the last one gives it back. A column to spare stays usable: an open post over its page.
 */
export function holdInert(spared?: Element): () => void {
  const holder = { spared };
  holders.add(holder);
  arrivals.observe(document.body, { childList: true, subtree: true });
  showInertness();
  return () => {
    if (!holders.delete(holder)) return;
    if (holders.size === 0) arrivals.disconnect();
    showInertness();
  };
}
