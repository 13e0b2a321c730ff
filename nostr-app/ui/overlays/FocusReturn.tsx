import { useEffect, useState } from "react";
import { findOpener } from "../navigation/pageFocus.ts";

/** Stands in a window that opens without a trigger of its own: once it has closed, the keyboard goes on where it was. */
export function FocusReturn() {
  const [opener] = useState(findOpener);
  useEffect(
    () => () => {
      // By then the window is gone, and whoever wants the focus elsewhere has taken it.
      setTimeout(() => {
        if (document.activeElement === document.body) opener?.deref()?.focus({ preventScroll: true });
      });
    },
    [opener],
  );
  return null;
}
