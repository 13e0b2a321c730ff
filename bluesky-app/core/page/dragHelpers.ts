/*
 * Turns touches into drags along one axis, and drags into the dismissal of an element. `trackDrag`
 * waits until a touch has shown its direction, then reports start, moves and end with the distance
 * and velocity. `enableDragToDismiss` builds on it: it moves the element by inline styles while
 * the finger is down, and at the end either sends it off the screen or lets it slide back. An
 * element has one installation at a time, and a new one cleans up the one before it.
 */
import { isMobileViewport, isZoomed, prefersReducedMotion } from "../utils.ts";

/**
 * Until a finger has gone this far along or across the axis, the touch is neither claimed nor
 * given away.
 */
export const ACTIVATION_THRESHOLD_PX = 8;
export const VELOCITY_WINDOW_MS = 100;
/**
 * Samples closer together than this give a velocity of 0, as a tiny divisor would turn a small
 * jerk into a flick.
 */
export const MIN_VELOCITY_SAMPLE_DT_MS = 15;
export const KEYBOARD_HEIGHT_THRESHOLD_PX = 150;
export const DEFAULT_DISMISS_THRESHOLD_PX = 75;
/**
 * In pixels per millisecond, so 0.5 is 50 px in 100 ms.
 */
export const DEFAULT_FLICK_VELOCITY = 0.5;
export const RESISTANCE_FACTOR = 0.6;
export const SNAP_BACK_MS = 200;
export const SNAP_BACK_EASING = "cubic-bezier(0.32, 0.72, 0, 1)";
const OPPOSITE_RESISTANCE_FACTOR = 0.3;

type Axis = "x" | "y";

export interface DragEnd {
  deltaPx: number;
  /** Pixels per millisecond, signed like the distance. */
  velocity: number;
  cancelled: boolean;
}

export interface TrackDragOptions {
  axis?: Axis;
  /** The element whose touches are followed; the target itself by default. */
  eventSource?: HTMLElement;
  ignoreTouchTarget?: (touched: Element) => boolean;
  /** Scrolls inside the target, which then leaves it the movements that it has no use for. */
  scrollContainer?: Element | null;
  /** A drag that begins here is always allowed. */
  dragHandle?: Element | null;
  disableWhenKeyboardOpen?: boolean;
  onStart?: () => void;
  /** Gives false when it has no use for the movement. */
  onMove?: (deltaPx: number) => unknown;
  onEnd?: (end: DragEnd) => void;
}

export interface DragInstallation {
  cleanup: () => void;
}

interface Sample {
  position: number;
  timeMs: number;
}

/**
 * Judged by how much shorter the visual viewport is than the window: 844 px against 500 px leaves
 * 344 px and counts as open, while a difference of exactly 150 px doesn't.
 */
function isKeyboardOpen(): boolean {
  const viewport = window.visualViewport;
  return !!viewport && window.innerHeight - viewport.height > KEYBOARD_HEIGHT_THRESHOLD_PX;
}

function hasTextSelection(): boolean {
  const selection = document.getSelection();
  return !!selection && !selection.isCollapsed;
}

/** Whether it is so of anything between the finger and the sheet, or of the sheet itself. */
function isAnyAround(touched: Element, sheet: Element, isSo: (part: Element) => boolean): boolean {
  // The sheet is the last part asked. If the finger is outside it, as a separate `eventSource`
  // allows, the walk goes on to the root of the document.
  for (let part: Element | null = touched; part; part = part === sheet ? null : part.parentElement) {
    if (isSo(part)) return true;
  }
  return false;
}

const isScrolledDown = (part: Element): boolean => part.scrollTop > 0;
/**
 * At least a whole pixel must be left, since scroll positions can be fractions: 900 px of content
 * in a 100 px box scrolled to 799.5 is at its end. Overflowing content that isn't scrollable by
 * `auto` or `scroll` doesn't count.
 */
const hasMoreBelow = (part: Element): boolean =>
  part.scrollHeight - part.clientHeight - part.scrollTop >= 1 &&
  /auto|scroll/.test(getComputedStyle(part).overflowY);

