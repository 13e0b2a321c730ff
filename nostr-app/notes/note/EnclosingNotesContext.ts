import { createContext } from "react";

/** Quotes of a note that are drawn as cards; of a note within another one only the first. */
const MAX_CARDS = 20;

/** The notes around a place on the page, and how many more cards the innermost of them may show. */
export interface EnclosingNotes {
  /** The outermost note first. */
  keys: readonly string[];
  /** Takes one place for a card, as long as there is one. Gives what frees it again. */
  takePlace: () => (() => void) | undefined;
}

export function createEnclosingNotes(keys: readonly string[]): EnclosingNotes {
  let freeCount = keys.length > 1 ? 1 : MAX_CARDS;
  return {
    keys,
    takePlace() {
      if (freeCount === 0) return undefined;
      freeCount--;
      return () => {
        freeCount++;
      };
    },
  };
}

/** Notes can quote each other in a circle, or each ten others: something has to end that. */
export const EnclosingNotesContext = createContext<EnclosingNotes>({ keys: [], takePlace: () => () => {} });
