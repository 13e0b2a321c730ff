import { raf } from "../../core/utils.ts";

/** Where the reader left each tab of a screen. */
export class TabOffsets<Tab extends string = string> {
  readonly #offsets = new Map<Tab, number>();

  store(tab: Tab, scrollY = window.scrollY): void {
    this.#offsets.set(tab, scrollY);
  }

  async restore(tab: Tab): Promise<void> {
    // Only the redrawn page is tall enough for the other tab's place.
    await raf();
    window.scrollTo({ top: this.#offsets.get(tab) ?? 0, behavior: "instant" });
  }

  clear(): void {
    this.#offsets.clear();
  }
}