/**
 * Measures the velocity over the latest stretch of a movement, so that a slow beginning doesn't
 * hide a quick flick at the end. `start` has to be called for a new touch, or samples of the last
 * one could be mixed in.
 */
class VelocityMeter {
  #samples: Sample[] = [];

  start(position: number): void {
    this.#samples = [];
    this.add(position);
  }

  add(position: number): void {
    const timeMs = performance.now();
    this.#samples.push({ position, timeMs });
    // The sample just added has an age of 0, so one is always found. With samples at 0, 60 and 120
    // ms, the first is dropped at 120 ms and the other two stay.
    const firstKept = this.#samples.findIndex((sample) => timeMs - sample.timeMs <= VELOCITY_WINDOW_MS);
    this.#samples.splice(0, firstKept);
  }

  get pxPerMs(): number {
    const oldest = this.#samples[0];
    const newest = this.#samples.at(-1);
    if (!oldest || !newest) return 0;
    const elapsedMs = newest.timeMs - oldest.timeMs;
    // From 0 to 30 px within 48 ms this gives 0.625; a movement up or to the left comes out
    // negative.
    return elapsedMs < MIN_VELOCITY_SAMPLE_DT_MS ? 0 : (newest.position - oldest.position) / elapsedMs;
  }
}

/** Follows touches and reports those that turn out to be a drag along one axis. */
export function trackDrag(target: HTMLElement, options: TrackDragOptions = {}): DragInstallation {
  const { axis = "y", eventSource = target, scrollContainer, dragHandle, onStart, onMove, onEnd } = options;
  const velocity = new VelocityMeter();
  // `isTracking` means that a touch is being watched, `isLocked` that it has become a drag. Only a
  // locked touch has been reported by `onStart`.
  let isTracking = false;
  let isLocked = false;
  let start = 0;
  let startAcross = 0;
  let current = 0;

  const along = (touch: Touch) => (axis === "y" ? touch.clientY : touch.clientX);
  const across = (touch: Touch) => (axis === "y" ? touch.clientX : touch.clientY);

  // The state is reset before `onEnd` is called, and `onEnd` is called only for a drag that was
  // reported as started. A tap or a scroll therefore ends in silence.
  const stop = (end: DragEnd) => {
    const wasLocked = isLocked;
    isTracking = false;
    isLocked = false;
    if (wasLocked) onEnd?.(end);
  };
  const giveUp = () => stop({ deltaPx: 0, velocity: 0, cancelled: true });

  // The order matters. Selected text, a zoomed page and `ignoreTouchTarget` rule out even a touch
  // on the handle, while the handle overrides the open keyboard and scrolled content. Scrolled
  // content is of no concern to sideways drags.
  const isAllowed = (touched: EventTarget | null): boolean => {
    if (hasTextSelection() || isZoomed()) return false;
    if (!(touched instanceof Element)) return true;
    if (options.ignoreTouchTarget?.(touched)) return false;
    if (dragHandle?.contains(touched)) return true;
    if (options.disableWhenKeyboardOpen && isKeyboardOpen()) return false;
    return axis === "x" || !isAnyAround(touched, target, isScrolledDown);
  };
  /** A pull up goes on with a text or list before it does anything to the sheet. */
  const isScrolling = (touched: EventTarget | null): boolean =>
    axis === "y" &&
    current < start &&
    touched instanceof Element &&
    isAnyAround(touched, target, hasMoreBelow);

  const onTouchStart = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!touch || !isAllowed(event.target)) return;
    // A second finger begins anew; the drag of the first must not stay half done.
    if (isTracking) giveUp();
    isTracking = true;
    start = current = along(touch);
    startAcross = across(touch);
    velocity.start(start);
  };

  const onTouchMove = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!isTracking || !touch) return;
    // Two fingers enlarge the page.
    if (hasTextSelection() || event.touches.length > 1) {
      giveUp();
      return;
    }
    current = along(touch);
    velocity.add(current);
    if (!isLocked) {
      const distance = Math.abs(current - start);
      const distanceAcross = Math.abs(across(touch) - startAcross);
      if (distance < ACTIVATION_THRESHOLD_PX && distanceAcross < ACTIVATION_THRESHOLD_PX) return;
      // A tie goes to the other axis: 10 px along and 10 px across is no drag.
      if (distance <= distanceAcross || isScrolling(event.target)) {
        // Nothing was reported yet, so nothing has to be ended. Later moves of this touch are
        // ignored, which leaves them to the browser.
        isTracking = false;
        return;
      }
      isLocked = true;
      onStart?.();
    }
    // Without a `scrollContainer` an unused movement doesn't end the drag, so the finger can still
    // turn back.
    if (onMove?.(current - start) === false && scrollContainer) giveUp();
    else if (event.cancelable) event.preventDefault();
  };

  const onTouchEnd = () => {
    if (isTracking) stop({ deltaPx: current - start, velocity: velocity.pxPerMs, cancelled: false });
  };

  const listeners = new AbortController();
  const { signal } = listeners;
  // `preventDefault` has no effect in a passive listener, and browsers may treat touch listeners
  // on the page's root as passive unless told otherwise.
  eventSource.addEventListener("touchstart", onTouchStart, { signal, passive: false });
  eventSource.addEventListener("touchmove", onTouchMove, { signal, passive: false });
  eventSource.addEventListener("touchend", onTouchEnd, { signal });
  eventSource.addEventListener("touchcancel", onTouchEnd, { signal });
  // A drag that is under way gets no `onEnd` from this; whoever cleans up must undo what `onStart`
  // and `onMove` did.
  return { cleanup: () => listeners.abort() };
}

