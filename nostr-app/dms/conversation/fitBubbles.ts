/** Text that wraps takes all the width there is. These boxes are narrowed to their longest line, all in one go. */
const waiting = new Set<HTMLElement>();
let isPlanned = false;

const ANIMATION = { duration: 200, easing: "cubic-bezier(0.2, 0.8, 0.2, 1)" };

function measureWidth(bubble: HTMLElement): number | undefined {
  const inner = bubble.firstElementChild;
  if (!inner) return undefined;
  const range = document.createRange();
  range.selectNodeContents(inner);
  const lines = new Map<number, { left: number; right: number }>();
  for (const { left, right, top, width, height } of range.getClientRects()) {
    if (width === 0 || height === 0) continue;
    const line = lines.get(Math.round(top));
    lines.set(Math.round(top), {
      left: Math.min(left, line?.left ?? left),
      right: Math.max(right, line?.right ?? right),
    });
  }
  const widest = Math.max(0, ...Array.from(lines.values(), ({ left, right }) => right - left));
  if (widest <= 0) return undefined;
  const { paddingLeft, paddingRight } = getComputedStyle(bubble);
  return Math.ceil(widest + Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight));
}

/** Those that are becoming wider or narrower: until they are there, their lines say nothing of the room they have. */
const moving = new WeakSet<HTMLElement>();

function move(bubble: HTMLElement, from: string, to: string): void {
  moving.add(bubble);
  bubble.animate([{ width: from }, { width: to }], ANIMATION).onfinish = () => {
    moving.delete(bubble);
    requestFit(bubble);
  };
}

function fitAll(): void {
  isPlanned = false;
  const bubbles = [...waiting].filter((bubble) => bubble.isConnected && !moving.has(bubble));
  waiting.clear();
  const before = bubbles.map(({ style }) => style.width);
  for (const { style } of bubbles) style.width = "";
  // All are read before any is written, or each would have the page laid out anew.
  const widths = bubbles.map(measureWidth);
  for (const [position, bubble] of bubbles.entries()) {
    const width = widths[position];
    if (width === undefined) continue;
    const now = `${width}px`;
    const last = before[position];
    bubble.style.width = now;
    if (last && last !== now) move(bubble, last, now);
  }
}

/** Before the next painting. */
export function requestFit(bubble: HTMLElement): void {
  waiting.add(bubble);
  if (isPlanned) return;
  isPlanned = true;
  queueMicrotask(fitAll);
}

const planned = new Set<HTMLElement>();

/** At most once a frame. */
function refit(bubble: HTMLElement): void {
  if (planned.size === 0) {
    requestAnimationFrame(() => {
      for (const changed of planned) requestFit(changed);
      planned.clear();
    });
  }
  planned.add(bubble);
}

// One observer of each kind serves all bubbles: a page of messages would otherwise begin with a hundred new ones.
const bubblesInside = new Map<Element, Set<HTMLElement>>();
const seenSurroundings = new WeakSet<Element>();
let sizes: ResizeObserver | undefined;

function watchSize(around: Element, bubble: HTMLElement): () => void {
  sizes ??= new ResizeObserver((entries) => {
    for (const { target } of entries) {
      // The first report is no change.
      if (seenSurroundings.has(target)) for (const inside of bubblesInside.get(target) ?? []) refit(inside);
      seenSurroundings.add(target);
    }
  });
  const bubbles = bubblesInside.get(around) ?? new Set();
  bubblesInside.set(around, bubbles.add(bubble));
  sizes.observe(around);
  return () => {
    bubbles.delete(bubble);
    if (bubbles.size > 0) return;
    bubblesInside.delete(around);
    sizes?.unobserve(around);
  };
}

/** Keeps the box as narrow as its text while its surroundings or names and emoji in it change. Returns what ends that. */
export function keepFitted(bubble: HTMLElement, isPlainText: boolean): () => void {
  const change = () => refit(bubble);
  // Around the text lies a box that is only as wide as it, and around that the whole row.
  const surroundings = [bubble.parentElement, bubble.closest(".dm-message")];
  const stopWatching = surroundings.map((around) => around && watchSize(around, bubble));
  // Plain text never changes by itself; names and emoji come later.
  const changes = isPlainText ? undefined : new MutationObserver(change);
  changes?.observe(bubble, { childList: true, characterData: true, subtree: true });
  bubble.addEventListener("load", change, { capture: true });
  requestFit(bubble);
  return () => {
    for (const stop of stopWatching) stop?.();
    changes?.disconnect();
    bubble.removeEventListener("load", change, { capture: true });
    waiting.delete(bubble);
    planned.delete(bubble);
  };
}
