import { availableParallelism, loadavg } from "node:os";

const [load = 0] = loadavg();
/** How many programs share a core of this machine: those that run already, and the tests themselves. */
const shares = 2 + Math.min(3, Math.ceil(load / availableParallelism()));

/** So long a test waits for something to happen. It ends with a failure only, and a busy machine takes longer. */
export const PATIENCE_MS = 30_000 * shares;
/** For a whole test, which waits for several things. */
export const TEST_PATIENCE_MS = 3 * PATIENCE_MS;