export type DismissDirection = "down" | "up" | "right" | "left";

/**
 * Multiplying by the sign makes progress towards dismissal positive: -80 px for `up` becomes 80.
 */
const DIRECTION_TO_AXIS_SIGN: Record<DismissDirection, { axis: Axis; sign: 1 | -1 }> = {
  down: { axis: "y", sign: 1 },
  up: { axis: "y", sign: -1 },
  right: { axis: "x", sign: 1 },
  left: { axis: "x", sign: -1 },
};

export interface DragToDismissOptions
  extends Omit<TrackDragOptions, "axis" | "onStart" | "onMove" | "onEnd"> {
  direction?: DismissDirection;
  /** Called once the element has begun to leave. */
  onDismiss: () => void;
  /** Asked first; false, or a failure, lets the element slide back. */
  confirmDismiss?: () => boolean | Promise<boolean>;
  hideCaretDuringDrag?: boolean;
  /** Pulled the other way, the element grows. */
  allowOppositeStretch?: boolean;
  /** Pulled the other way, the element moves a little. */
  allowOppositeTranslate?: boolean;
  dismissThresholdPx?: number;
  flickVelocity?: number;
  onDragStart?: () => void;
  onDragEnd?: (end: { dismissed: boolean }) => void;
}

/**
 * Held weakly, so that an entry alone doesn't keep a removed element in memory.
 */
const installations = new WeakMap<HTMLElement, DragInstallation>();

