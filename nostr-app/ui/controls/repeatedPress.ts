const MAX_PAUSE_MS = 500;
const MAX_DISTANCE = 8;
/** No system waits for so long for the second half of a double click. */
const MAX_DOUBLE_CLICK_MS = 5000;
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
let isAlone = false;

const isGone = (overlay: HTMLElement) => !overlay.isConnected || overlay.dataset.state === "closed";

function handlePress({ clientX: x, clientY: y, timeStamp: at, target }: PointerEvent): void {
  const distance = Math.max(Math.abs(x - last.x), Math.abs(y - last.y));
  isRepeated = at - last.at < MAX_PAUSE_MS && distance < MAX_DISTANCE;
  isAlone = at - last.at > MAX_DOUBLE_CLICK_MS;
  isMisplaced = isRepeated && last.overlay !== null && isGone(last.overlay);
  const overlay = target instanceof Element ? target.closest<HTMLElement>(OVERLAYS) : null;
  last = { x, y, at, overlay: isMisplaced ? last.overlay : overlay };
}

/**
 * The first half of a double click has closed a menu, or a window of another site that lay above this page: the second one
 * must not reach what lies beneath.
 */
function dropMisplaced(event: MouseEvent): void {
  // Two presses that the browser doesn't count as one double click are both meant.
  if (!(isMisplaced || isAlone) || event.detail < 2) return;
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

/** Whoever aims at one window sees only after a while that another one has come under the pointer. */
const NOTICE_MS = 500;
let cameToFrontAtMs = Number.NEGATIVE_INFINITY;
/** Since when the pointer has been above this page; not known when another window may have opened there since. */
let pointedAtMs = Number.POSITIVE_INFINITY;
let isPressing = false;
/** Whether a key has been pressed since, and not only held. */
let hasKey = true;

function notePress(): void {
  isPressing = true;
  setTimeout(() => {
    isPressing = false;
  });
}

globalThis.window?.addEventListener("mousedown", notePress, { capture: true });
globalThis.window?.addEventListener("focus", () => {
  // A press here takes the focus from a film's own frame, too: then the window was in front already.
  if (isPressing) return;
  cameToFrontAtMs = performance.now();
  hasKey = false;
});
globalThis.window?.addEventListener("blur", () => {
  pointedAtMs = Number.POSITIVE_INFINITY;
});
globalThis.document?.documentElement.addEventListener("pointerenter", ({ timeStamp }) => {
  pointedAtMs = timeStamp;
});
/** Whoever comes from the address bar, or a window beside this one, brings it to the front by the press itself. */
function noteFirstPress({ timeStamp }: PointerEvent): void {
  if (timeStamp <= cameToFrontAtMs) cameToFrontAtMs = Math.min(cameToFrontAtMs, pointedAtMs);
}
globalThis.window?.addEventListener("pointerdown", noteFirstPress, { capture: true });

/** Who presses on and on in one place is never slower, and doesn't always hit the same point. */
const LONGEST_PAUSE_MS = 1000;
const SAME_PLACE_PX = 30;
/** Where the pointer was first heard of. */
let start: PointerEvent | undefined;
let lastPressAtMs = performance.now();
/** When the first of these presses has met a button. */
let firstButtonAtMs = Number.POSITIVE_INFINITY;
/** When the newest press was that may still have been meant for the site before. */
let doubtfulAtMs = Number.NEGATIVE_INFINITY;
let hasPressed = false;
let isSeriesOver = false;

function notePlace(event: PointerEvent): void {
  start ??= event;
  isSeriesOver ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) >= SAME_PLACE_PX;
}

/**
 * Another site can turn its own tab into this page while somebody presses on and on in one place there: until there is a
 * pause, each of these presses may still have been meant for that site. Whoever still presses a button a second later means
 * this page.
 */
function followSeries(press: PointerEvent): void {
  const { pointerType, target, timeStamp: at } = press;
  // Only a mouse tells by resting that it was there before the page.
  const isNext = hasPressed || (pointerType === "mouse" && !start);
  notePlace(press);
  if (target instanceof Element && target.closest("button")) firstButtonAtMs = Math.min(firstButtonAtMs, at);
  isSeriesOver ||= at - Math.min(lastPressAtMs, firstButtonAtMs) >= LONGEST_PAUSE_MS;
  hasPressed = true;
  lastPressAtMs = at;
  doubtfulAtMs = isNext && !isSeriesOver ? at : Number.NEGATIVE_INFINITY;
}
globalThis.window?.addEventListener("pointermove", notePlace, { capture: true });
globalThis.window?.addEventListener("pointerdown", followSeries, { capture: true });

/** A key that is still held from another site's window presses and sends nothing here. */
function dropHeldKey(event: KeyboardEvent): void {
  hasKey ||= !event.repeat;
  if (hasKey || !/^(Enter| )$/.test(event.key)) return;
  event.preventDefault();
  event.stopPropagation();
}
globalThis.window?.addEventListener("keydown", dropHeldKey, { capture: true });

let isBelated = false;

/** Does now what was pressed before this code was there: nobody knows whether it was meant for another site's window. */
export function pressBelatedly(press: () => void): void {
  isBelated = true;
  try {
    press();
  } finally {
    isBelated = false;
  }
}

/** Another site's window may have closed right above what was pressed. */
export const hasJustComeToFront = (): boolean =>
  isBelated || performance.now() - Math.max(cameToFrontAtMs, doubtfulAtMs) < NOTICE_MS;
