import { useEffect, useState } from "react";
import { findFocused } from "../navigation/pageFocus.ts";

/** Stands in a window that opens without a trigger of its own: once it has closed, keyboard and screen reader go on where they were. */
export function FocusReturn() {
  const [opener] = useState(findFocused);
  useEffect(
    () => () => {
      // By then the window is gone, and whoever wants the focus elsewhere has taken it.
      setTimeout(() => {
        const { activeElement, body } = document;
        // What holds the focus keeps it, and gives it to who has asked once it closes.
        const isFree = activeElement === body || activeElement?.matches("[data-holds-focus]");
        if (isFree) opener?.deref()?.focus({ preventScroll: true });
      });
    },
    [opener],
  );
  return null;
}
