import { useHotkeys } from "react-hotkeys-hook";
import { isComposingKey } from "../util/isComposingKey.ts";
import { isSheetOpen } from "./sheets/sheetStack.ts";

export interface KeyOptions {
  /** Shift may be held, because some keyboards need it for the character. */
  isShiftFree?: boolean;
  /** So may any other: "[" takes two of them on a German keyboard. */
  isModifierFree?: boolean;
  /** Also while a sheet covers the page */
  isOverSheets?: boolean;
}

/**
 * Keys of the page as a whole, by the character that they produce. They rest while somebody types, while another
 * modifier is held, and while a sheet is open.
 */
export function useKeys(
  handlers: Record<string, (event: KeyboardEvent) => void>,
  { isShiftFree = true, isModifierFree = false, isOverSheets = false }: KeyOptions = {},
): void {
  useHotkeys("*", (event) => {
    const { key, code, metaKey, ctrlKey, altKey, shiftKey } = event;
    const isHeld = metaKey || ctrlKey || altKey || (shiftKey && !isShiftFree);
    if (isComposingKey(event) || (isHeld && !isModifierFree)) return;
    if (!isOverSheets && isSheetOpen()) return;
    const letter = key.length === 1 ? key.toLowerCase() : key;
    // On many keyboards the key of the slash writes something else.
    const name = code === "Slash" && !shiftKey && !Object.hasOwn(handlers, letter) ? "/" : letter;
    if (Object.hasOwn(handlers, name)) handlers[name]?.(event);
  });
}
