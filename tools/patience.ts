/** So long a test waits for something to happen. It ends with a failure only, however busy the machine is. */
export const PATIENCE_MS = 60_000;
/** For a whole test, which waits for several things. */
export const TEST_PATIENCE_MS = 3 * PATIENCE_MS;
