const MAX_PAUSE_MS = 500;
const MAX_DISTANCE = 8;
const OVERLAYS = '[role="menu"], [role="dialog"], [role="alertdialog"], .overlay, .outside-layer';

interface Press {
  x: number;
  y: number;
  at: number;
  /** The menu or dialog that was pressed. */
  overlay: HTMLElement | null;
}

let last: Press = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY, overlay: null };
let isRepeated = false;
let isMisplaced = false;

const isGone = (overlay: HTMLElement) => !overlay.isConnected || overlay.dataset.state === "closed";

function handlePress({ clientX: x, clientY: y, timeStamp: at, target }: PointerEvent): void {
  const distance = Math.max(Math.abs(x - last.x), Math.abs(y - last.y));
  isRepeated = at - last.at < MAX_PAUSE_MS && distance < MAX_DISTANCE;
  isMisplaced = isRepeated && last.overlay !== null && isGone(last.overlay);
  const overlay = target instanceof Element ? target.closest<HTMLElement>(OVERLAYS) : null;
  last = { x, y, at, overlay: isMisplaced ? last.overlay : overlay };
}

/** The first half of a double click has closed a menu: the second one must not reach what lies beneath. */
function dropMisplaced(event: MouseEvent): void {
  // Two presses that the browser doesn't count as one double click are both meant.
  if (!isMisplaced || event.detail < 2) return;
  event.preventDefault();
  event.stopPropagation();
}

globalThis.window?.addEventListener("pointerdown", handlePress, { capture: true });
globalThis.window?.addEventListener("mousedown", dropMisplaced, { capture: true });
globalThis.window?.addEventListener("click", dropMisplaced, { capture: true });

/**
 * Whether the newest press follows another one in the same place at once, as in a double click. What the first one has
 * opened must not take the second one for an answer.
 */
export const isRepeatedPress = (): boolean => isRepeated;
