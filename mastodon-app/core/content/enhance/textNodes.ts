/** Text directly in these is no writing, or would be broken by elements in it. */
const REJECTED = new Set(
  "STYLE IMG VIDEO AUDIO AREA MAP TRACK EMBED IFRAME OBJECT PICTURE PORTAL SOURCE SVG MATH CANVAS NOSCRIPT SCRIPT INPUT OPTION TEXTAREA SLOT TEMPLATE".split(
    " ",
  ),
);

export function listTextNodes(root: Node): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (walker.nextNode()) {
    const node = walker.currentNode;
    if (node instanceof Text && !REJECTED.has(node.parentElement?.nodeName.toUpperCase() ?? ""))
      nodes.push(node);
  }
  return nodes;
}

/**
 * Puts nodes in place of every match of a global pattern in a text. Everything around them stays text, whatever it looks like.
 */
export function replaceInText(
  node: Text,
  pattern: RegExp,
  createNode: (match: string, name: string) => Node | undefined,
): void {
  const text = node.data;
  const pieces: (Node | string)[] = [];
  let end = 0;
  for (const { 0: match, 1: name = "", index } of text.matchAll(pattern)) {
    const created = createNode(match, name);
    if (!created) continue;
    pieces.push(text.slice(end, index), created);
    end = index + match.length;
  }
  if (pieces.length > 0) node.replaceWith(...pieces, text.slice(end));
}
