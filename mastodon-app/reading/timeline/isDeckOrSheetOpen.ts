import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";

/** Whether something lies over the lists. They then don't change by themselves. */
export const isDeckOrSheetOpen = () => isSheetOpen() || document.querySelector(".deck-backdrop") !== null;
