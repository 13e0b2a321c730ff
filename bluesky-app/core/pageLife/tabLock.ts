import { watchLeaving } from "../utils/waiting/untilBack.ts";
import { wait } from "../utils/waiting/waiting.ts";

/** Longer than a refresh with all its attempts takes; a tab that the platform has frozen never gives its lock back. */
const LOCK_WAIT_MS = 100_000;

/** An answer that takes longer won't come soon either. */
const LEAVE_PATIENCE_MS = 5000;

const running = new Set<Promise<unknown>>();

function track<T>(work: () => Promise<T>): Promise<T> {
  const run = work().finally(() => running.delete(run));
  running.add(run);
  return run;
}

/**
 * For whatever leaves the page: what runs under a lock ends first. The answer to a refresh would go with the page, and
 * the used token could cost the account its sign-in.
 */
export function afterLockedWork(leave: () => void): void {
  if (running.size === 0) leave();
  else void Promise.race([Promise.allSettled(running), wait(LEAVE_PATIENCE_MS)]).then(leave);
}

/** Runs `work` in one tab at a time where the platform has locks between tabs, else at once. */
export async function withTabLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return track(work);
  const signal = AbortSignal.timeout(LOCK_WAIT_MS);
  for (;;) {
    let run: Promise<T> | undefined;
    const isBack = watchLeaving();
    try {
      await locks.request(name, { signal }, () => {
        run = track(work);
        return run;
      });
    } catch (error) {
      // Safari takes away a page's locks, and its places in the queue, when it is left. After Back it queues up again.
      if (!run && !signal.aborted && Object(error).name === "AbortError") {
        // A page that is just being left would only be refused again.
        await isBack();
        continue;
      }
    }
    // The work goes on, whatever has become of its lock.
    return run ?? track(work);
  }
}
