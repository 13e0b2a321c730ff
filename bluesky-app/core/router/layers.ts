import { hasSafariEngine } from "../utils/device.ts";

/** Of the entries that a page has in the history: its own, and above it one for each layer. */
interface Mark {
  pageEntry: number;
  /** How many layers lie over the page there. */
  level: number;
  /** What the entry below says. */
  address: string;
}

function readMark(): Mark | undefined {
  const { layers }: { layers?: Mark } = window.history.state ?? {};
  return layers;
}

const markEntry = (state: object | null, layers: Mark | undefined) => ({ ...state, layers });

/** Such as those for Back: browsers don't take them for a press on the page, and pass over entries added after them. */
const isBrowserKey = (event: Event) =>
  event instanceof KeyboardEvent &&
  (event.altKey || event.metaKey || ["Control", "Escape", "Shift"].includes(event.key));

/**
 * Lets Back close what lies over the page, the topmost first, and leave the page only then. Some phones do that by
 * themselves; other browsers know only their history. So each layer gets an entry there. When it is closed in another way
 * the entry stays for the next one, and Back passes over it.
 */
export class Layers {
  /** The topmost last. */
  #open: HTMLDialogElement[] = [];
  /** The present entry's. */
  #mark = readMark();
  /** What the entry above the page has become since, such as the address of another search. */
  #above: { state: object | null; address: string } | null = null;
  /** Since the last step in the history. */
  #hasPressed = false;
  /** Waits for the page's own entry. */
  #replace: (() => void) | null = null;

  constructor() {
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        if (!(target instanceof HTMLDialogElement)) continue;
        this.#open = this.#open.filter((dialog) => dialog !== target && dialog.isConnected);
        if (target.matches(":modal")) this.#open.push(target);
      }
      this.#holdEntries();
    }).observe(document, { subtree: true, attributeFilter: ["open"] });
    const onPress = (event: Event) => {
      if (isBrowserKey(event)) return;
      this.#hasPressed = true;
      // After whatever the press does: it may close the layer.
      setTimeout(() => this.#holdEntries());
    };
    for (const press of ["mousedown", "click", "keydown"])
      window.addEventListener(press, onPress, { capture: true });
  }

  /** The next page takes the place of the entry, unless only that one tells what was searched for last. */
  takeEntry(): boolean {
    const mark = readMark();
    this.#mark = undefined;
    this.#above = null;
    return mark !== undefined && mark.level > 0 && mark.address === window.location.href;
  }

  /** Leaves the page whatever lies over it. */
  leavePage(): void {
    window.history.go(-1 - (readMark()?.level ?? 0));
  }

  /** From the entry of a layer: the page's own would stay below the one that takes its place. */
  replacePage(replace: () => void): void {
    const level = readMark()?.level ?? 0;
    if (level === 0) {
      replace();
      return;
    }
    // A double click asks twice, and a second step would leave the client.
    if (!this.#replace) window.history.go(-level);
    this.#replace = replace;
  }

  /** For each step in the history: true when it leads no further than to the page that is shown. */
  takeBack(): boolean {
    const left = this.#mark;
    this.#mark = readMark();
    this.#hasPressed = false;
    const replace = this.#replace;
    if (replace) {
      this.#replace = null;
      replace();
      return true;
    }
    const topmost = this.#listLayers().at(-1);
    const levelsUp = left && this.#mark?.pageEntry === left.pageEntry ? this.#mark.level - left.level : 0;
    // For a layer that has stayed.
    if (levelsUp > 0 && topmost) return true;
    if (levelsUp >= 0) {
      this.#above = null;
      return false;
    }
    if (this.#above) {
      const { state, address } = this.#above;
      window.history.replaceState(markEntry(state, this.#mark), "", address);
    }
    if (!topmost) {
      window.history.back();
      return true;
    }
    // As the platform asks for it: a layer that holds something unsaved asks its user first.
    if (topmost.dispatchEvent(new Event("cancel", { cancelable: true }))) topmost.close();
    setTimeout(() => {
      // What has stayed, or asks first, keeps the entry that Back has just left.
      if (this.#listLayers().length > (readMark()?.level ?? 0)) window.history.forward();
    });
    return true;
  }

  #listLayers(): HTMLDialogElement[] {
    return this.#open.filter((dialog) => dialog.isConnected && dialog.dataset.closing === undefined);
  }

  /**
   * From entries that nobody has asked for browsers go back too far, out of the client. The next press asks for them. Not in
   * Safari, but elsewhere it has to come after the last step back.
   */
  #mayAddEntries(): boolean {
    return (this.#hasPressed || hasSafariEngine()) && navigator.userActivation.isActive;
  }

  #holdEntries(): void {
    const { length } = this.#listLayers();
    if (length === 0) return;
    const { history, location } = window;
    let mark = readMark();
    if (length > (mark?.level ?? 0) && this.#mayAddEntries()) {
      if (!mark?.level) {
        mark = { pageEntry: Date.now(), level: 0, address: location.href };
        history.replaceState(markEntry(history.state, mark), "");
      }
      while (mark.level < length) {
        mark = { ...mark, level: mark.level + 1, address: location.href };
        history.pushState(markEntry(history.state, mark), "");
      }
      this.#mark = mark;
    }
    if (mark?.level) this.#above = { state: history.state, address: location.href };
  }
}
