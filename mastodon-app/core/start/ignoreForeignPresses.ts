import { isTyping } from "../kit/isTyping.ts";
import { findLatinKey } from "./latinKeys.ts";

/** No double click takes longer, nor does anybody need longer to see that another page has come to light. */
const PAUSE_MS = 500;
/** Further than a hand moves by itself while it presses. */
const MOVE_PX = 30;
/**
 * Buttons with words, a menu's entries and likes do what others see or what can't be taken back, but for "New posts"; other
 * icons and links lead there.
 */
const ACTING_BUTTONS = "button.btn:not(.updates-button), [role^='menuitem'], .favourite-button";
/** They boost and like the post that has the focus. */
const ACTING_LETTERS = /^[bfl]$/i;

const isActing = ({ target }: Event) => target instanceof Element && target.closest(ACTING_BUTTONS) !== null;

/** A hand, on the mouse or on the keys, that has come to this page and may still press what was meant for another one. */
const comeAt = (at: number) => ({ hasTurnedHere: false, pressedAt: at });

/**
 * Another site's window can close above this page, or its tab turn into this page, while somebody presses on and on there. So
 * what acts is pressed only by who has turned to this page: has moved the mouse here, pressed another key, or paused.
 */
export function ignoreForeignPresses(signal = new AbortController().signal): void {
  /** Behind another window, or before it is drawn, the page has yet to come to the front. */
  let inFrontSince = Number.POSITIVE_INFINITY;
  let mouse = comeAt(inFrontSince);
  let keyboard = comeAt(inFrontSince);
  let arrival: MouseEvent | undefined;
  let isForeignPress = false;

  function isForeign(hand: typeof mouse, { timeStamp }: Event): boolean {
    hand.hasTurnedHere ||= timeStamp - hand.pressedAt >= PAUSE_MS;
    hand.pressedAt = timeStamp;
    return !hand.hasTurnedHere;
  }

  function drop(event: Event): void {
    event.preventDefault();
    event.stopImmediatePropagation();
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

  function handleBlur(): void {
    inFrontSince = Number.POSITIVE_INFINITY;
    keyboard = comeAt(inFrontSince);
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
    const isMeantElsewhere = event.pointerType === "mouse" && isForeign(mouse, event);
    isForeignPress = isMeantElsewhere && isActing(event);
    // Who has come back by a press types here, too.
    keyboard.hasTurnedHere ||= !isMeantElsewhere;
  }

  function handleClick(event: MouseEvent): void {
    // Keys press without a pointer.
    if (isForeignPress && event.detail > 0) drop(event);
  }

  function handleKey(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, repeat, timeStamp } = event;
    const key = findLatinKey(event, navigator.languages) ?? event.key;
    if (/^(Control|Meta|Alt|Shift)$/.test(key)) return;
    const isPress = key === "Enter" || key === " ";
    const isCommand = ctrlKey || metaKey;
    const acts = isPress
      ? isCommand || isActing(event)
      : !isCommand && ACTING_LETTERS.test(key) && !isTyping(event);
    // Who holds a key doesn't pause.
    if (repeat) keyboard.pressedAt = timeStamp;
    if (isForeign(keyboard, event) && acts) drop(event);
    keyboard.hasTurnedHere ||= !isPress && !repeat;
  }

  /** Text can also be dictated, or come from a menu. */
  function handleInput(): void {
    keyboard.hasTurnedHere = true;
  }

  const options = { capture: true, signal };
  window.addEventListener("blur", handleBlur, { signal });
  window.addEventListener("focus", comeToFront, { signal });
  new PerformanceObserver(handleDrawing).observe({ type: "paint", buffered: true });
  document.documentElement.addEventListener("pointerenter", handleArrival, { signal });
  window.addEventListener("pointermove", handleMove, options);
  window.addEventListener("pointerdown", handlePress, options);
  window.addEventListener("click", handleClick, options);
  window.addEventListener("keydown", handleKey, options);
  window.addEventListener("input", handleInput, options);
}
