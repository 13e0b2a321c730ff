import { Component, getChildrenFragment } from "../drawing/component.ts";

export interface LoadMoreDetail {
  /** Lets the container ask for the next page; not called when the list is complete. */
  resume: () => void;
  /** The page that comes next, by the attribute `page`, is the one that was asked for last time. */
  isRepeated: boolean;
  /** How many pages in a row have left the list as long as it was: nobody sees anything of what they hold. */
  unseenPageCount: number;
}

/** Asks its owner for more content when the reader comes near the end of a list, or its top when inverted. */
export class InfiniteScrollContainer extends Component {
  /** `page` names the page that comes next: with another one, the list need not wait for an answer to the former. */
  static observedAttributes = ["disabled", "page"];
  #sentinel: HTMLElement | null = null;
  #watcher: IntersectionObserver | null = null;
  #frame = 0;
  #isUnanswered = false;
  #hasAskedForPage = false;
  #heightPx: number | undefined;
  #unseenPageCount = 0;

  connectedCallback(): void {
    if (!this.isConnected) return;
    this.#sentinel ??= this.#build();
    this.#watcher = new IntersectionObserver((entries) => this.#onIntersection(entries));
    if (!this.#isUnanswered) this.#watchOnNextFrame();
  }

  disconnectedCallback(): void {
    cancelAnimationFrame(this.#frame);
    this.#watcher?.disconnect();
    this.#watcher = null;
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (name === "page" && before !== after) {
      this.#hasAskedForPage = false;
      if (this.#isUnanswered) this.#watchOnNextFrame();
      this.#isUnanswered = false;
    }
    if (name !== "disabled" || !this.#sentinel || (before === null) === (after === null)) return;
    if (after === null) {
      this.#isUnanswered = false;
      this.#watcher?.observe(this.#sentinel);
    } else {
      cancelAnimationFrame(this.#frame);
      this.#watcher?.unobserve(this.#sentinel);
    }
  }

  #build(): HTMLElement {
    const isInverted = this.hasAttribute("inverted");
    const inner = document.createElement("div");
    inner.className = "infinite-scroll-container";
    inner.style.position = "relative";
    inner.append(getChildrenFragment(this));
    const sentinel = document.createElement("div");
    sentinel.className = "infinite-scroll-sentinel";
    sentinel.ariaHidden = "true";
    Object.assign(sentinel.style, {
      position: "absolute",
      [isInverted ? "top" : "bottom"]: "0",
      width: "1px",
      height: this.getAttribute("lookahead") ?? "2000px",
      maxHeight: "100%",
      opacity: "0",
      pointerEvents: "none",
    });
    if (isInverted) inner.prepend(sentinel);
    else inner.append(sentinel);
    this.replaceChildren(inner);
    return sentinel;
  }

  #watchOnNextFrame(): void {
    if (this.hasAttribute("disabled")) return;
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => {
      if (!this.#sentinel) return;
      // The new content has to be laid out before the watcher reports where the sentinel stands.
      this.#sentinel.getBoundingClientRect();
      this.#watcher?.observe(this.#sentinel);
    });
  }

  #onIntersection(entries: IntersectionObserverEntry[]): void {
    if (!this.#sentinel || this.hasAttribute("disabled")) return;
    if (!entries.some((entry) => entry.isIntersecting)) return;
    this.#watcher?.unobserve(this.#sentinel);
    this.#isUnanswered = true;
    const resume = () => {
      this.#isUnanswered = false;
      if (this.isConnected) this.#watchOnNextFrame();
    };
    const isRepeated = this.#hasAskedForPage;
    this.#hasAskedForPage = true;
    const heightPx = this.#sentinel.parentElement?.offsetHeight;
    this.#unseenPageCount = heightPx === this.#heightPx ? this.#unseenPageCount + 1 : 0;
    this.#heightPx = heightPx;
    const detail = { resume, isRepeated, unseenPageCount: this.#unseenPageCount };
    this.dispatchEvent(new CustomEvent<LoadMoreDetail>("load-more", { detail }));
  }
}
InfiniteScrollContainer.register();
