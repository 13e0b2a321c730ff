import type { ContentNode } from "./contentNode.ts";

/** Characters that one drawing takes on; a text of any length then leaves the page responsive. */
export const SLICE_LENGTH = 5000;

/** So many pictures, or players, are as much as a text of that length. */
const PICTURES_PER_SLICE = 30;
const PLAYERS_PER_SLICE = 10;
/** A custom emoji of three characters, or a hashtag of two, is an element with its own picture or link. */
const ELEMENTS_PER_SLICE = 200;

const getTextLength = ({ data }: ContentNode) =>
  typeof data === "string" ? data.length : data.join().length;

function getDrawingCost(node: ContentNode): number {
  if (node.type === "images") return (node.data.length / PICTURES_PER_SLICE) * SLICE_LENGTH;
  const isPlayer = node.type === "media" || node.type === "youtube" || node.type === "x-post";
  if (isPlayer) return SLICE_LENGTH / PLAYERS_PER_SLICE;
  const length = getTextLength(node);
  return node.type === "text" ? length : Math.max(length, SLICE_LENGTH / ELEMENTS_PER_SLICE);
}

/** The last place before `end` where a text can be parted: after a line or white space, else between two characters. */
function findBreak(text: string, start: number, end: number): number {
  if (end >= text.length) return text.length;
  const lineEnd = text.slice(start, end).lastIndexOf("\n") + 1;
  if (lineEnd > (end - start) / 2) return start + lineEnd;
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

function splitPictures(node: ContentNode): ContentNode[] {
  if (node.type !== "images") return [node];
  const parts: ContentNode[] = [];
  for (let start = 0; start < node.data.length; start += PICTURES_PER_SLICE) {
    parts.push({ type: "images", data: node.data.slice(start, start + PICTURES_PER_SLICE) });
  }
  return parts;
}

/** Groups the pieces of a text so that each group is about as long as `maxLength`. */
export function sliceNodes(
  nodes: ContentNode[],
  maxLength: number,
  getLength = getTextLength,
): ContentNode[][] {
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

/** Groups the pieces of a text so that each group is about as much as one drawing may be, with all that it loads. */
export const sliceForDrawing = (nodes: ContentNode[]): ContentNode[][] =>
  sliceNodes(nodes.flatMap(splitPictures), SLICE_LENGTH, getDrawingCost);
