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

/** The paragraphs of a block that is opened in one and closed in a later one; all that follow where none closes it. */
function gatherBlock(opening: Element): { gathered: Element[]; isClosed: boolean } {
  const gathered = [opening];
  let next = findNextParagraph(opening);
  while (next) {
    gathered.push(next);
    if (getText(next).endsWith(FENCE)) return { gathered, isClosed: true };
    next = findNextParagraph(next);
  }
  return { gathered, isClosed: false };
}

/** Makes code blocks of what stands between fences, in one paragraph or across several. */
export function formatCodeBlocks(root: DocumentFragment): void {
  for (const paragraph of root.querySelectorAll("p")) {
    if (!isWholeBlock(getText(paragraph))) continue;
    paragraph.replaceWith(createBlock(root.ownerDocument, takeContent(paragraph).trim()).block);
  }
  // Nobody waits for a post that opens ten thousand blocks and closes none.
  const unclosed = new Set<Element>();
  for (const paragraph of root.querySelectorAll("p")) {
    // The closing fence of an earlier block has gone with it.
    if (!paragraph.parentNode || unclosed.has(paragraph) || !getText(paragraph).startsWith(FENCE)) continue;
    const { gathered, isClosed } = gatherBlock(paragraph);
    if (!isClosed) {
      for (const one of gathered) unclosed.add(one);
      continue;
    }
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
