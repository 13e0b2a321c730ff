import { useEffect, useState } from "react";

let lockCount = 0;

/**
 * Keeps the page behind a dialog in its place. The dialogs' kit finds it in place of a package that does this with a style
 * sheet for each opening: browsers then look at every element of the page, and the press waits for that.
 */
export function RemoveScrollBar(): null {
  const [barWidth] = useState(() => window.innerWidth - document.documentElement.clientWidth);
  useEffect(() => {
    const { body } = document;
    lockCount += 1;
    if (lockCount === 1) {
      if (barWidth > 0) body.style.setProperty("--removed-body-scroll-bar-size", `${barWidth}px`);
      body.toggleAttribute("data-scroll-locked", true);
    }
    return () => {
      lockCount -= 1;
      if (lockCount > 0) return;
      body.removeAttribute("data-scroll-locked");
      body.style.removeProperty("--removed-body-scroll-bar-size");
    };
  }, [barWidth]);
  return null;
}
