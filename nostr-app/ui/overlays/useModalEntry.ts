import { useEffect, useRef, useState } from "react";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { modalManager } from "./modalManager.ts";

let lastId = 0;

interface ModalEntryOptions {
  /** Whether an owner that stays hears of it when the open overlay leaves the screen. */
  reportsRemoval: boolean;
}

/**
 * Lets Back close an overlay while it is open. `close` only asks: an owner that keeps its overlay open is asked again
 * at the next Back.
 */
export function useModalEntry(
  isOpen: boolean,
  close: () => void,
  { reportsRemoval }: ModalEntryOptions,
): void {
  const [id] = useState(() => `overlay-${++lastId}`);
  const getClose = useLatest(close);
  const isMounted = useRef(false);

  useEffect(() => {
    if (!isOpen) {
      modalManager.unregister(id);
      return;
    }
    const askToClose = () => {
      modalManager.register(id, askToClose);
      getClose()();
    };
    modalManager.register(id, askToClose);
  }, [id, isOpen, getClose]);

  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
      // In strict mode every component leaves and comes back at once: that is not the end of its overlay.
      queueMicrotask(() => {
        if (isMounted.current) return;
        if (!reportsRemoval && modalManager.modals.some((modal) => modal.id === id)) {
          modalManager.register(id, () => {});
        }
        modalManager.unregister(id);
      });
    };
  }, [id, reportsRemoval]);
}
