/**
 * Spaces calls out: each runs `intervalMs` after the one before it has started, the first as long after it was made.
 * It does not wait for what a call has begun.
 */
export function serialThrottle<Args extends unknown[]>(
  work: (...args: Args) => unknown,
  intervalMs: number,
): (...args: Args) => void {
  const pending: Args[] = [];
  let isRunning = false;

  function runNext(): void {
    const args = pending.shift();
    if (!args) {
      isRunning = false;
      return;
    }
    // Before the call, which may throw.
    setTimeout(runNext, intervalMs);
    work(...args);
  }

  return (...args) => {
    pending.push(args);
    if (isRunning) return;
    isRunning = true;
    setTimeout(runNext, intervalMs);
  };
}