/** Lets a finger push the element off the screen; only narrow viewports have it, others get null. */
export function enableDragToDismiss(
  target: HTMLElement,
  options: DragToDismissOptions,
): DragInstallation | null {
  // Also on a window that has turned wide since: an element once swiped away would open outside the screen.
  installations.get(target)?.cleanup();
  if (!isMobileViewport()) return null;

  const {
    direction = "down",
    onDismiss,
    confirmDismiss = () => true,
    hideCaretDuringDrag = true,
    allowOppositeStretch = false,
    allowOppositeTranslate = false,
    dismissThresholdPx = DEFAULT_DISMISS_THRESHOLD_PX,
    flickVelocity = DEFAULT_FLICK_VELOCITY,
    onDragStart,
    onDragEnd,
    ...tracking
  } = options;
  const { axis, sign } = DIRECTION_TO_AXIS_SIGN[direction];
  const size = axis === "y" ? "height" : "width";
  const maxSize = axis === "y" ? "maxHeight" : "maxWidth";
  const durationMs = prefersReducedMotion() ? 0 : SNAP_BACK_MS;
  const { style } = target;
  let startSizePx = 0;
  let caretTimer: ReturnType<typeof setTimeout> | undefined;
  // Checked again after the question about dismissal, whose answer may come when the element is no
  // longer in use.
  let isInstalled = true;

  const translate = (distance: string) => {
    style.transform = `translate${axis.toUpperCase()}(${distance})`;
  };
  const clearMovement = () => {
    style.transform = "";
    if (!allowOppositeStretch) return;
    style[size] = "";
    style[maxSize] = "";
  };
  const restoreCaret = () => {
    if (hideCaretDuringDrag) style.caretColor = "";
  };

  const isConfirmed = async (): Promise<boolean> => {
    try {
      // Awaiting inside the `try` takes plain booleans and promises alike, and catches both a
      // throw and a rejection.
      return await confirmDismiss();
    } catch (error) {
      console.error("Could not ask whether to dismiss", error);
      return false;
    }
  };

  const onEnd = async ({ deltaPx, velocity, cancelled }: DragEnd) => {
    if (cancelled) {
      clearMovement();
      restoreCaret();
      onDragEnd?.({ dismissed: false });
      return;
    }
    const progress = deltaPx * sign;
    const isFarOrFast = progress > dismissThresholdPx || velocity * sign > flickVelocity;
    // Progress must be positive, so a quick flick back from the wrong side dismisses nothing. The
    // question comes last and is put only when the swipe was far or fast enough.
    const dismissed = progress > 0 && isFarOrFast && (await isConfirmed());
    if (!isInstalled) return;
    if (dismissed) {
      // All properties, so that what the dismissal itself fades leaves at the same pace.
      style.transition = `all ${durationMs}ms ${SNAP_BACK_EASING}`;
      translate(`${sign * 100}%`);
      onDragEnd?.({ dismissed });
      onDismiss();
      return;
    }
    const moved = allowOppositeStretch ? ["transform", size] : ["transform"];
    // The transition is set before the movement is cleared; the other way round the element would
    // jump back.
    style.transition = moved.map((property) => `${property} ${durationMs}ms ${SNAP_BACK_EASING}`).join(", ");
    clearMovement();
    // The caret stays hidden until the slide is over. A drag that begins sooner stops this timer,
    // or the caret would show up in the middle of it.
    caretTimer = setTimeout(restoreCaret, durationMs);
    onDragEnd?.({ dismissed });
  };

  const tracker = trackDrag(target, {
    ...tracking,
    axis,
    onStart: () => {
      clearTimeout(caretTimer);
      // A transition left from the last slide would make the element lag behind the finger.
      style.transition = "none";
      startSizePx = target.getBoundingClientRect()[size];
      if (allowOppositeStretch) {
        // The size is fixed in pixels and its maximum lifted, so that a pull the other way can
        // grow the element beyond what its styles allow.
        style[size] = `${startSizePx}px`;
        style[maxSize] = "none";
      }
      if (hideCaretDuringDrag) style.caretColor = "transparent";
      onDragStart?.();
    },
    onMove: (deltaPx) => {
      if (deltaPx * sign >= 0) {
        if (allowOppositeStretch) style[size] = `${startSizePx}px`;
        translate(`${deltaPx * RESISTANCE_FACTOR}px`);
      } else if (allowOppositeStretch) {
        style.transform = "";
        style[size] = `${startSizePx + Math.abs(deltaPx) * OPPOSITE_RESISTANCE_FACTOR}px`;
      } else if (allowOppositeTranslate) {
        translate(`${deltaPx * OPPOSITE_RESISTANCE_FACTOR}px`);
      } else {
        style.transform = "";
        return false;
      }
      return true;
    },
    onEnd: (end) => void onEnd(end),
  });

  const installation: DragInstallation = {
    cleanup: () => {
      isInstalled = false;
      clearTimeout(caretTimer);
      // When an old installation is cleaned up a second time, the entry of its successor has to
      // stay.
      if (installations.get(target) === installation) installations.delete(target);
      tracker.cleanup();
      style.transform = "";
      style.transition = "";
      style[size] = "";
      style[maxSize] = "";
      style.caretColor = "";
    },
  };
  installations.set(target, installation);
  return installation;
}
