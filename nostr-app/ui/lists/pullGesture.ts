export const PULL_TRIGGER_DISTANCE = 70;
export const PULL_REFRESHING_OFFSET = 52;
export const PULL_MAX_DISTANCE = 140;
/** How much of the finger's way the content follows. */
export const PULL_RESISTANCE = 0.5;
export const PULL_ANIMATION_MS = 240;
/** The indicator stays this long, or nobody would see that something has happened. */
export const PULL_MIN_REFRESH_MS = 280;
/** The way after which it shows whether the finger pulls or scrolls. */
export const PULL_START_SLOP = 6;

interface Point {
  x: number;
  y: number;
}

/** Tells a pull from a scroll or a sideways swipe. Gives how far the content has been pulled, once it is a pull. */
export function createPullGesture() {
  let start: Point | undefined;
  let isPull = false;
  return {
    begin(point: Point): void {
      start = point;
      isPull = false;
    },
    move({ x, y }: Point): number | undefined {
      if (!start) return undefined;
      const down = y - start.y;
      const aside = Math.abs(x - start.x);
      if (!isPull) {
        if (aside > Math.abs(down) || down < -PULL_START_SLOP) start = undefined;
        if (!start || down <= PULL_START_SLOP) return undefined;
        isPull = true;
      }
      return Math.min(PULL_MAX_DISTANCE, Math.max(0, down * PULL_RESISTANCE));
    },
    end(): void {
      start = undefined;
      isPull = false;
    },
  };
}
