/*
 * Finds "nostr:" codes in the texts of a Markdown tree and puts a widget in place of each. The
 * finds are collected first, in order and without overlap, because a labelled code can swallow
 * earlier ones that stand in its label. The text is then cut along them, and what lies between
 * stays text.
 */
import type { Root, Text } from "mdast";
import { createWidget, replaceTexts } from "./replaceTexts.ts";

/**
 * npub1 and note1 hold 32 bytes and so have a fixed length, which keeps letters written right
 * behind them out of the code. The others vary in length and run on as far as they can.
 */
const REFERENCE = /nostr:((?:npub1|note1)[a-z0-9]{58}|(?:nprofile1|nevent1|naddr1)[a-z0-9]+)/g;

/** Where "[label][" begins before a code that "]" follows; `from` is where the last find ended. */
function findLabel(text: string, codeStart: number, codeEnd: number, from: number): number | undefined {
  if (text[codeEnd] !== "]" || text.slice(codeStart - 2, codeStart) !== "][") return undefined;
  const labelEnd = codeStart - 2;
  // The search starts behind the last "]" and behind the last labelled find, so a label holds no
  // "]" and no bracket is used twice.
  const start = text.indexOf("[", Math.max(from, text.lastIndexOf("]", labelEnd - 1) + 1));
  // The label needs at least one character: in "[][nostr:...]" start is 0 and labelEnd is 1, so
  // only the code itself is found.
  return labelEnd > 0 && start >= 0 && start < labelEnd - 1 ? start : undefined;
}

interface ReferenceFind {
  start: number;
  end: number;
  code: string;
}

function findReferences(text: string): ReferenceFind[] {
  const finds: ReferenceFind[] = [];
  let labelledEnd = 0;
  for (const { 0: match, 1: code = "", index } of text.matchAll(REFERENCE)) {
    const end = index + match.length;
    const labelStart = findLabel(text, index, end, labelledEnd);
    if (labelStart === undefined) {
      finds.push({ start: index, end, code });
      continue;
    }
    // What stands in the label goes with it.
    while ((finds.at(-1)?.start ?? -1) >= labelStart) finds.pop();
    // One more than the code's end, to take in the closing "]".
    labelledEnd = end + 1;
    finds.push({ start: labelStart, end: labelledEnd, code });
  }
  return finds;
}

function replaceReferences(text: string): Text[] {
  const parts: Text[] = [];
  let textStart = 0;
  for (const { start, end, code } of findReferences(text)) {
    if (start > textStart) parts.push({ type: "text", value: text.slice(textStart, start) });
    // For a labelled code this includes the label and brackets, so a code that can't be decoded is
    // shown just as it was written.
    const rawText = text.slice(start, end);
    parts.push(createWidget("nostr", rawText, { bech32Id: code, rawText }));
    textStart = end;
  }
  if (textStart < text.length) parts.push({ type: "text", value: text.slice(textStart) });
  return parts;
}

/** Makes people and notes of "nostr:" codes and of "[label][nostr:...]". */
export const nostrLinksPlugin = (root: Root): void => replaceTexts(root, replaceReferences);
