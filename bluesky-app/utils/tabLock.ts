/** Longer than a refresh with all its attempts takes; a tab that the platform has frozen never gives its lock back. */
const LOCK_WAIT_MS = 100_000;

/** Runs `work` in one tab at a time where the platform has locks between tabs, else at once. */
export async function withTabLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  let hasBegun = false;
  try {
    return await locks.request(name, { signal: AbortSignal.timeout(LOCK_WAIT_MS) }, () => {
      hasBegun = true;
      return work();
    });
  } catch (error) {
    if (hasBegun) throw error;
    return work();
  }
}
