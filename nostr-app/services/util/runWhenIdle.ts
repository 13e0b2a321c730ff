const TIMEOUT_MS = 2000;

/** Runs a task that can wait, once the page has been drawn and the browser has time. */
export function runWhenIdle(task: () => void): void {
  // Neither is there outside of pages, and not every browser tells when it is idle.
  const { requestAnimationFrame: awaitFrame = setTimeout, requestIdleCallback: awaitIdle } = globalThis;
  awaitFrame(() =>
    awaitFrame(() => {
      if (awaitIdle) awaitIdle(() => task(), { timeout: TIMEOUT_MS });
      else setTimeout(task);
    }),
  );
}
