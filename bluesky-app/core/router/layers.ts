/** One more entry for the page below it in the history, which Back uses up to close what lies over the page. */
interface Mark {
  pageEntry: number;
  isAbove: boolean;
}

function readMark(): Mark | undefined {
  const { layers }: { layers?: Mark } = window.history.state ?? {};
  return layers;
}

const markEntry = (state: object | null, layers: Mark) => ({ ...state, layers });

/**
 * Lets Back close what lies over the page, the topmost first, and leave the page only then. Some phones do that by
 * themselves; other browsers know only their history. So the first layer gets an entry there. When it is closed in another
 * way the entry stays for the next one, and Back passes over it.
 */
export class Layers {
  /** The topmost last. */
  #open: HTMLDialogElement[] = [];
  /** The present entry's. */
  #mark = readMark();
  /** What the entry above the page has become since, such as the address of another search. */
  #above: { state: object | null; address: string } | null = null;

  constructor() {
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        if (!(target instanceof HTMLDialogElement)) continue;
        this.#open = this.#open.filter((dialog) => dialog !== target && dialog.isConnected);
        if (target.matches(":modal")) this.#open.push(target);
      }
      this.#holdEntry();
    }).observe(document, { subtree: true, attributeFilter: ["open"] });
    // After whatever the press does: it may close the layer.
    const onPress = () => setTimeout(() => this.#holdEntry());
    for (const press of ["click", "keydown"]) window.addEventListener(press, onPress, { capture: true });
  }

  /** The next page takes the place of the entry, which nobody needs any more. */
  takeEntry(): boolean {
    const isAbove = readMark()?.isAbove === true;
    this.#mark = undefined;
    return isAbove;
  }

  /** For each step in the history: true when it leads no further than to the page that is shown. */
  takeBack(): boolean {
    const left = this.#mark;
    this.#mark = readMark();
    if (!left?.isAbove || this.#mark?.isAbove || this.#mark?.pageEntry !== left.pageEntry) return false;
    if (this.#above) {
      const { state, address } = this.#above;
      window.history.replaceState(markEntry(state, this.#mark), "", address);
    }
    const topmost = this.#findTopmost();
    if (!topmost) {
      window.history.back();
      return true;
    }
    // As the platform asks for it: a layer that holds something unsaved asks its user first.
    if (topmost.dispatchEvent(new Event("cancel", { cancelable: true }))) topmost.close();
    setTimeout(() => this.#holdEntry());
    return true;
  }

  #findTopmost(): HTMLDialogElement | undefined {
    return this.#open.findLast((dialog) => dialog.isConnected && dialog.dataset.closing === undefined);
  }

  #holdEntry(): void {
    if (!this.#findTopmost()) return;
    const { history, location } = window;
    if (!readMark()?.isAbove) {
      // From an entry that nobody has asked for browsers go back too far, out of the client. The next press asks for it.
      if (!navigator.userActivation.isActive) return;
      const pageEntry = Date.now();
      history.replaceState(markEntry(history.state, { pageEntry, isAbove: false }), "");
      this.#mark = { pageEntry, isAbove: true };
      history.pushState(markEntry(history.state, this.#mark), "");
    }
    this.#above = { state: history.state, address: location.href };
  }
}
