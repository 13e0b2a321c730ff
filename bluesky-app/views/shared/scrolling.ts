import { letGoOfPlace } from "../../core/page/heldPlace.ts";
import { getScrollBehavior, raf } from "../../core/utils.ts";

/** So long a slow device may be on its way. */
const ON_THE_WAY_MS = 3000;

/** Browsers keep in view what they pass: what joins the page just as its reader arrives would stay above them. */
export function scrollToTop(): void {
  letGoOfPlace();
  if (window.scrollY === 0) return;
  const content = document.querySelector<HTMLElement>(".page-visible main");
  content?.style.setProperty("overflow-anchor", "none");
  setTimeout(() => content?.style.removeProperty("overflow-anchor"), ON_THE_WAY_MS);
  window.scrollTo({ top: 0, behavior: getScrollBehavior() });
}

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
