/** Swallows the next click anywhere: the one that a finished gesture would leave behind. */
export class ClickSuppressor {
  #stop: (() => void) | null = null;

  get isArmed(): boolean {
    return this.#stop !== null;
  }

  arm(): void {
    this.disarm();
    // On the window, since a click reaches it before the document's own capturing listeners.
    const swallow = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      this.disarm();
    };
    window.addEventListener("click", swallow, { capture: true });
    this.#stop = () => window.removeEventListener("click", swallow, { capture: true });
  }

  disarm(): void {
    this.#stop?.();
    this.#stop = null;
  }
}
