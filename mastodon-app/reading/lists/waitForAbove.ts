import { wait } from "../../core/util/wait.ts";

/** Whoever has slow servers reads the list first. */
const PATIENCE_MS = 1000;

/**
 * Waits for what stands above a list, which it would push away from under a finger. On a slow line both come late, so
 * the patience begins only when the list is there.
 */
export const waitForAbove = (above: Promise<unknown>, list: Promise<unknown>): Promise<unknown> =>
  Promise.race([above, Promise.allSettled([list]).then(() => wait(PATIENCE_MS))]);
