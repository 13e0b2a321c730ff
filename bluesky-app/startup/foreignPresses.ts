/** Whoever aims at one window sees only after a while that another one has come to the front. */
const NOTICE_MS = 500;
/** The press that brings a window to the front can come after the focus, in WebKit by a clock that is a little ahead. */
const BRINGING_MS = 50;
/** The two presses of a double click are never further apart, nor is the pointer moved between them. */
const LONGEST_PAUSE_MS = 1000;
const STILL_PX = 8;
/** Who presses on and on in one place doesn't always hit the same point. */
const SAME_PLACE_PX = 30;
/**
 * Buttons with words do what others see or what can't be taken back, but for the one that opens the composer. So do a menu's
 * entries and a few icons: they like, react or send a message.
 */
const ACTING_BUTTONS =
  "button.rounded-button:not(.sidebar-action), context-menu-item, .like-button, .reaction-palette-button, .chat-input-send-button";

const isActing = ({ target }: Event) => target instanceof Element && target.closest(ACTING_BUTTONS) !== null;

/**
 * Another site can turn its own tab into this page while somebody presses on and on in one place there. Tells of each press
 * whether it still belongs to these and would do something here. Whoever still presses a second later means this page.
 */
function followSeries(signal: AbortSignal): (press: PointerEvent) => boolean {
  /** Where the pointer was first heard of. */
  let start: PointerEvent | undefined;
  let lastAt = performance.now();
  /** When the first of these presses would have done something. */
  let firstLostAt = Number.POSITIVE_INFINITY;
  let hasPressed = false;
  let isOver = false;

  function notePlace(event: PointerEvent): void {
    start ??= event;
    isOver ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) >= SAME_PLACE_PX;
  }
  window.addEventListener("pointermove", notePlace, { capture: true, signal });
  return (press) => {
    const { pointerType, timeStamp: at } = press;
    // Only a mouse tells by resting that it was there before the page.
    const isNext = hasPressed || (pointerType === "mouse" && !start);
    const acts = isActing(press);
    notePlace(press);
    if (acts) firstLostAt = Math.min(firstLostAt, at);
    isOver ||= at - Math.min(lastAt, firstLostAt) >= LONGEST_PAUSE_MS || (acts && !isNext);
    hasPressed = true;
    lastAt = at;
    return acts && !isOver;
  };
}

/**
 * Presses that were meant for another window do nothing: another site's can lie over this page, and close to have something
 * pressed here that the user hasn't seen. Whoever comes back by a press into this window has seen it.
 */
