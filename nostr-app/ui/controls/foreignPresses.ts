/** No double click takes longer, nor does anybody need longer to see that another page has come to light. */
const PAUSE_MS = 500;
/** Further than a hand moves by itself while it presses. */
const MOVE_PX = 30;

/** A hand, on the mouse or on the keys, that has come to this page and may still press what was meant for another one. */
const comeAt = (at: number) => ({ hasTurnedHere: false, pressedAt: at });

/** Behind another window, or before it is drawn, the page has yet to come to the front. */
let inFrontSince = Number.POSITIVE_INFINITY;
let mouse = comeAt(inFrontSince);
let keyboard = comeAt(inFrontSince);
let arrival: MouseEvent | undefined;
let foreignPress: Event | undefined;
let isBelated = false;

function judge(hand: typeof mouse, press: Event): void {
  hand.hasTurnedHere ||= press.timeStamp - hand.pressedAt >= PAUSE_MS;
  hand.pressedAt = press.timeStamp;
  foreignPress = hand.hasTurnedHere ? undefined : press;
}

function handleBlur(): void {
  inFrontSince = Number.POSITIVE_INFINITY;
  keyboard = comeAt(inFrontSince);
}

function comeToFront(): void {
  inFrontSince = performance.now();
  keyboard.pressedAt = inFrontSince;
}

/** The browser keeps presses from a page that isn't drawn yet: that is no pause. */
function handleDrawing(): void {
  if (document.hasFocus()) comeToFront();
  mouse.pressedAt = performance.now();
}

function handleArrival(event: PointerEvent): void {
  arrival = event;
  // No window has gone from above a page that has long been in front: some mice jump to where they press.
  if (event.timeStamp - inFrontSince < PAUSE_MS) mouse = comeAt(event.timeStamp);
}

function handleMove(event: PointerEvent): void {
  arrival ??= event;
  const { clientX, clientY } = arrival;
  // A busy page hears of many moves at once.
  mouse.hasTurnedHere ||= [event, ...(event.getCoalescedEvents?.() ?? [])].some(
    (move) => Math.hypot(move.clientX - clientX, move.clientY - clientY) >= MOVE_PX,
  );
}

function handlePress(event: PointerEvent): void {
  // No window closes above a finger.
  if (event.pointerType === "mouse") judge(mouse, event);
  else foreignPress = undefined;
  // Who has come back by a press types here, too.
  keyboard.hasTurnedHere ||= !foreignPress;
  // No click ends the press of another button.
  if (event.button !== 0) foreignPress = undefined;
}

function handleKey(event: KeyboardEvent): void {
  const { key, repeat, timeStamp } = event;
  if (/^(Control|Meta|Alt|Shift)$/.test(key)) return;
  // Who holds a key doesn't pause.
  if (repeat) keyboard.pressedAt = timeStamp;
  if (key !== "Enter" && key !== " ") keyboard.hasTurnedHere = true;
  judge(keyboard, event);
}

/** Text can also be dictated, or come from a menu. */
function handleInput(): void {
  keyboard.hasTurnedHere = true;
}

/** Nobody hears of what a screen reader presses before its click. */
function endPress(): void {
  const ended = foreignPress;
  // On a busy page the next press can come first.
  setTimeout(() => {
    if (foreignPress === ended) foreignPress = undefined;
  });
}

if (globalThis.window) {
  const options = { capture: true };
  window.addEventListener("blur", handleBlur);
  window.addEventListener("focus", comeToFront);
  new PerformanceObserver(handleDrawing).observe({ type: "paint", buffered: true });
  document.documentElement.addEventListener("pointerenter", handleArrival);
  window.addEventListener("pointermove", handleMove, options);
  window.addEventListener("pointerdown", handlePress, options);
  window.addEventListener("click", endPress, options);
  window.addEventListener("keydown", handleKey, options);
  window.addEventListener("input", handleInput, options);
  window.addEventListener("keyup", endPress, options);
}

/** Does now what was pressed before this code was there: nobody knows whether it was meant for another site's window. */
export function pressBelatedly(press: () => void): void {
  isBelated = true;
  try {
    press();
  } finally {
    isBelated = false;
  }
}

/**
 * Another site's window can close above this page, or its tab turn into this page, while somebody presses on and on there. So
 * what pays, posts or follows is pressed only by who has turned to this page: has moved the mouse here, pressed another key,
 * or paused.
 */
export const mayBeForeign = (): boolean => isBelated || foreignPress !== undefined;
