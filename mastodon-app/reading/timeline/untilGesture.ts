const GESTURES = ["wheel", "touchstart", "pointerdown", "keydown"];

/**
 * For what holds the page until the reader takes over: calls `end` then, at the latest after this time. Gives what ends
 * it before.
 */
export function untilGesture(end: () => void, longestMs: number): () => void {
  const finish = () => {
    clearTimeout(timer);
    for (const gesture of GESTURES) removeEventListener(gesture, finish, true);
    end();
  };
  const timer = setTimeout(finish, longestMs);
  for (const gesture of GESTURES) addEventListener(gesture, finish, { capture: true, passive: true });
  return finish;
}
