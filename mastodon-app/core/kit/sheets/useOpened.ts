import { useState } from "preact/hooks";

export interface Opened<Value> {
  /** What the sheet is about; nothing while none is open */
  opened: Value | undefined;
  open: (value: Value) => void;
  /**
   * Closes the sheet that was drawn with it, and no other: its answer may come when the next one has been opened and typed
   * into.
   */
  close: () => void;
}

/** What a page shows in a sheet. */
export function useOpened<Value>(): Opened<Value> {
  const [now, setNow] = useState<{ value: Value }>();
  return {
    opened: now?.value,
    open: (value) => setNow({ value }),
    close: () => setNow((newest) => (newest === now ? undefined : newest)),
  };
}
