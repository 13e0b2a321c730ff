interface ModalEntry {
  id: string;
  cb: () => void;
}

function createModalManager() {
  const modals: ModalEntry[] = [];
  const listeners = new Set<() => void>();

  return {
    /** The topmost last. */
    modals,

    /** `cb` closes the overlay. An id that is there already keeps its place. */
    register(id: string, cb: () => void): void {
      const entry = modals.find((modal) => modal.id === id);
      if (entry) {
        entry.cb = cb;
        return;
      }
      modals.push({ id, cb });
      for (const listener of listeners) listener();
    },

    /** Closes the overlay once more, then forgets it. */
    unregister(id: string): void {
      const entry = modals.find((modal) => modal.id === id);
      if (!entry) return;
      entry.cb();
      modals.splice(modals.indexOf(entry), 1);
    },

    /** Closes the topmost overlay; false when none is open. */
    pop(): boolean {
      const entry = modals.pop();
      entry?.cb();
      return entry !== undefined;
    },

    /** Tells of every overlay that opens. Returns what ends the listening. */
    listen(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/**
 * What lies open above the page, the topmost last. Going back closes that first. Overlays write no history entries;
 * the page manager asks here before it navigates.
 */
export const modalManager = createModalManager();

/** For a press that opens a page: the dialog, drawer or popover around it would cover that page. */
export function leaveOverlay(pressed: Element): void {
  if (pressed.closest('[role="dialog"]')) modalManager.pop();
}
