import { getPassagePattern } from "../../services/util/passages.ts";
import type { ContentNode } from "./contentNode.ts";

/** Characters that one drawing takes on; a text of any length then leaves the page responsive. */
export const SLICE_LENGTH = 5000;

/** So many pictures, or players, are as much as a text of that length. */
const PICTURES_PER_SLICE = 30;
const PLAYERS_PER_SLICE = 10;
/** A custom emoji of three characters, or a hashtag of two, is an element with its own picture or link. */
const ELEMENTS_PER_SLICE = 200;

/** Each begins a run of its own, whose place the browser looks for among all others of its line. */
const DIRECTION_MARK = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** The browser searches for the font of each one. */
const PASSAGES_PER_SLICE = 625;

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;
const countPassages = (text: string) => count(text, getPassagePattern(text));

const getTextLength = ({ data }: ContentNode) =>
  typeof data === "string" ? data.length : data.join().length;

function getDrawingCost(node: ContentNode): number {
  if (node.type === "images") return (node.data.length / PICTURES_PER_SLICE) * SLICE_LENGTH;
  const isPlayer = node.type === "media" || node.type === "youtube" || node.type === "x-post";
  if (isPlayer) return SLICE_LENGTH / PLAYERS_PER_SLICE;
  if (node.type !== "text") return Math.max(getTextLength(node), SLICE_LENGTH / ELEMENTS_PER_SLICE);
  return Math.max(
    node.data.length,
    (count(node.data, DIRECTION_MARK) * SLICE_LENGTH) / ELEMENTS_PER_SLICE,
    (countPassages(node.data) * SLICE_LENGTH) / PASSAGES_PER_SLICE,
  );
}

/** Characters. Longer than any letter with its marks, and than any emoji that is put together from several. */
const LETTER_LENGTH = 50;
const segmenter = new Intl.Segmenter();

/** Where the letter begins that a text has at `index`, after `start`. One with marks without end is parted all the same. */
function findLetterStart(text: string, start: number, index: number): number {
  const before = Math.min(index - start, LETTER_LENGTH);
  const around = text.slice(index - before, index + LETTER_LENGTH);
  const place = segmenter.segment(around).containing(before)?.index;
  if (place) return index - before + place;
  return /[\uDC00-\uDFFF]/.test(text.charAt(index)) ? index - 1 : index;
}

/** The last place before `end` where a text can be parted: after a line or white space, else between two letters. */
function findBreak(text: string, start: number, end: number): number {
  if (end >= text.length) return text.length;
  const lineEnd = text.slice(start, end).lastIndexOf("\n") + 1;
  if (lineEnd > (end - start) / 2) return start + lineEnd;
  for (let index = end; index > start + (end - start) / 2; index--) {
    if (/\s/.test(text.charAt(index - 1))) return index;
  }
  return findLetterStart(text, start, end);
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

/** The same for texts that cost more than their length. */
function splitByCost(node: ContentNode, maxCost: number, getCost: typeof getTextLength): ContentNode[] {
  return splitText(node, maxCost).flatMap((part) => {
    const cost = getCost(part);
    return cost > maxCost ? splitText(part, Math.ceil((getTextLength(part) * maxCost) / cost)) : [part];
  });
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
  for (const node of nodes.flatMap((whole) => splitByCost(whole, maxLength, getLength))) {
    if (length + getLength(node) > maxLength) {
      slices.push([]);
      length = 0;
    }
    slices.at(-1)?.push(node);
    length += getLength(node);
  }
  return slices;
}

/**
 * With each slice that joins them the browser lays out all that stand in one paragraph, so that a text without end has
 * to be parted. It is where a line ends, or those who read or copy it find one that its author never wrote; nobody writes
 * lines longer than the second number.
 */
const PART_COST = 5 * SLICE_LENGTH;
const MAX_PART_COST = 2 * PART_COST;
/** Two slices of those that may lack a font. Whoever mixes two languages has room for lines of 10,000 characters. */
const PASSAGES_PER_PART = 2 * PASSAGES_PER_SLICE;

function getLayoutCost(node: ContentNode): number {
  const passageCount = node.type === "text" ? countPassages(node.data) : 0;
  return Math.max(getDrawingCost(node), (passageCount * MAX_PART_COST) / PASSAGES_PER_PART);
}

/** Cuts a text into parts that are paragraphs of their own, each in slices for drawing. */
export function sliceInParts(nodes: ContentNode[]): ContentNode[][][] {
  let part: ContentNode[] = [];
  const parts = [part];
  let cost = 0;
  const beginPart = () => {
    part = [];
    parts.push(part);
    cost = 0;
  };
  for (const node of nodes
    .flatMap(splitPictures)
    .flatMap((whole) => splitByCost(whole, SLICE_LENGTH, getDrawingCost))) {
    let rest = node;
    const lineEnd = node.type === "text" && cost >= PART_COST ? node.data.indexOf("\n") + 1 : 0;
    if (node.type === "text" && lineEnd > 0) {
      part.push({ type: "text", data: node.data.slice(0, lineEnd) });
      rest = { type: "text", data: node.data.slice(lineEnd) };
      beginPart();
    } else if (cost >= MAX_PART_COST) beginPart();
    if (rest.data.length > 0) part.push(rest);
    cost += getLayoutCost(rest);
  }
  return parts.map(sliceForDrawing).filter((slices) => slices.length > 0);
}

/** Groups the pieces of a text so that each group is about as much as one drawing may be, with all that it loads. */
export const sliceForDrawing = (nodes: ContentNode[]): ContentNode[][] =>
  sliceNodes(nodes.flatMap(splitPictures), SLICE_LENGTH, getDrawingCost);
