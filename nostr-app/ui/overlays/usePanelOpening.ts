import { useCallback, useId, useMemo, useRef, useState } from "react";
import type { PanelOpener } from "./PanelOpener.ts";

/** For the owner of a panel and of what opens it. */
export function usePanelOpening(isOpen: boolean, changeOpen: (isOpen: boolean) => void): PanelOpener {
  const id = useId();
  const element = useRef<HTMLElement>(null);
  const [wasNear, setWasNear] = useState(false);
  if (isOpen && !wasNear) setWasNear(true);
  const comeNear = useCallback(() => setWasNear(true), []);
  const isNear = wasNear || isOpen;
  return useMemo(
    () => ({ element, id, isOpen, changeOpen, isNear, comeNear }),
    [id, isOpen, changeOpen, isNear, comeNear],
  );
}
