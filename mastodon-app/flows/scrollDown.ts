import type { Locator } from "playwright-core";

/** As a finger does: the page has drawn the new place, and heard of it, before anything else happens. */
export const scrollDown = (list: Locator, top: number): Promise<void> =>
  list.evaluate(
    (element, y) =>
      new Promise<void>((resolve) => {
        element.addEventListener("scroll", () => resolve(), { once: true });
        element.scrollTo(0, y);
      }),
    top,
  );
