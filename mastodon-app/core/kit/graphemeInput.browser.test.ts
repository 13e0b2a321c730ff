/*
 * Types into a full or nearly full `<grapheme-input>` and checks that the surplus is taken from
 * the new text, not from what stood there. In the third case 8 of 11 characters are used, so "at "
 * fits and the caret moves from 4 to 7.
 */
import { afterEach, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import "./graphemeInput.ts";

afterEach(() => document.body.replaceChildren());

it.each([
  ["typed at the start of a full text", "Tea at five", 0, "x", "Tea at five", 0],
  ["typed at its end", "Tea at five", 11, "x", "Tea at five", 11],
  ["longer than the room that is left, in the middle", "Tea five", 4, "at 👨‍👩‍👧 x", "Tea at five", 7],
  ["longer than an empty field", "", 0, "Tea at five, or six", "Tea at five", 11],
])("what is %s is cut itself", async (_what, text, caret, typed, expected, caretAfter) => {
  document.body.innerHTML = `<grapheme-input><input maxlength="11"></grapheme-input>`;
  const field = document.querySelector("input") as HTMLInputElement;
  field.value = text;
  field.focus();
  field.setSelectionRange(caret, caret);
  // Inserts at the caret and fires `input` as typing does; setting `value` would fire nothing.
  document.execCommand("insertText", false, typed);
  expect([field.value, field.selectionEnd]).toEqual([expected, caretAfter]);
  await userEvent.keyboard("y");
  expect(field.value).toBe(expected);
});
