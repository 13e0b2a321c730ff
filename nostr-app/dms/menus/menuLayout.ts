/** Between the message, the reactions and the menu, and from the pointer to both. Pixels. */
export const MESSAGE_POPUP_GAP = 8;
/** Least distance from the window's edges. */
export const VIEWPORT_MARGIN = 12;
export const MESSAGE_MENU_WIDTH = 176;
/** So far the mouse may stray from what belongs to the menu. */
export const HOVER_TOLERANCE = 12;
const MIN_COPY_HEIGHT = 80;

export interface Size {
  width: number;
  height: number;
}

export interface Rect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The lower end wins where there is no room. */
const clamp = (value: number, low: number, high: number) =>
  Math.min(Math.max(value, low), Math.max(low, high));

export interface OverlayLayout {
  barTop: number;
  copyTop: number;
  menuTop: number;
  /** Where the message is cut. */
  copyHeight: number | undefined;
  /** All three share one side. */
  side: { left: number } | { right: number };
}

/** Reactions above the message and the menu below it; a message that leaves no room for them is cut. */
export function layOutOverlay(
  origin: Rect,
  barHeight: number,
  menuHeight: number,
  viewport: Size,
): OverlayLayout {
  const gap = MESSAGE_POPUP_GAP;
  const [top, bottom] = [VIEWPORT_MARGIN, viewport.height - VIEWPORT_MARGIN];
  const room = bottom - top;
  const height = origin.bottom - origin.top;
  const isRight = (origin.left + origin.right) / 2 > viewport.width / 2;
  const side = isRight
    ? { right: Math.max(VIEWPORT_MARGIN, viewport.width - origin.right) }
    : { left: Math.max(VIEWPORT_MARGIN, origin.left) };

  if (barHeight + gap + height + gap + menuHeight <= room) {
    const copyTop = Math.min(Math.max(origin.top, top + barHeight + gap), bottom - menuHeight - gap - height);
    const barTop = copyTop - gap - barHeight;
    return { barTop, copyTop, menuTop: copyTop + height + gap, copyHeight: undefined, side };
  }
  const copyHeight = Math.max(MIN_COPY_HEIGHT, room - barHeight - menuHeight - 2 * gap);
  const barTop = top + copyHeight + gap;
  return { barTop, copyTop: top, menuTop: barTop + barHeight + gap, copyHeight, side };
}

export interface PointerLayout {
  bar: { left: number; top: number };
  menu: { left: number; top: number };
  /** From where the reactions grow, within their bar. */
  barOriginX: number;
}

/** Reactions above the pointer and the menu beside it, both within the window. */
export function layOutAtPointer(
  point: { x: number; y: number },
  bar: Size,
  menu: Size,
  viewport: Size,
): PointerLayout {
  const margin = VIEWPORT_MARGIN;
  const fit = (value: number, size: number, length: number) => clamp(value, margin, length - size - margin);
  const barLeft = fit(point.x - bar.width / 2, bar.width, viewport.width);
  return {
    bar: { left: barLeft, top: fit(point.y - bar.height - MESSAGE_POPUP_GAP, bar.height, viewport.height) },
    menu: {
      left: fit(point.x + MESSAGE_POPUP_GAP, menu.width, viewport.width),
      top: fit(point.y, menu.height, viewport.height),
    },
    barOriginX: clamp(point.x - barLeft, 0, bar.width),
  };
}

const surround = (one: Rect, other: Rect): Rect => ({
  left: Math.min(one.left, other.left),
  top: Math.min(one.top, other.top),
  right: Math.max(one.right, other.right),
  bottom: Math.max(one.bottom, other.bottom),
});

/** Whether the mouse is still on the message, on what its menu shows, or on the way between them. */
export function isNearMenu(point: { x: number; y: number }, origin: Rect, parts: Rect[]): boolean {
  const areas = [origin, ...parts, ...parts.map((part) => surround(origin, part))];
  return areas.some(
    ({ left, top, right, bottom }) =>
      point.x >= left - HOVER_TOLERANCE &&
      point.x <= right + HOVER_TOLERANCE &&
      point.y >= top - HOVER_TOLERANCE &&
      point.y <= bottom + HOVER_TOLERANCE,
  );
}
