import { createContext } from "preact";
import { useEffect, useState } from "preact/hooks";
import { takeTurn } from "./turns.ts";

/** Whether many lists fill side by side, so that each waits for its turn from its first entry on. */
export const SharesFrames = createContext(false);

/** How many of `count` things to draw now: `first` of them, and a few more whenever it is this list's turn. */
export function useDrawnCount(count: number, step: number, first = step): number {
  const [drawn, setDrawn] = useState(first);
  useEffect(() => (drawn < count ? takeTurn(() => setDrawn(drawn + step)) : undefined), [drawn, count, step]);
  return Math.min(drawn, count);
}
