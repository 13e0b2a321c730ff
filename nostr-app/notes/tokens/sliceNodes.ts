import type { ContentNode } from "./contentNode.ts";

/** Characters that one drawing takes on; a text of any length then leaves the page responsive. */
export const SLICE_LENGTH = 5000;

const getLength = ({ data }: ContentNode) => (typeof data === "string" ? data.length : data.join().length);

/** The last place before `end` where a text can be parted: after white space, else between two characters. */
function findBreak(text: string, start: number, end: number): number {
  if (end >= text.length) return text.length;
  for (let index = end; index > start + (end - start) / 2; index--) {
    if (/\s/.test(text.charAt(index - 1))) return index;
  }
  // Never within one character that takes two places.
  return /[\uDC00-\uDFFF]/.test(text.charAt(end)) ? end - 1 : end;
}

function splitText(node: ContentNode, maxLength: number): ContentNode[] {
  if (node.type !== "text" || node.data.length <= maxLength) return [node];
  const parts: ContentNode[] = [];
  for (let start = 0; start < node.data.length; ) {
    const end = findBreak(node.data, start, start + maxLength);
    parts.push({ type: "text", data: node.data.slice(start, end) });
    start = end;
  }
  return parts;
}

/** Groups the pieces of a text so that each group is about as long as one drawing may be. */
export function sliceNodes(nodes: ContentNode[], maxLength = SLICE_LENGTH): ContentNode[][] {
  const slices: ContentNode[][] = [];
  let length = maxLength;
  for (const node of nodes.flatMap((whole) => splitText(whole, maxLength))) {
    if (length + getLength(node) > maxLength) {
      slices.push([]);
      length = 0;
    }
    slices.at(-1)?.push(node);
    length += getLength(node);
  }
  return slices;
}
