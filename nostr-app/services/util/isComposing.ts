import { isSafariBrowser } from "./browser.ts";

/** What input methods leave as the code of a key that they have used themselves. */
const TAKEN_KEY_CODE = 229;

/** Whether the key is an input method's. Safari ends the word first, and then tells only by the key's code. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || (isSafariBrowser() && event.keyCode === TAKEN_KEY_CODE);
}
