import type { DetectedFacet } from "../../../core/richText/facetHelpers.ts";
import { getByteLength, getIndexFromByteIndex } from "../../../core/utils.ts";

/**
 * Plain text in an editable block. What the client writes there has one shape: a block for each line, in it the
 * line's text with each facet in an inline element, or a line break where the line is empty. What a browser
 * makes of it while somebody types has any shape, so reading accepts more than painting produces.
 *
 * Offsets count UTF-16 code units of the text, one of them for each end of a line.
 */

const BLOCKS = new Set(["DIV", "P", "H1", "H2", "H3", "H4", "H5", "H6", "LI", "BLOCKQUOTE"]);
const FACET_TYPES = new Set([
  "app.bsky.richtext.facet#mention",
  "app.bsky.richtext.facet#link",
  "app.bsky.richtext.facet#tag",
]);

/** A stretch of the text and the place in the content where it begins. */
interface Piece {
  text: string;
  node: Node;
  offset: number;
}

function collectPieces(parent: Node, pieces: Piece[]): Piece[] {
  const endLine = (node: Node, offset: number) => {
    if (pieces.length > 0 && !pieces.at(-1)?.text.endsWith("\n")) pieces.push({ text: "\n", node, offset });
  };
  for (const [index, node] of [...parent.childNodes].entries()) {
    if (node instanceof Text) {
      if (node.data) pieces.push({ text: node.data, node, offset: 0 });
    } else if (node.nodeName === "BR") {
      pieces.push({ text: "\n", node: parent, offset: index });
    } else if (BLOCKS.has(node.nodeName)) {
      endLine(parent, index);
      const count = pieces.length;
      collectPieces(node, pieces);
      if (pieces.length > count) endLine(node, node.childNodes.length);
    } else {
      collectPieces(node, pieces);
    }
  }
  return pieces;
}

/** The last line has an end too, which is no part of the text. */
function joinPieces(pieces: readonly Piece[]): string {
  return pieces
    .map((piece) => piece.text)
    .join("")
    .replace(/\n$/, "");
}

export const getContentEditableText = (editable: Node): string => joinPieces(collectPieces(editable, []));

/** The offset of a place in the content; the text's end for a place outside of it. */
function getCharOffset(editable: Node, node: Node, offset: number): number {
  const pieces = collectPieces(editable, []);
  const { length } = joinPieces(pieces);
  if (!editable.contains(node)) return length;
  const place = document.createRange();
  place.setStart(node, offset);
  let count = 0;
  for (const piece of pieces) {
    if (piece.node === node && node instanceof Text) {
      count += offset;
      break;
    }
    if (place.comparePoint(piece.node, piece.offset) >= 0) break;
    count += piece.text.length;
  }
  return Math.min(count, length);
}

/** Where the selection begins and ends; the start of the text when there is none on the page. */
export function getSelectedChars(editable: Node): { start: number; end: number } {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return { start: 0, end: 0 };
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  return {
    start: getCharOffset(editable, startContainer, startOffset),
    end: getCharOffset(editable, endContainer, endOffset),
  };
}

export const getCursorPosition = (editable: Node): number => getSelectedChars(editable).end;

/** Between two nodes this is the end of the earlier text. */
export function findNodeAtCharOffset(editable: Node, target: number): { node: Node; offset: number } | null {
  let count = 0;
  for (const { text, node, offset } of collectPieces(editable, [])) {
    if (node instanceof Text && count + text.length >= target) return { node, offset: target - count };
    if (!(node instanceof Text) && count + 1 > target) return { node, offset };
    count += text.length;
  }
  return null;
}

export function rangeForCharRange(editable: Node, start: number, end: number): Range | null {
  const first = findNodeAtCharOffset(editable, start);
  const last = findNodeAtCharOffset(editable, end);
  if (!first || !last) return null;
  const range = document.createRange();
  range.setStart(first.node, first.offset);
  range.setEnd(last.node, last.offset);
  return range;
}

/** Puts the caret there, and with it the focus. */
export function setCursorPosition(editable: HTMLElement, position: number): void {
  editable.focus({ preventScroll: true });
  const range = rangeForCharRange(editable, position, position);
  if (!range) return;
  const selection = document.getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}

/** Built as nodes: the markers of templates would stand in the text. */
function editableLineTemplate(line: string, facets: readonly { start: number; end: number }[]): HTMLElement {
  const block = document.createElement("div");
  let position = 0;
  for (const { start, end } of facets) {
    if (start < position) continue;
    const highlight = document.createElement("span");
    highlight.className = "facet";
    highlight.textContent = line.slice(start, end);
    if (start > position) block.append(line.slice(position, start));
    block.append(highlight);
    position = end;
  }
  if (position < line.length) block.append(line.slice(position));
  if (line === "") block.append(document.createElement("br"));
  return block;
}

export function editableContentTemplate(text: string, facets: readonly DetectedFacet[]): HTMLElement[] {
  const taken: DetectedFacet["index"][] = [];
  for (const { index, features } of facets.toSorted((a, b) => a.index.byteStart - b.index.byteStart)) {
    const isPainted = FACET_TYPES.has(features[0]?.$type ?? "");
    const isFree = taken.every(
      (other) => index.byteStart >= other.byteEnd || other.byteStart >= index.byteEnd,
    );
    if (isPainted && isFree) taken.push(index);
  }
  let lineStart = 0;
  return text.split("\n").map((line) => {
    const lineEnd = lineStart + getByteLength(line);
    const inLine = taken
      .filter(({ byteStart, byteEnd }) => byteStart >= lineStart && byteEnd <= lineEnd)
      .map(({ byteStart, byteEnd }) => ({
        start: getIndexFromByteIndex(line, byteStart - lineStart),
        end: getIndexFromByteIndex(line, byteEnd - lineStart),
      }));
    lineStart = lineEnd + 1;
    return editableLineTemplate(line, inLine);
  });
}

/**
 * Shows the text with its facets. Lines that already look as they should are left alone: every rewriting
 * disturbs spelling marks, screen readers and the keyboards of phones.
 */
export function paintFacets(editable: HTMLElement, text: string, facets: readonly DetectedFacet[]): void {
  const lines = editableContentTemplate(text, facets);
  const isUnchanged = (line: Node, index: number) => editable.childNodes[index]?.isEqualNode(line) ?? false;
  if (lines.length === editable.childNodes.length && lines.every(isUnchanged)) return;

  const hasFocus = document.activeElement === editable;
  const cursor = hasFocus ? getCursorPosition(editable) : 0;
  for (const [index, line] of lines.entries()) {
    const present = editable.childNodes[index];
    if (!present) editable.append(line);
    else if (!present.isEqualNode(line)) present.replaceWith(line);
  }
  while (editable.childNodes.length > lines.length) editable.lastChild?.remove();
  if (hasFocus) setCursorPosition(editable, Math.min(cursor, text.length));
}
