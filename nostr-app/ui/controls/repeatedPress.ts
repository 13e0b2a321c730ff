const MAX_PAUSE_MS = 500;
const MAX_DISTANCE = 8;

let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY };
let isRepeated = false;

globalThis.window?.addEventListener(
  "pointerdown",
  ({ clientX: x, clientY: y, timeStamp: at }) => {
    const distance = Math.max(Math.abs(x - last.x), Math.abs(y - last.y));
    isRepeated = at - last.at < MAX_PAUSE_MS && distance < MAX_DISTANCE;
    last = { x, y, at };
  },
  { capture: true },
);

/**
 * Whether the newest press follows another one in the same place at once, as in a double click. What the first one has
 * opened must not take the second one for an answer.
 */
export const isRepeatedPress = (): boolean => isRepeated;
