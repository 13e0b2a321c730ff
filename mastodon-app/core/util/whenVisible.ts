const isDrawnInAdvance = () => "prerendering" in document && document.prerendering === true;

/**
 * For what only counts once somebody looks: at once, or as soon as the page is shown. Browsers open pages behind others, and
 * draw some that nobody has asked for yet; what these put into their session storage is gone when they are shown.
 */
export function whenVisible(run: (isLate: boolean) => void, isLate = false): void {
  const wait = (type: string) =>
    document.addEventListener(type, () => whenVisible(run, true), { once: true });
  // The page is said to be visible before its storage is exchanged.
  if (isDrawnInAdvance()) wait("prerenderingchange");
  else if (document.visibilityState === "hidden") wait("visibilitychange");
  else run(isLate);
}
