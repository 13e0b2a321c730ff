import { useContext, useEffect, useState } from "react";
import { TextLimitContext } from "../inline/TextLimitContext.ts";

/** Characters. Of a text that is only begun no more is read: relays of strangers send any length. */
const MAX_BEGINNING = 50_000;

/** What has to be read of a text for as much as is drawn. */
export function useReadPart(text: string): string {
  const { isWhole } = useContext(TextLimitContext);
  return isWhole ? text : text.slice(0, MAX_BEGINNING);
}

/** How much of a text that comes in slices is drawn now: the first, or one more with every frame. */
export function useShownSlices(count: number) {
  const { isWhole, onCut } = useContext(TextLimitContext);
  const [shownCount, setShownCount] = useState(1);
  const isCut = !isWhole && count > 1;

  useEffect(() => {
    if (isCut) onCut?.();
  }, [isCut, onCut]);

  useEffect(() => {
    if (!isWhole || shownCount >= count) return;
    const frame = requestAnimationFrame(() => setShownCount(shownCount + 1));
    return () => cancelAnimationFrame(frame);
  }, [isWhole, shownCount, count]);

  return {
    shownCount: isWhole ? shownCount : 1,
    isCut,
    /** Nothing leads from here to the rest. */
    endsInDots: isCut && !onCut,
  };
}
