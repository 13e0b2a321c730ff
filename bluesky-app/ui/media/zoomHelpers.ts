/*
 * Pointer, wheel and double-click events on an image are turned into one CSS transform made of a
 * scale and a translation. The function at the end keeps the state of the gesture, such as the
 * fingers that are down and the start of a pinch or pan, and hands target values to a view object,
 * which limits them, stores them and writes the style. The view takes its limits from measured
 * boxes, so a running transition has to be stopped before a new zoom is computed. A map from image
 * to control lets a second call for the same image replace the first.
 */
import { prefersReducedMotion } from "../../core/utils.ts";

export const MIN_SCALE = 1;
export const MAX_SCALE = 4;
export const DOUBLE_TAP_SCALE = 2.5;
export const DOUBLE_TAP_WINDOW_MS = 300;
export const DOUBLE_TAP_DISTANCE_PX = 30;
export const TAP_MAX_DURATION_MS = 300;
export const TAP_MAX_MOVEMENT_PX = 10;
/**
 * Used in an exponent, so equal steps in and out cancel: a deltaY of -10 multiplies the scale by
 * about 1.105, and 10 divides it by as much.
 */
export const WHEEL_ZOOM_SENSITIVITY = 0.01;
export const SNAP_MS = 200;
export const SNAP_EASING = "cubic-bezier(0.32, 0.72, 0, 1)";
/**
 * A pinch that ends at 1.0005 still counts as unzoomed for a double tap, which then zooms in.
 */
const ZOOMED_TOLERANCE = 0.001;

interface Point {
  x: number;
  y: number;
}

export interface PinchZoomOptions {
  /** Its box limits panning; the image's parent by default. */
  container?: Element | null;
  minScale?: number;
  maxScale?: number;
  /**
   * Goes through the same limits as a pinch: with a maxScale of 2, the default of 2.5 ends at 2.
   */
  doubleTapScale?: number;
}

export interface ZoomState {
  scale: number;
  translateX: number;
  translateY: number;
}

export interface PinchZoomControl {
  cleanup: () => void;
  reset: (options?: { animate?: boolean }) => void;
  getState: () => ZoomState;
}

const positionOf = (event: MouseEvent): Point => ({ x: event.clientX, y: event.clientY });
const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

/** What the image shows: a scale about its centre, and how far that centre has moved. */
class ZoomedImage {
  readonly minScale: number;
  readonly #maxScale: number;
  readonly #image: HTMLElement;
  readonly #container: Element | null;
  scale: number;
  translation: Point = { x: 0, y: 0 };
  /** Of the image itself, as last seen */
  #width = 0;

  constructor(image: HTMLElement, container: Element | null, minScale: number, maxScale: number) {
    this.#image = image;
    this.#container = container;
    this.minScale = minScale;
    this.#maxScale = maxScale;
    this.scale = minScale;
  }

  get isZoomed(): boolean {
    return this.scale > this.minScale;
  }

  setAnimated(animate: boolean): void {
    const animation = `transform ${SNAP_MS}ms ${SNAP_EASING}`;
    this.#image.style.transition = animate && !prefersReducedMotion() ? animation : "none";
  }

  apply(): void {
    const { x, y } = this.translation;
    // The translation stands before the scale, so it is in screen pixels: an x of 40 moves the
    // image by 40 at any scale.
    this.#image.style.transform = `translate(${x}px, ${y}px) scale(${this.scale})`;
  }

  panTo(translation: Point): void {
    this.translation = this.#clampTranslate(translation, this.scale);
    this.apply();
  }

