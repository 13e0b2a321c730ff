import { createContext } from "react";

export interface TextLimit {
  /** Long texts are drawn to their end, and not only begun. */
  isWhole: boolean;
  /** Called when a text was only begun. Without it nothing leads to the rest, and the text ends in "...". */
  onCut?: () => void;
}

/** How much of long texts is drawn. Boxes with "Show more" say it, and so do cards that only mention a note. */
export const TextLimitContext = createContext<TextLimit>({ isWhole: true });

/** For notes inside other notes. */
export const EMBEDDED_TEXT_LIMIT: TextLimit = { isWhole: false };
