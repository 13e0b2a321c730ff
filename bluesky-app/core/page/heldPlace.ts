import { getScrollBehavior } from "../utils.ts";
import { scrollLocks } from "./scrollLocks.ts";

/** Below what stays at the top of a page; the next ones are for where none of its content lies there. */
const LOOK_AT_PX = [120, 200, 300];
/** So long after its last step the way to another place is over. */
const WAY_MS = 500;
/** So long a slow device may be on its way to the top. */
const WAY_TO_TOP_MS = 3000;
const SCROLL_GESTURES = ["touchstart", "wheel", "keydown"];

let ledUntilMs = 0;

/** To be called by whoever scrolls the page for the reader: it would be held where they were. */
export function letGoOfPlace(): void {
  ledUntilMs = performance.now() + WAY_MS;
}

/**
 * Browsers keep in view what they pass: what joins the page just as its reader arrives would stay above them. From their
 * next gesture on, their place is held again.
 */
export function scrollToTop(): void {
  letGoOfPlace();
  if (window.scrollY === 0) return;
  const content = document.querySelector<HTMLElement>(".page-visible main");
  content?.style.setProperty("overflow-anchor", "none");
  const way = new AbortController();
  const endWay = () => {
    way.abort();
    clearTimeout(timer);
    content?.style.removeProperty("overflow-anchor");
  };
  const timer = setTimeout(endWay, WAY_TO_TOP_MS);
  for (const gesture of SCROLL_GESTURES)
    window.addEventListener(gesture, endWay, { signal: way.signal, passive: true });
  // A hair beyond it, so that no rounding leaves the page a pixel below.
  window.scrollTo({ top: -1, behavior: getScrollBehavior() });
}

/** What of the shown page the reader sees first. */
function findSeen(): Element | undefined {
  const main = document.querySelector(".page-visible main");
  if (!main) return undefined;
  const { left, width } = main.getBoundingClientRect();
  for (const y of LOOK_AT_PX) {
    const element = document.elementFromPoint(left + width / 2, y);
    // What stands in for rows to come goes down with each that comes, and would take the reader along.
    if (element?.closest(".post-skeleton, .convo-row-skeleton")) return undefined;
    if (element && element !== main && main.contains(element)) return element;
  }
  return undefined;
}

/** Works until `signal` ends it. */
function startHolding(signal: AbortSignal): void {
  const { body } = document;
  let seen: { element: Element; place: number } | undefined;
  let heightPx = body.clientHeight;
  const isLed = () => performance.now() < ledUntilMs;
  /** How far down in the page, wherever the reader has scrolled meanwhile. */
  const getPlace = (element: Element) => element.getBoundingClientRect().top + window.scrollY;

  function look(): void {
    // What has changed since the last drawing has moved the page already.
    if (body.clientHeight !== heightPx) return;
    const element = window.scrollY > 0 ? findSeen() : undefined;
    seen = element && { element, place: getPlace(element) };
  }
  const observer = new ResizeObserver(() => {
    heightPx = body.clientHeight;
    const isFree = isLed() || scrollLocks.isHolding || window.scrollY <= 0;
    if (isFree || !seen?.element.checkVisibility()) return look();
    const place = getPlace(seen.element);
    const shift = Math.round(place - seen.place);
    seen.place = place;
    if (shift !== 0) window.scrollBy({ top: shift, behavior: "instant" });
  });
  observer.observe(body);
  signal.addEventListener("abort", () => observer.disconnect(), { once: true });
  const handleScroll = () => {
    if (isLed()) letGoOfPlace();
    look();
  };
  const endWay = () => {
    ledUntilMs = 0;
  };
  window.addEventListener("scroll", handleScroll, { signal, passive: true });
  for (const gesture of SCROLL_GESTURES) window.addEventListener(gesture, endWay, { signal, passive: true });
  look();
}

/**
 * Keeps what somebody reads where it is while the page changes above it. Most browsers do so themselves, those of
 * iPhones don't.
 */
export function holdPlace(signal = new AbortController().signal): void {
  const start = () => {
    const { overflowAnchor } = getComputedStyle(document.documentElement);
    if (overflowAnchor !== "auto") startHolding(signal);
  };
  // A page that nobody has scrolled has no place to hold, and needn't wait for styles.
  window.addEventListener("scroll", start, { signal, once: true, passive: true });
}
