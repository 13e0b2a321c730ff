const MOVED_FOR_MS = 500;

/**
 * Rows that have just moved, because others above them came or went, take no press for a moment: it was aimed at what
 * stood there before.
 */
export function ignorePressesOnMovedRows(root: HTMLElement, rowSelector: string): void {
  /** What came right behind the places that changed last. */
  let below: Node[] = [];
  let movedAtMs = -MOVED_FOR_MS;
  /** Long lists also add and remove them in groups. */
  const holdsRow = (node: Node) =>
    node instanceof Element && (node.matches(rowSelector) || node.querySelector(rowSelector) !== null);
  const isChanged = ({ addedNodes, removedNodes }: MutationRecord) =>
    // A list that is being built only moves its rows.
    [...addedNodes, ...[...removedNodes].filter((node) => !node.isConnected)].some(holdsRow);
  const observer = new MutationObserver((records) => {
    const changed = records.filter(isChanged).flatMap(({ nextSibling }) => nextSibling ?? []);
    if (changed.length === 0) return;
    const isNew = performance.now() - movedAtMs > MOVED_FOR_MS;
    below = isNew ? changed : [...below, ...changed];
    movedAtMs = performance.now();
  });
  observer.observe(root, { childList: true, subtree: true });
  root.addEventListener(
    "click",
    (event) => {
      const row = event.target instanceof Element && event.target.closest(rowSelector);
      // The keyboard goes with its row.
      if (!row || event.detail === 0 || performance.now() - movedAtMs > MOVED_FOR_MS) return;
      const isBelow = (node: Node) =>
        node === row || (node.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
      if (!below.some((node) => node.isConnected && isBelow(node))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}
