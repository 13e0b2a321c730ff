import { isSafariBrowser } from "../../services/util/browser.ts";

const isOnItsWay = (node: Node): node is HTMLLinkElement =>
  node instanceof HTMLLinkElement && node.rel === "stylesheet" && node.sheet === null;

/**
 * As long as any style sheet is on its way Safari draws nothing new, on the whole page. Those that later parts bring are
 * for printing until they have come: for these it doesn't wait.
 */
export function holdLateStyles(isNeeded = isSafariBrowser()): void {
  if (!isNeeded) return;
  new MutationObserver((changes) => {
    for (const link of changes.flatMap(({ addedNodes }) => [...addedNodes]).filter(isOnItsWay)) {
      link.media = "print";
      // The part itself begins once it hears of its styles: they must count before.
      link.addEventListener("load", () => link.removeAttribute("media"), { capture: true, once: true });
    }
  }).observe(document.head, { childList: true });
}