export function ignoreForeignPresses(signal = new AbortController().signal): void {
  /** Infinity while another window has the focus, -Infinity once something has been pressed here on purpose. */
  let cameToFrontAt = document.hasFocus() ? Number.NEGATIVE_INFINITY : Number.POSITIVE_INFINITY;
  /** Another window can leave a part of this one to be seen, long before it goes. */
  let becameVisibleAt = Number.NEGATIVE_INFINITY;
  /** Where the pointer has come upon the page, until it moves on. */
  let arrival: MouseEvent | undefined;
  let arrivedAt = Number.NEGATIVE_INFINITY;
  const goesOn = followSeries(signal);
  let isForeign = false;
  /** What began in another window is counted there, too: a press as the second of a double click, a key as held. */
  let pressCount = 0;
  let hasKey = false;
  /** A frame of this page has the focus. What happens to the window then is told to nobody else. */
  let isInFrame = false;

  const isEarly = ({ timeStamp: at }: Event) =>
    [cameToFrontAt, becameVisibleAt].some((since) => at - since > BRINGING_MS && at - since < NOTICE_MS);
  /** No key brings a window to the front: one that seems older than the focus was only quicker. */
  const isEarlyKey = ({ timeStamp: at }: Event) =>
    [cameToFrontAt, becameVisibleAt].some((since) => Math.abs(at - since) < NOTICE_MS);

  function noteMove(event: PointerEvent): void {
    if (!arrival) return;
    const { clientX, clientY } = arrival;
    // A busy page hears of many moves at once.
    const moves = [event, ...(event.getCoalescedEvents?.() ?? [])];
    if (moves.some((move) => Math.hypot(move.clientX - clientX, move.clientY - clientY) > STILL_PX))
      arrival = undefined;
  }

  /** A window has gone from above the resting pointer. The press can be quicker than the focus. */
  function isUncovered({ pointerType, timeStamp }: PointerEvent): boolean {
    if (pointerType !== "mouse" || !arrival) return false;
    // Long after the window a pointer comes by itself: some only jump to where they press.
    const isUncovering = arrival.timeStamp - cameToFrontAt < NOTICE_MS;
    return isUncovering && timeStamp - arrival.timeStamp < LONGEST_PAUSE_MS;
  }

  /**
   * The pointer has moved on since a window has gone from above it. From a window beside this one people come as quickly, so
   * only what acts has to wait.
   */
  function isHasty(event: PointerEvent): boolean {
    const { pointerType, timeStamp: at } = event;
    const isBehind = at - cameToFrontAt <= BRINGING_MS;
    return pointerType === "mouse" && isBehind && at - arrivedAt < NOTICE_MS && isActing(event);
  }

  function judgePress(event: PointerEvent): void {
    pressCount++;
    const isDoubtful = goesOn(event) || isEarly(event) || isUncovered(event) || isHasty(event);
    // The browser's own bars take the focus, too. Whoever comes back from there can open things at once.
    isForeign = isDoubtful && isActing(event);
    if (!isDoubtful) cameToFrontAt = becameVisibleAt = Number.NEGATIVE_INFINITY;
  }

  function drop(event: Event): void {
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  function dropClick(event: MouseEvent): void {
    // Keys and screen readers press without a pointer.
    const isMeantElsewhere = event.detail > 0 ? isForeign : isEarlyKey(event) && isActing(event);
    isForeign = false;
    if ((event.isTrusted && isMeantElsewhere) || (event.detail > 1 && event.detail > pressCount)) drop(event);
  }

  function dropKey(event: KeyboardEvent): void {
    const { ctrlKey, key, metaKey, repeat, shiftKey, target } = event;
    hasKey ||= !repeat;
    // Alone it sends what stands in a chat's field.
    const isInField = target instanceof Element && target.closest("input, [contenteditable]") !== null;
    const sends = key === "Enter" && !shiftKey && (ctrlKey || metaKey || isInField);
    if ((sends && isEarlyKey(event)) || (!hasKey && /^(Enter| )$/.test(key))) drop(event);
  }

  function handleBlur(): void {
    cameToFrontAt = Number.POSITIVE_INFINITY;
    isInFrame = document.hasFocus();
    if (isInFrame) return;
    pressCount = 0;
    hasKey = false;
  }

  function handleFocus({ timeStamp }: Event): void {
    if (cameToFrontAt === Number.POSITIVE_INFINITY)
      cameToFrontAt = isInFrame ? Number.NEGATIVE_INFINITY : timeStamp;
    isInFrame = false;
  }

  function handleVisibility({ timeStamp }: Event): void {
    if (document.visibilityState !== "visible") return;
    becameVisibleAt = timeStamp;
    // Behind another window it stays until it has the focus.
    cameToFrontAt = Math.max(cameToFrontAt, timeStamp);
  }

  function handleArrival(event: MouseEvent): void {
    arrival = event;
    arrivedAt = event.timeStamp;
  }

  const capturing = { capture: true, signal };
  window.addEventListener("blur", handleBlur, { signal });
  window.addEventListener("focus", handleFocus, { signal });
  document.addEventListener("visibilitychange", handleVisibility, { signal });
  document.documentElement.addEventListener("mouseenter", handleArrival, { signal });
  window.addEventListener("pointermove", noteMove, capturing);
  window.addEventListener("pointerdown", judgePress, capturing);
  window.addEventListener("click", dropClick, capturing);
  window.addEventListener("keydown", dropKey, capturing);
}
