import { wait } from "../util/wait.ts";

/** A silent server holds up the first screen for so long at most. */
const LONGEST_WAIT_MS = 5000;

/** Waits until all of this is done or has failed, but not for ever. */
export const settle = (work: Promise<unknown>[]) =>
  Promise.race([Promise.allSettled(work), wait(LONGEST_WAIT_MS)]);
