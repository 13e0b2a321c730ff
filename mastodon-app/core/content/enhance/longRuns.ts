import { listTextNodes } from "./textNodes.ts";

export const LONGEST_RUN = 2000;
/** Where lines end by themselves; a space that joins two words is none. */
const SPACE = /[ \t\n\u3000]/;
/** Two characters that don't belong together, as a letter and its accent do, or the people of one emoji */
const APART = /^\P{C}[^\p{M}\p{C}]$/u;
/** What is no emoji, where nothing better has come for as long again */
const DIVISIBLE = /^[^\ud800-\udfff]{2}$/;

/**
 * Lets lines end also within what has no space for very long. For each line of it the browser looks at all the rest, and
 * the page would stand still for minutes.
 */
export function breakLongRuns(root: DocumentFragment): void {
  // Goes on from one text to the next: a word can be made of many elements.
  let length = 0;
  for (const node of listTextNodes(root)) {
    const text = node.data;
    const pieces: (Node | string)[] = [];
    let end = 0;
    for (let position = 0; position < text.length; position++) {
      length = SPACE.test(text.charAt(position)) ? 0 : length + 1;
      if (length <= LONGEST_RUN) continue;
      const border = length <= 2 * LONGEST_RUN ? APART : DIVISIBLE;
      if (!border.test(text.slice(position - 1, position + 1))) continue;
      pieces.push(text.slice(end, position), root.ownerDocument.createElement("wbr"));
      end = position;
      length = 1;
    }
    if (pieces.length > 0) node.replaceWith(...pieces, text.slice(end));
  }
}
