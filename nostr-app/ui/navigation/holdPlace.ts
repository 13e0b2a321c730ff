/** Below the bars that stay at the top of a page; the next ones are for where no entry lies there. */
const LOOK_AT_PX = [110, 200, 300];
/** So long a press may be bringing the reader somewhere. The browser would stop on the way when the page is moved. */
const ON_THE_WAY_MS = 2000;
/** With one of them the reader takes over again. */
export const READING_GESTURES = ["wheel", "touchmove", "pointerdown", "keydown"];

/** The entry of a list that the reader sees first. */
function findSeenEntry(content: Element): Element | undefined {
  const { left, width } = content.getBoundingClientRect();
  for (const y of LOOK_AT_PX) {
    const entry = document.elementFromPoint(left + width / 2, y)?.closest("[data-entry]");
    if (entry && content.contains(entry)) return entry;
  }
  return undefined;
}

/**
 * Keeps what somebody reads where it is while others join the list above it. Most browsers do so themselves, those of
 * iPhones don't. Ends with `signal`; `mayMove` is false while something else brings the reader to a place.
 */
export function holdPlace(
  scroller: Element,
  scrollEvents: EventTarget,
  content: Element,
  signal: AbortSignal,
  mayMove: () => boolean,
): void {
  if (getComputedStyle(scroller).getPropertyValue("overflow-anchor") === "auto") return;
  let seen: { entry: Element; place: number } | undefined;
  let height = content.clientHeight;
  let pressedAtMs = Number.NEGATIVE_INFINITY;
  /** How far down in the page, wherever the reader has scrolled meanwhile. */
  const getPlace = (entry: Element) => entry.getBoundingClientRect().top + scroller.scrollTop;

  function look() {
    // What has joined since the last drawing has moved the entries already.
    if (content.clientHeight !== height) return;
    const entry = scroller.scrollTop > 0 ? findSeenEntry(content) : undefined;
    seen = entry && { entry, place: getPlace(entry) };
  }
  const observer = new ResizeObserver(() => {
    height = content.clientHeight;
    if (!seen?.entry.checkVisibility()) return look();
    const place = getPlace(seen.entry);
    const shift = Math.round(place - seen.place);
    seen.place = place;
    const isOnTheWay = performance.now() - pressedAtMs < ON_THE_WAY_MS;
    if (shift !== 0 && !isOnTheWay && mayMove()) scroller.scrollTop += shift;
  });
  observer.observe(content);
  const notePress = () => {
    pressedAtMs = performance.now();
  };
  const endWay = () => {
    pressedAtMs = Number.NEGATIVE_INFINITY;
  };
  window.addEventListener("click", notePress, { signal, capture: true, passive: true });
  for (const gesture of READING_GESTURES)
    window.addEventListener(gesture, endWay, { signal, capture: true, passive: true });
  scrollEvents.addEventListener("scroll", look, { signal, passive: true });
  signal.addEventListener("abort", () => observer.disconnect(), { once: true });
}
