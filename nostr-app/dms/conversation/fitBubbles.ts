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

function fitAll(): void {
  isPlanned = false;
  const bubbles = [...waiting].filter((bubble) => bubble.isConnected);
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
    if (last && last !== now) bubble.animate([{ width: last }, { width: now }], ANIMATION);
  }
}

/** Before the next painting. */
export function requestFit(bubble: HTMLElement): void {
  waiting.add(bubble);
  if (isPlanned) return;
  isPlanned = true;
  queueMicrotask(fitAll);
}

/** Keeps the box as narrow as its text while its surroundings or the text change. Returns what ends that. */
export function keepFitted(bubble: HTMLElement): () => void {
  let frame: number | undefined;
  const refit = () => {
    frame ??= requestAnimationFrame(() => {
      frame = undefined;
      requestFit(bubble);
    });
  };
  let isFirstSize = true;
  const sizes = new ResizeObserver(() => {
    if (!isFirstSize) refit();
    isFirstSize = false;
  });
  if (bubble.parentElement) sizes.observe(bubble.parentElement);
  const changes = new MutationObserver(refit);
  changes.observe(bubble, { childList: true, characterData: true, subtree: true });
  bubble.addEventListener("load", refit, { capture: true });
  requestFit(bubble);
  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    sizes.disconnect();
    changes.disconnect();
    bubble.removeEventListener("load", refit, { capture: true });
    waiting.delete(bubble);
  };
}
