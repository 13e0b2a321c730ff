/** Draws a change as a view transition, where the platform has them. */
export function withViewTransition(draw: () => void): void {
  if (!("startViewTransition" in document)) {
    draw();
    return;
  }
  // The next change may come before this one has begun to move; it is drawn all the same.
  document.startViewTransition(draw).ready.catch(() => {});
}
