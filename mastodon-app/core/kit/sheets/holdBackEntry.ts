import { ENTRY_EVENTS, getEntryKey, noteInEntry } from "../../util/historyEntry.ts";
import { randomId } from "../../util/randomId.ts";

/** What two entries of the tab's history know that show the same page: Back uses up the upper one. */
interface Mark {
  page: string;
  isAbove: boolean;
}

export interface Layers {
  isOpen(): boolean;
  /** Asks the topmost to close; it may stay. */
  close(): void;
}

const readMark = (): Mark | undefined => globalThis.history?.state?.layers;

/**
 * For browsers that know no requests to close, such as Safari: there Back would leave the page with all that lies over it. So
 * the page gets one more entry in the history as soon as something does. When that is closed in another way the entry stays
 * for what is opened next, and Back passes over it.
 * @returns what is called whenever something has been opened
 */
export function holdBackEntry({ isOpen, close }: Layers): () => void {
  let mark = readMark();
  /** What the upper entry has become since, such as the address of another search */
  let above: { state: { layers?: Mark }; address: string } | undefined;

  function noteAbove(): void {
    if (readMark()?.isAbove) above = { state: history.state, address: location.href };
  }

  function hold(): void {
    if (!isOpen() || readMark()?.isAbove) return;
    const page = randomId();
    // Both are one entry for whoever keeps something for it.
    noteInEntry({ entry: getEntryKey(), layers: { page, isAbove: false } });
    mark = { page, isAbove: true };
    History.prototype.pushState.call(history, { ...history.state, layers: mark }, "");
    noteAbove();
  }

  function follow({ type }: Event): void {
    const left = mark;
    if (type === "replaceState" && left?.isAbove && !readMark()) noteInEntry({ layers: left });
    mark = readMark();
    if (type !== "popstate" || !left?.isAbove || mark?.isAbove || mark?.page !== left.page) {
      // Others add to its state, too.
      setTimeout(noteAbove);
      return;
    }
    const { state, address } = above ?? {};
    if (state?.layers?.page === mark.page)
      History.prototype.replaceState.call(history, { ...state, layers: mark }, "", address);
    if (!isOpen()) {
      history.back();
      return;
    }
    // What closes may take a step of its own, which has to wait for the end of this one.
    setTimeout(() => {
      close();
      setTimeout(hold);
    });
  }

  // Before those who draw the page of the address
  for (const type of ENTRY_EVENTS) globalThis.window?.addEventListener(type, follow, { capture: true });
  return hold;
}
