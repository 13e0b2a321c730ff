/** The parts of a formula that was broken over lines: texts and line breaks up to the sign that ends it. */
function gatherFormula(opening: Text): (Text | HTMLBRElement)[] | undefined {
  const [, sign] = /\\([[(])/.exec(opening.data) ?? [];
  if (!sign) return undefined;
  const end = sign === "[" ? "\\]" : "\\)";
  if (opening.data.includes(end)) return undefined;
  const gathered: (Text | HTMLBRElement)[] = [opening];
  for (let next = opening.nextSibling; next; next = next.nextSibling) {
    if (!(next instanceof Text || next instanceof HTMLBRElement)) return undefined;
    gathered.push(next);
    if (next instanceof Text && next.data.includes(end)) return gathered;
  }
  return undefined;
}

/** Servers break texts into lines. This puts each formula back into one text, as its renderer wants it. */
export function joinMathTextNodes(element: Element): void {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const opening = walker.currentNode;
    if (!(opening instanceof Text)) continue;
    const [first, ...others] = gatherFormula(opening) ?? [];
    if (!(first instanceof Text)) continue;
    first.data += others.map((node) => (node instanceof Text ? node.data : "\n")).join("");
    for (const node of others) node.remove();
  }
}
