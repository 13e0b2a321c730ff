import { nothing } from "lit-html";
import { AsyncDirective } from "lit-html/async-directive.js";
import { type ChildPart, directive } from "lit-html/directive.js";

/** About so many rows stand together: one that changes moves only those, and far groups are passed over whole. */
export const GROUP_SIZE = 20;
/** Rows go out of the page this far above and below the window, and are back before they can be seen. */
const NEARNESS_PX = 3000;

/** Those of pages that are gone are forgotten at the next move, or when another list comes. */
const moving = new Set<ListWindow>();
function updateAll(): void {
  for (const list of moving) if (!list.update()) moving.delete(list);
}
/** A list that is shown again, or that more has come to, need not be scrolled for its rows to be missing. */
const sizes = new ResizeObserver(updateAll);
/** One listener for the whole client. */
function follow(list: ListWindow): void {
  if (moving.has(list)) return;
  for (const other of moving) if (!other.isInPage) moving.delete(other);
  if (moving.size === 0) {
    // Lists in sheets scroll by themselves.
    window.addEventListener("scroll", updateAll, { passive: true, capture: true });
    window.addEventListener("resize", updateAll);
  }
  moving.add(list);
}

/** The rows of one list, whose groups follow one another as its children. */
class ListWindow {
  readonly #list: Element;
  readonly #rows = new Map<Element, DrawWhenNear>();
  /** Those with content. */
  readonly #drawn = new Set<Element>();
  /** Where the reader has pressed something, it may stand open, or play. */
  readonly #pressed = new WeakSet<Element>();

  constructor(list: Element) {
    this.#list = list;
    sizes.observe(list);
    // Warnings and players keep their clicks to themselves.
    list.addEventListener("click", ({ target }) => this.#notePress(target), { capture: true });
  }

  #notePress(target: EventTarget | null): void {
    for (const row of this.#drawn) if (target instanceof Node && row.contains(target)) this.#pressed.add(row);
  }

  get isInPage(): boolean {
    return this.#list.isConnected;
  }

  add(element: Element, row: DrawWhenNear): void {
    follow(this);
    this.#rows.set(element, row);
    this.#drawn.add(element);
  }

  remove(element: Element): void {
    this.#rows.delete(element);
    this.#drawn.delete(element);
  }

  /** The first group that ends below this height. */
  #findFirst(top: number): number {
    const { children } = this.#list;
    let low = 0;
    let high = children.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((children[middle]?.getBoundingClientRect().bottom ?? 0) < top) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  #isInUse(row: Element): boolean {
    return this.#pressed.has(row) || row.contains(document.activeElement);
  }

  /** False once the list is no more. */
  update(): boolean {
    if (!this.isInPage || this.#rows.size === 0) return false;
    // Nothing has a size on a page that is hidden.
    if (this.#list.getBoundingClientRect().width === 0) return true;
    const bottom = window.innerHeight + NEARNESS_PX;
    const near = new Set<Element>();
    for (let index = this.#findFirst(-NEARNESS_PX); index < this.#list.children.length; index++) {
      const group = this.#list.children[index];
      if (!group || group.getBoundingClientRect().top > bottom) break;
      for (const row of group.children) near.add(row);
    }
    const leaving = [...this.#drawn]
      .filter((row) => !near.has(row) && !this.#isInUse(row))
      .map((row) => [row, row.getBoundingClientRect().height] as const);
    for (const [row, heightPx] of leaving) {
      this.#drawn.delete(row);
      this.#rows.get(row)?.empty(heightPx);
    }
    for (const row of near) {
      if (this.#drawn.has(row) || !this.#rows.has(row)) continue;
      this.#drawn.add(row);
      this.#rows.get(row)?.fill();
    }
    return true;
  }
}

const windows = new WeakMap<Element, ListWindow>();
function getWindow(list: Element): ListWindow {
  const known = windows.get(list) ?? new ListWindow(list);
  windows.set(list, known);
  return known;
}

class DrawWhenNear extends AsyncDirective {
  #content: unknown = nothing;
  #row: HTMLElement | null = null;
  #window: ListWindow | null = null;
  #isEmpty = false;

  override render(content: unknown): unknown {
    return content;
  }

  override update(part: ChildPart, [content]: [unknown]): unknown {
    this.#content = content;
    if (!this.#row && part.parentNode instanceof HTMLElement) {
      this.#row = part.parentNode;
      // The row joins its list when the drawing of both ends.
      queueMicrotask(() => this.#join());
    }
    return this.#isEmpty ? nothing : content;
  }

  override disconnected(): void {
    if (this.#row) this.#window?.remove(this.#row);
    this.#window = null;
  }

  override reconnected(): void {
    this.fill();
    this.#join();
  }

  empty(heightPx: number): void {
    this.#isEmpty = true;
    if (this.#row) this.#row.style.height = `${heightPx}px`;
    this.setValue(nothing);
  }

  fill(): void {
    if (!this.#isEmpty) return;
    this.#isEmpty = false;
    if (this.#row) this.#row.style.height = "";
    this.setValue(this.#content);
  }

  #join(): void {
    const list = this.#row?.parentElement?.parentElement;
    if (!this.#row || !list || this.#window || !this.isConnected) return;
    this.#window = getWindow(list);
    this.#window.add(this.#row, this);
  }
}

/**
 * Keeps only the height of a row of a long list while it is far from the window, so that the list stays as light as at
 * its start, however far one reads. The rows stand in groups; the content has to be all that a row holds.
 */
export const drawWhenNear = directive(DrawWhenNear);
