import { useEffect, useRef, useState } from "preact/hooks";

export interface Opened<Value> {
  /** What the sheet is about; nothing while none is open */
  opened: Value | undefined;
  open: (value: Value) => void;
  /**
   * Closes the sheet that was drawn with it, and no other: its answer may come when the next one has been opened and typed
   * into. Tells whether it was still open: a late answer leads nobody to another page.
   */
  close: () => boolean;
}

/** What a page shows in a sheet. */
export function useOpened<Value>(): Opened<Value> {
  const [now, setNow] = useState<{ value: Value }>();
  const newest = useRef(now);
  newest.current = now;
  useEffect(
    () => () => {
      newest.current = undefined;
    },
    [],
  );
  return {
    opened: now?.value,
    open: (value) => setNow({ value }),
    close() {
      const isOpen = now !== undefined && newest.current === now;
      if (isOpen) setNow(undefined);
      return isOpen;
    },
  };
}
