import { wait } from "./wait.ts";

/** Pages without posts, or with a line that never brings them. */
const LONGEST_WAIT_MS = 10_000;

let note = () => {};
const firstPosts = new Promise<void>((resolve) => {
  note = resolve;
});
let longestWait: Promise<void> | undefined;

/** Called once the first posts are drawn or can't be had, and by pages that begin without posts. */
export function noteFirstPosts(): void {
  // They are in the page by now, but not yet on the screen. A hidden page has no frames.
  if (document.hidden) note();
  else requestAnimationFrame(() => setTimeout(note));
}

/** Waits until the first posts are on screen: nothing that they don't need may hold them up. */
export function afterFirstPosts(): Promise<void> {
  longestWait ??= wait(LONGEST_WAIT_MS);
  return Promise.race([firstPosts, longestWait]);
}
