import { canHover } from "../../core/utils.ts";

interface HoverOptions {
  selector: string;
  onEnter?: (element: HTMLElement) => void;
  onLeave?: (element: HTMLElement) => void;
  /** Matching elements that are passed over. */
  ignore?: (element: HTMLElement) => boolean;
}

/** Tells when the pointer enters and leaves elements that match a selector, also such as come into the page later. */
export class HoverObserver {
  #options: HoverOptions;
  #listeners = new AbortController();
  #currentTarget: HTMLElement | null = null;

  constructor(rootEl: HTMLElement | Document | null | undefined, options: HoverOptions) {
    if (!rootEl || !options?.selector) throw new Error("HoverObserver requires rootEl and selector");
    this.#options = options;
    const { signal } = this.#listeners;
    rootEl.addEventListener("pointermove", (event) => this.#onPointerMove(event.target), { signal });
    rootEl.addEventListener(
      "pointerout",
      (event) => {
        if (event instanceof PointerEvent && !this.#holds(event.relatedTarget)) this.clear();
      },
      { signal },
    );
  }

  disconnect(): void {
    this.#listeners.abort();
    this.clear();
  }

  /** Leaves the current element; the next movement over it enters it anew. */
  clear(): void {
    const left = this.#currentTarget;
    if (!left) return;
    this.#currentTarget = null;
    this.#options.onLeave?.(left);
  }

  #onPointerMove(target: EventTarget | null): void {
    if (!canHover()) return;
    const match = target instanceof Element ? target.closest<HTMLElement>(this.#options.selector) : null;
    if (match && match === this.#currentTarget) return;
    if (!match || this.#options.ignore?.(match)) {
      if (!this.#holds(target)) this.clear();
      return;
    }
    this.clear();
    this.#currentTarget = match;
    this.#options.onEnter?.(match);
  }

  #holds(target: EventTarget | null): boolean {
    return target instanceof Node && !!this.#currentTarget?.contains(target);
  }
}
