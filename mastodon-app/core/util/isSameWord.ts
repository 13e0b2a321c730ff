const PLAIN = /^[ -~]*$/;

/**
 * Compares words as the collator does that `getCollator` gives. To make the first one takes longer than to draw a post, so
 * words of plain letters do without it.
 */
export function isSameWord(a: string, b: string, getCollator: () => Intl.Collator): boolean {
  if (PLAIN.test(a) && PLAIN.test(b)) return a.toLowerCase() === b.toLowerCase();
  return getCollator().compare(a, b) === 0;
}
