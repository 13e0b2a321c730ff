import { resyncIOSFixedLayers } from "./iosFixedLayerResync.ts";

export interface ScrollLockReleaseOptions {
  /** False leaves the window where the unlocked layout puts it. */
  restoreScroll?: boolean;
}

export interface ScrollLockLease {
  release(options?: ScrollLockReleaseOptions): void;
}

interface LockedContainer {
  scrollY: number;
  element: HTMLElement;
  header: HTMLElement | null;
  /** The scroll offset at which `main` would stand directly below the header; 0 unless something stands above it. */
  mainOffset: number;
  /** What stood at the top of the view, and where. */
  topmost: { element: Element; top: number } | null;
}

function getHeaderElement(container: HTMLElement): HTMLElement | null {
  const sticky = container.querySelector<HTMLElement>("[data-scroll-lock-sticky]");
  if (sticky && sticky.getBoundingClientRect().top <= 0) return sticky;
  // A dialog that stands in the page may have a header of its own.
  return [...container.querySelectorAll("header")].find((header) => !header.closest("dialog")) ?? null;
}

const heightOf = (element: HTMLElement | null): number => element?.getBoundingClientRect().height ?? 0;

/** A fixed element spans the viewport unless it is told the place of the column that it belongs to. */
function keepInColumn(header: HTMLElement): void {
  const column = header.parentElement;
  if (!column) return;
  const { left, width } = column.getBoundingClientRect();
  const style = getComputedStyle(column);
  const borderLeft = Number.parseFloat(style.borderLeftWidth) || 0;
  const borderRight = Number.parseFloat(style.borderRightWidth) || 0;
  header.style.left = `${left + borderLeft}px`;
  header.style.width = `${width - borderLeft - borderRight}px`;
  header.style.right = "auto";
}

function unpin(header: HTMLElement | null): void {
  if (!header) return;
  header.classList.remove("scroll-lock-pinned");
  header.style.left = "";
  header.style.width = "";
  header.style.right = "";
}

function findTopmost(main: HTMLElement, top: number): LockedContainer["topmost"] {
  const { left, width } = main.getBoundingClientRect();
  const found = document.elementFromPoint(left + width / 2, Math.max(0, top) + 1);
  return found && main.contains(found) ? { element: found, top: found.getBoundingClientRect().top } : null;
}

/** In a phone that was turned, all that was read before has another height. */
function keepInView({ element, topmost }: LockedContainer): void {
  const main = element.querySelector("main");
  if (!main || !topmost?.element.isConnected) return;
  const movedPx = topmost.element.getBoundingClientRect().top - topmost.top;
  main.style.marginTop = `${Number.parseFloat(main.style.marginTop) - movedPx}px`;
}

function lockScroll(element: HTMLElement): LockedContainer {
  const scrollY = window.scrollY;
  const header = getHeaderElement(element);
  const headerHeight = heightOf(header);
  const main = element.querySelector("main");
  const topmost = main && findTopmost(main, headerHeight);
  header?.classList.add("scroll-lock-pinned");
  if (main) {
    main.style.marginTop = `${-(scrollY - headerHeight)}px`;
    // Keeps the margin from merging with that of the first child. A padding of its own does that too, and stays.
    if (!Number.parseFloat(getComputedStyle(main).paddingTop)) main.style.paddingTop = "0.05px";
  }
  const { style } = document.body;
  style.position = "fixed";
  style.overflow = "hidden";
  style.top = "0";
  style.width = "100%";
  style.height = "100dvh";
  if (header) keepInColumn(header);
  const mainOffset = main ? scrollY + main.getBoundingClientRect().top - headerHeight : 0;
  return { scrollY, element, header, mainOffset, topmost };
}

function unlockScroll({ element, header, mainOffset }: LockedContainer, restoreScroll: boolean): void {
  const currentHeader = getHeaderElement(element);
  const main = element.querySelector("main");
  let scrollTarget = 0;
  if (main) {
    scrollTarget = mainOffset - (main.getBoundingClientRect().top - heightOf(currentHeader));
    main.style.marginTop = "";
    main.style.paddingTop = "";
  }
  unpin(header);
  unpin(currentHeader);
  const { style } = document.body;
  style.position = "";
  style.overflow = "";
  style.top = "";
  style.width = "";
  style.height = "";
  if (restoreScroll) window.scrollTo({ left: 0, top: scrollTarget, behavior: "instant" });
  resyncIOSFixedLayers();
}

function findScrollableAncestor(target: Element): HTMLElement | null {
  let ancestor = target.parentElement;
  while (ancestor && ancestor !== document.body && ancestor !== document.documentElement) {
    const { overflowY } = getComputedStyle(ancestor);
    if ((overflowY === "auto" || overflowY === "scroll") && ancestor.scrollHeight > ancestor.clientHeight) {
      return ancestor;
    }
    ancestor = ancestor.parentElement;
  }
  return null;
}

/** Keeps the page behind dialogs, menus and drawers where it is, for as long as one of them holds a lease. */
export class ScrollLockManager {
  #getContainer: (() => HTMLElement | null | undefined) | null = null;
  #leases = new Set<(options?: ScrollLockReleaseOptions) => void>();
  #locked: LockedContainer | null = null;
  readonly #onResize = () => {
    if (!this.#locked) return;
    if (this.#locked.header) keepInColumn(this.#locked.header);
    keepInView(this.#locked);
  };

  /** `getContainer` gives the element of the page now shown. */
  setContainerProvider(getContainer: () => HTMLElement | null | undefined): void {
    this.#getContainer = getContainer;
  }

  get isHolding(): boolean {
    return this.#locked !== null;
  }

  /** How far down the reader is, also while the page is held still and the window itself stands at its start. */
  get pageOffset(): number {
    return this.#locked?.scrollY ?? globalThis.scrollY ?? 0;
  }

  /** `target` opened or holds the dialog; the list that it scrolls in is held still too. */
  acquire({ target = null }: { target?: Element | null } = {}): ScrollLockLease {
    if (this.#leases.size === 0) {
      const container = this.#getContainer?.();
      if (!container) {
        console.warn("ScrollLock: no current page container found; skipping lock");
        return { release() {} };
      }
      this.#locked = lockScroll(container);
      window.addEventListener("resize", this.#onResize);
    }
    const ancestor = target && findScrollableAncestor(target);
    const ancestorOverflow = ancestor?.style.overflow ?? "";
    const release = ({ restoreScroll = true }: ScrollLockReleaseOptions = {}) => {
      if (!this.#leases.delete(release)) return;
      if (ancestor) ancestor.style.overflow = ancestorOverflow;
      if (this.#leases.size > 0 || !this.#locked) return;
      const locked = this.#locked;
      this.#locked = null;
      window.removeEventListener("resize", this.#onResize);
      unlockScroll(locked, restoreScroll);
    };
    this.#leases.add(release);
    if (ancestor) ancestor.style.overflow = "hidden";
    return { release };
  }

  /**
   * Gives the page back its place before the router notes it and shows another one, while dialogs are still on
   * their way out. What their owners release later changes nothing.
   */
  releaseAll(): void {
    for (const release of [...this.#leases]) release();
  }
}

export const scrollLocks = new ScrollLockManager();
