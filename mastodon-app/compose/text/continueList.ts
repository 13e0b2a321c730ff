import { replaceText } from "./insertTextAtCursor.ts";

const LIST_LINE = /^(\s*)(?:(-)|(\d+)\.)(\s+)(.*)$/;

/**
 * Goes on with a list when Enter is pressed in one of its lines: a new line gets the next mark, and a mark without a
 * text goes away. Tells whether the line break has been made.
 */
export function continueList(field: HTMLTextAreaElement): boolean {
  const { value, selectionStart: caret, selectionEnd } = field;
  const lineStart = value.lastIndexOf("\n", caret - 1) + 1;
  const [, indentation = "", dash, number, gap = "", text] =
    value.slice(lineStart, caret).match(LIST_LINE) ?? [];
  if (text === undefined) return false;
  if (!text) {
    // What is selected behind it would go with the line break.
    replaceText(field, lineStart, selectionEnd, "");
    return false;
  }
  replaceText(field, caret, selectionEnd, `\n${indentation}${dash ?? `${Number(number) + 1}.`}${gap}`);
  return true;
}
