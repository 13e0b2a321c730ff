export type TextField = HTMLInputElement | HTMLTextAreaElement;

/** Replaces a part of a field as if it had been typed: it can be undone, and whoever listens hears of it. */
export function replaceText(field: TextField, start: number, end: number, text: string): void {
  field.focus();
  field.setSelectionRange(start, end);
  if (start === end && !text) return;
  if (document.execCommand(text ? "insertText" : "delete", false, text)) return;
  field.setRangeText(text, start, end, "end");
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/**
 * Puts a word where the caret is or in place of the selection, with a space on either side. The caret goes behind that
 * space: a letter that touches an emoji's name would undo it.
 */
export function insertTextAtCursor(field: TextField, text: string): void {
  const start = field.selectionStart ?? field.value.length;
  const end = field.selectionEnd ?? start;
  const before = field.value.slice(0, start);
  const leading = before && !/\s$/.test(before) ? " " : "";
  const hasSpace = field.value.startsWith(" ", end);
  replaceText(field, start, end, `${leading}${text}${hasSpace ? "" : " "}`);
  if (!hasSpace) return;
  const caret = (field.selectionEnd ?? 0) + 1;
  field.setSelectionRange(caret, caret);
}
