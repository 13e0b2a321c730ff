import { ENTRY_EVENTS, getEntryKey, noteInEntry } from "../../util/historyEntry.ts";
import { randomId } from "../../util/randomId.ts";

/** What the entries of the tab's history know that show the same page: its own, and above it one for each layer. */
interface Mark {
  page: string;
  /** How many layers lay over the page when the entry was made */
  level: number;
}

export interface Layers {
  count(): number;
  /** Asks the topmost to close; it may stay. */
  close(): void;
}

const readMark = (): Mark | undefined => globalThis.history?.state?.layers;

/**
 * For browsers that know no requests to close, such as Safari: there Back would leave the page with all that lies over it. So
 * the page gets one more entry in the history for each thing that does. When that is closed in another way the entry stays for
 * what is opened next, and Back passes over it. From an entry that no press has asked for browsers go back past the page, so
 * what opens by itself gets its own with the next press.
 * @returns what is called whenever something has been opened, and after each press
 */
export function holdBackEntry({ count, close }: Layers): () => void {
  let mark = readMark();
  /** What the uppermost entry has become since, such as the address of another search */
  let above: { state: { layers?: Mark }; address: string } | undefined;

  function noteAbove(): void {
    if (readMark()?.level) above = { state: history.state, address: location.href };
  }

  function hold(): void {
    let { page, level } = readMark() ?? { page: "", level: 0 };
    if (level >= count() || navigator.userActivation?.isActive === false) return;
    if (level === 0) {
      page = randomId();
      // All are one entry for whoever keeps something for it.
      noteInEntry({ entry: getEntryKey(), layers: { page, level } });
    }
    while (level < count()) {
      mark = { page, level: ++level };
      History.prototype.pushState.call(history, { ...history.state, layers: mark }, "");
    }
    noteAbove();
  }

  function follow({ type }: Event): void {
    const left = mark;
    if (type === "replaceState" && left?.level && !readMark()) noteInEntry({ layers: left });
    mark = readMark();
    if (type !== "popstate" || !left || mark?.page !== left.page || mark.level >= left.level) {
      // Others add to its state, too.
      setTimeout(noteAbove);
      return;
    }
    const { state, address } = above ?? {};
    if (state?.layers?.page === mark.page)
      History.prototype.replaceState.call(history, { ...state, layers: mark }, "", address);
    if (count() === 0) {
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
