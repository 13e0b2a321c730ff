import { listTextNodes } from "./textNodes.ts";

export const LONGEST_RUN = 1000;
/** Where lines end by themselves; a space that joins two words is none. */
const SPACE = /[ \t\n\u3000]/;
/** Two characters that don't belong together, as a letter and its accent do, or the people of one emoji */
const APART = /^\P{C}[^\p{M}\p{C}]$/u;
/** What is no emoji */
const DIVISIBLE = /^[^\ud800-\udfff]{2}$/;

/** Whether a line may end between two characters: the longer none could, the less choosy. */
function mayEnd(border: string, length: number): boolean {
  if (SPACE.test(border.charAt(0))) return true;
  return length > 3 * LONGEST_RUN ? DIVISIBLE.test(border) : length > 2 * LONGEST_RUN && APART.test(border);
}

/**
 * Parts long texts where lines can end anyway, and those without any space where nothing is torn. For each line the browser
 * looks at all the rest of a part, and the page would stand still for minutes.
 */
export function breakLongRuns(root: DocumentFragment | Element): void {
  // Goes on from one text to the next: a word can be made of many elements.
  let length = 0;
  for (const node of listTextNodes(root)) {
    const text = node.data;
    const pieces: (Node | string)[] = [];
    let end = 0;
    for (let position = 0; position < text.length; position++) {
      length++;
      if (length <= LONGEST_RUN || position === 0) continue;
      if (!mayEnd(text.slice(position - 1, position + 1), length)) continue;
      pieces.push(text.slice(end, position), root.ownerDocument.createElement("wbr"));
      end = position;
      length = 1;
    }
    if (pieces.length > 0) node.replaceWith(...pieces, text.slice(end));
  }
}

/** Makes one text again of what `breakLongRuns` has parted, for whoever looks for something in it. */
export function joinRuns(root: Element): void {
  for (const border of root.querySelectorAll("wbr")) border.remove();
  root.normalize();
}

const BLOCKS = "p, li, blockquote, h1, h2, h3, h4, h5, h6";
const LONGEST_LINE = 20_000;

/**
 * Gives very long paragraphs one direction. Where each line has its own, the browser looks for it through all that stands
 * before, back to the last line break.
 */
export function settleDirections(root: DocumentFragment): void {
  let length = 0;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const node = walker.currentNode;
    if (node instanceof Element && node.matches(`br, ${BLOCKS}`)) length = 0;
    if (!(node instanceof Text)) continue;
    length += node.length;
    const block = node.parentElement?.closest<HTMLElement>(BLOCKS);
    // Elsewhere a line break in the text is a space.
    if (block?.localName === "p" && node.data.includes("\n")) length = 0;
    if (!block || length <= LONGEST_LINE) continue;
    block.dir = "auto";
    block.style.unicodeBidi = "isolate";
  }
}

const RTL = "\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}";
/** From a letter that is read leftwards to one that isn't, or a sign that turns whatever follows */
const TURN = new RegExp(
  `[${RTL}][^\\p{L}\\p{N}${RTL}]*(?![${RTL}])[\\p{L}\\p{N}]|[\\u202a-\\u202e\\u2066-\\u2069]`,
  "gu",
);
const LONGEST_TURNING = 10_000;
const MOST_TURNS = 20_000;
/** Words of two languages that take turns are longer, with their spaces. */
const SHORTEST_TURN = 5;

/** How often a text changes its direction, as far as it matters */
export function countTurns(text: string, most: number): number {
  let count = 0;
  for (const _turn of text.matchAll(TURN)) if (++count > most) break;
  return count;
}

/**
 * Leaves the beginning of a text that changes its direction more often than a long article does that has a foreign name in
 * each sentence. Nobody can read it, and each turn costs the browser more than the one before.
 */
export function cutTurningText(root: DocumentFragment): void {
  const text = root.textContent ?? "";
  if (text.length <= LONGEST_TURNING) return;
  const most = Math.min(MOST_TURNS, text.length / SHORTEST_TURN);
  if (countTurns(text, most) > most) root.replaceChildren(`${text.slice(0, LONGEST_TURNING)}…`);
}