  /** Zooms so that the point of the screen keeps what it shows, as far as the image reaches. */
  zoomTo(targetScale: number, point: Point, animate: boolean): void {
    const scale = clamp(targetScale, this.minScale, this.#maxScale);
    const ratio = scale / this.scale;
    const box = this.#image.getBoundingClientRect();
    // Solves for the translation that leaves the point where it is. With a centre at 150, no
    // translation, a point at 200 and a ratio of 2.5 this gives 50 * -1.5 = -75: the spot that was
    // 50 right of the centre is now 125 right of a centre at 75, which is 200 again.
    const along = (start: number, size: number, translation: number, position: number) => {
      const untranslatedCentre = start + size / 2 - translation;
      return (position - untranslatedCentre) * (1 - ratio) + translation * ratio;
    };
    const { x, y } = this.translation;
    const wanted = {
      x: along(box.left, box.width, x, point.x),
      y: along(box.top, box.height, y, point.y),
    };
    // The limits come from the ratio of the new scale to the stored one, so the scale may be
    // stored only after this call.
    this.translation = this.#clampTranslate(wanted, scale);
    this.scale = scale;
    this.setAnimated(animate);
    this.apply();
  }

  /** On a phone that is turned the image grows or shrinks, and goes on showing the same part of it. */
  followSize(): void {
    const { offsetWidth } = this.#image;
    // offsetWidth ignores the transform, so this is growth of the layout alone: from 400 to 800 an
    // x of 50 becomes 100. The first call has no earlier width and changes nothing.
    const growth = this.#width ? offsetWidth / this.#width : 1;
    this.#width = offsetWidth;
    if (!this.isZoomed) return;
    const { x, y } = this.translation;
    this.setAnimated(false);
    this.panTo({ x: x * growth, y: y * growth });
  }

  reset(animate: boolean): void {
    this.scale = this.minScale;
    this.translation = { x: 0, y: 0 };
    this.setAnimated(animate);
    this.apply();
  }

  #clampTranslate({ x, y }: Point, scale: number): Point {
    const box = this.#image.getBoundingClientRect();
    const frame = (this.#container ?? this.#image).getBoundingClientRect();
    const ratio = scale / this.scale;
    // Half of what sticks out of the frame on both sides together: an image that will be 750 wide
    // in a frame of 300 may move 225 either way. Along an axis where it fits, the limit is 0 and
    // it stays centred.
    const maxX = Math.max(0, (box.width * ratio - frame.width) / 2);
    const maxY = Math.max(0, (box.height * ratio - frame.height) / 2);
    // Adding 0 turns a negative zero into a plain one.
    return { x: clamp(x, -maxX, maxX) + 0, y: clamp(y, -maxY, maxY) + 0 };
  }
}

interface Tap {
  position: Point;
  timeMs: number;
}

const isNear = (a: Tap, b: Tap, withinMs: number, withinPx: number): boolean =>
  b.timeMs - a.timeMs < withinMs && distance(a.position, b.position) < withinPx;

const controls = new WeakMap<HTMLElement, PinchZoomControl>();

/**
 * Lets an image be zoomed by pinch, double tap, double click and Ctrl with the wheel, and panned while it is zoomed.
 * The container has to clip, and the image needs the style "touch-action: none", which is set here.
 */
export function enablePinchZoom(image: HTMLElement, options: PinchZoomOptions = {}): PinchZoomControl {
  const {
    container = image.parentElement,
    minScale = MIN_SCALE,
    maxScale = MAX_SCALE,
    doubleTapScale = DOUBLE_TAP_SCALE,
  } = options;
  // Has to come before the new set-up, because it also clears the styles, among them the
  // touchAction that is set below.
  controls.get(image)?.cleanup();

  const view = new ZoomedImage(image, container, minScale, maxScale);
  /** In the order of their first contact. */
  const pointers = new Map<number, Point>();
  // Stays true until the last finger has left, so that no finger of a pinch counts as a tap when
  // it lifts.
  let hadMultiTouch = false;
  let pinchStart = { distance: 0, scale: minScale };
  let pan: { from: Point; translation: Point } | null = null;
  let press: (Tap & { pointerId: number }) | null = null;
  let lastTap: Tap | null = null;
  let doubleTap: Tap | null = null;

  const toggleZoom = (point: Point) => {
    const isZoomed = view.scale > minScale + ZOOMED_TOLERANCE;
    view.zoomTo(isZoomed ? minScale : doubleTapScale, point, true);
  };

  const startPan = (from: Point) => {
    pan = view.isZoomed ? { from, translation: view.translation } : null;
  };

  const onPointerDown = (event: PointerEvent) => {
    if (event.button > 0) return;
    try {
      image.setPointerCapture(event.pointerId);
    } catch {
      // The pointer has gone already; its end is still reported.
    }
    const position = positionOf(event);
    pointers.set(event.pointerId, position);
    // Panning doesn't set the transition itself; one left over from a double tap would make the
    // image lag behind the finger.
    view.setAnimated(false);
    const [first, second] = pointers.values();
    if (pointers.size === 1) {
      press = { pointerId: event.pointerId, position, timeMs: event.timeStamp };
      startPan(position);
    } else if (pointers.size === 2 && first && second) {
      hadMultiTouch = true;
      pan = null;
      pinchStart = { distance: distance(first, second), scale: view.scale };
    }
    event.preventDefault();
  };

  const onPointerMove = (event: PointerEvent) => {
    if (!pointers.has(event.pointerId)) return;
    const position = positionOf(event);
    pointers.set(event.pointerId, position);
    const [first, second] = pointers.values();
    if (pointers.size === 2 && first && second) {
      if (pinchStart.distance === 0) return;
      // Measured against the start of the pinch and not the last move, so rounding doesn't add up:
      // from 100 to 200 pixels apart, a scale of 1.5 becomes 3.
      const scale = pinchStart.scale * (distance(first, second) / pinchStart.distance);
      view.zoomTo(scale, { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 }, false);
    } else if (pointers.size === 1 && pan) {
      const { from, translation } = pan;
      view.panTo({ x: translation.x + position.x - from.x, y: translation.y + position.y - from.y });
    }
  };

  const maybeHandleTap = (event: PointerEvent) => {
    // A mouse is left to the dblclick listener, which would otherwise toggle the zoom a second
    // time.
    if (hadMultiTouch || event.pointerType === "mouse" || press?.pointerId !== event.pointerId) return;
    const tap: Tap = { position: positionOf(event), timeMs: event.timeStamp };
    const isTap =
      tap.timeMs - press.timeMs <= TAP_MAX_DURATION_MS &&
      distance(press.position, tap.position) <= TAP_MAX_MOVEMENT_PX;
    if (!isTap) return;
    if (lastTap && isNear(lastTap, tap, DOUBLE_TAP_WINDOW_MS, DOUBLE_TAP_DISTANCE_PX)) {
      // Forgotten, so that a third quick tap starts a new pair instead of toggling again.
      lastTap = null;
      doubleTap = tap;
      toggleZoom(tap.position);
    } else {
      lastTap = tap;
    }
  };

  const onPointerEnd = (event: PointerEvent) => {
    if (!pointers.has(event.pointerId)) return;
    try {
      image.releasePointerCapture(event.pointerId);
    } catch {
      // It was never captured.
    }
    pointers.delete(event.pointerId);
    // Needs the press, which is cleared below once no pointer is left. A cancelled pointer is no
    // tap.
    if (event.type === "pointerup") maybeHandleTap(event);
    const [remaining] = pointers.values();
    // The finger that stays after a pinch pans on from where it is now, so the image doesn't jump.
    if (pointers.size === 1 && remaining) startPan(remaining);
    if (pointers.size > 0) return;
    hadMultiTouch = false;
    pan = null;
    press = null;
  };

  const onWheel = (event: WheelEvent) => {
    if (!event.ctrlKey) return;
    event.preventDefault();
    // Ends a running animation, which would falsify the measuring.
    view.setAnimated(false);
    view.zoomTo(view.scale * Math.exp(-event.deltaY * WHEEL_ZOOM_SENSITIVITY), positionOf(event), false);
  };

  const onDoubleClick = (event: MouseEvent) => {
    // Some platforms report a double tap as a double click too; together they would zoom in and out again at once.
    const click: Tap = { position: positionOf(event), timeMs: event.timeStamp };
    const isDoubleTap = doubleTap && isNear(doubleTap, click, DOUBLE_TAP_WINDOW_MS, DOUBLE_TAP_DISTANCE_PX);
    doubleTap = null;
    if (!isDoubleTap) toggleZoom(click.position);
  };

  const listeners = new AbortController();
  const { signal } = listeners;
  image.addEventListener("pointerdown", onPointerDown, { signal });
  image.addEventListener("pointermove", onPointerMove, { signal });
  image.addEventListener("pointerup", onPointerEnd, { signal });
  image.addEventListener("pointercancel", onPointerEnd, { signal });
  // In a passive listener preventDefault would have no effect, and the browser would zoom the page
  // as well.
  image.addEventListener("wheel", onWheel, { signal, passive: false });
  image.addEventListener("dblclick", onDoubleClick, { signal });
  image.style.touchAction = "none";
  // The observer also reports once when it starts, which gives followSize its first width.
  const sizes = new ResizeObserver(() => view.followSize());
  sizes.observe(image);

  const control: PinchZoomControl = {
    cleanup: () => {
      listeners.abort();
      sizes.disconnect();
      image.style.transform = "";
      image.style.transition = "";
      image.style.touchAction = "";
      // A control that has been replaced must not remove its successor's entry.
      if (controls.get(image) === control) controls.delete(image);
    },
    reset: ({ animate = false } = {}) => view.reset(animate),
    getState: () => ({ scale: view.scale, translateX: view.translation.x, translateY: view.translation.y }),
  };
  controls.set(image, control);
  return control;
}
