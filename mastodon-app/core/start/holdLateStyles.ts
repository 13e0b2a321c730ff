const isSafari = () => navigator.vendor.startsWith("Apple");

function holdStyles(link: HTMLLinkElement): void {
  const { media } = link;
  link.media = "print";
  // Before those hear of it who wait for the styles
  link.addEventListener("load", () => (link.media = media), { capture: true, once: true });
}

/**
 * While a style sheet is on its way Safari shows nothing new on the whole page, not even that something is coming. Those of
 * later parts therefore count for printing only until they are there.
 */
export function holdLateStyles(isNeeded = isSafari()): void {
  if (!isNeeded) return;
  const observer = new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
      if (node instanceof HTMLLinkElement && node.rel === "stylesheet" && !node.sheet) holdStyles(node);
  });
  observer.observe(document.head, { childList: true });
}
