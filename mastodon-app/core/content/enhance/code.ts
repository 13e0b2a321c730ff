import { listTextNodes, replaceInText } from "./textNodes.ts";

const FENCE = "```";

const getText = (element: Element) => element.textContent?.trim() ?? "";

const isWholeBlock = (text: string) =>
  text.length > 2 * FENCE.length && text.startsWith(FENCE) && text.endsWith(FENCE);

function takeContent(paragraph: Element): string {
  for (const lineBreak of paragraph.querySelectorAll("br")) lineBreak.replaceWith("\n");
  return paragraph.innerHTML;
}

/** `html` comes out of the same clean nodes that it goes back into. */
function createBlock(owner: Document, html: string): { block: Element; code: HTMLElement } {
  const block = owner.createElement("pre");
  const code = owner.createElement("code");
  code.innerHTML = html;
  block.append(code);
  return { block, code };
}

function findNextParagraph(paragraph: Element): Element | undefined {
  let next = paragraph.nextSibling;
  while (next instanceof Text && next.data.trim() === "") next = next.nextSibling;
  return next instanceof HTMLParagraphElement ? next : undefined;
}

/** The paragraphs of a block that is opened in one and closed in a later one. */
function gatherBlock(opening: Element): Element[] | undefined {
  const gathered = [opening];
  let next = findNextParagraph(opening);
  while (next) {
    gathered.push(next);
    if (getText(next).endsWith(FENCE)) return gathered;
    next = findNextParagraph(next);
  }
  return undefined;
}

/** Makes code blocks of what stands between fences, in one paragraph or across several. */
export function formatCodeBlocks(root: DocumentFragment): void {
  for (const paragraph of root.querySelectorAll("p")) {
    if (!isWholeBlock(getText(paragraph))) continue;
    paragraph.replaceWith(createBlock(root.ownerDocument, takeContent(paragraph).trim()).block);
  }
  for (const paragraph of root.querySelectorAll("p")) {
    // The closing fence of an earlier block has gone with it.
    if (!paragraph.parentNode || !getText(paragraph).startsWith(FENCE)) continue;
    const gathered = gatherBlock(paragraph);
    if (!gathered) continue;
    const { block, code } = createBlock(root.ownerDocument, gathered.map(takeContent).join("\n\n"));
    code.tabIndex = 0;
    paragraph.replaceWith(block);
    for (const other of gathered) other.remove();
  }
}

export function formatInlineCode(root: DocumentFragment): void {
  for (const node of listTextNodes(root)) {
    if (!/`[^`]+`/.test(node.data)) continue;
    replaceInText(node, /`[\s\S]+?`/g, (match) => {
      const code = root.ownerDocument.createElement("code");
      code.textContent = match;
      return code;
    });
  }
}
