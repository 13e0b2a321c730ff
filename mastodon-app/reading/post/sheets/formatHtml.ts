const BLOCKS = new Set(
  "blockquote details summary p div ul ol li figure figcaption footer pre h1 h2 h3 h4 h5 h6 hr".split(" "),
);
const INDENT = "  ";

const isBlock = (node: Node) => node instanceof Element && BLOCKS.has(node.localName);
const isBlank = (node: Node) => node.nodeType === Node.TEXT_NODE && !node.textContent?.trim();

/** Begins a line for each element that stands on lines of its own. Running text and code stay letter by letter. */
export function formatHtml(element: Element, indent = ""): string {
  const children = [...element.childNodes].filter((child) => !isBlank(child));
  const holdsBlocks = element.localName !== "pre" && children.some(isBlock);
  if (!holdsBlocks) return indent + element.outerHTML;
  const empty = element.cloneNode(false) as Element;
  const [opening = "", closing = ""] = empty.outerHTML.split(/(?=<\/[^<]*>$)/);
  const lines: string[] = [];
  let running: Node[] = [];
  const endRunning = () => {
    if (running.length === 0) return;
    const holder = element.ownerDocument.createElement("div");
    holder.append(...running.map((node) => node.cloneNode(true)));
    lines.push(indent + INDENT + holder.innerHTML.trim());
    running = [];
  };
  for (const child of element.childNodes) {
    if (!isBlock(child)) {
      running.push(child);
      continue;
    }
    if (running.every(isBlank)) running = [];
    endRunning();
    lines.push(formatHtml(child as Element, indent + INDENT));
  }
  if (running.every(isBlank)) running = [];
  endRunning();
  return [indent + opening, ...lines, indent + closing].join("\n");
}
