const SIDES = ["top", "right", "bottom", "left"];

const MIN_DISTANCE = 8;

let insets = [0, 0, 0, 0];

function readInsets(): void {
  const style = getComputedStyle(document.documentElement);
  insets = SIDES.map((side) =>
    Math.max(0, Number.parseInt(style.getPropertyValue(`--sai-${side}`), 10) || 0),
  );
}

requestAnimationFrame(readInsets);
if (CSS.supports("top: env(safe-area-inset-top)")) window.addEventListener("resize", readInsets);

/**
 * How far menus stay away from the screen's edges and notches, for the menu kit: top, right, bottom and left, each with
 * what `extra` adds.
 */
export function getSafeAreaInsets(extra: readonly number[] = []): string {
  return insets.map((inset, side) => (inset || MIN_DISTANCE) + (extra[side] ?? 0)).join(" ");
}
