import { useState } from "react";

/** A key for the content of a dialog that begins anew each time it is opened, and for each account. */
export function useOpeningKey(isOpen: boolean, pubkey: string): string {
  const [opening, setOpening] = useState({ isOpen, count: 0 });
  if (opening.isOpen !== isOpen) setOpening({ isOpen, count: opening.count + (isOpen ? 1 : 0) });
  return `${opening.count} ${pubkey}`;
}
