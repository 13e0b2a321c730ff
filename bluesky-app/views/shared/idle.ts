const FALLBACK_DELAY_MS = 200;

/** One piece of work at a time, done when the page has nothing better to do. */
export class IdleWork {
  #cancel: (() => void) | null = null;

  /** Ignored while another piece of work waits. `timeoutMs` is the longest that a busy page may put it off. */
  schedule(work: () => void, { timeoutMs }: { timeoutMs?: number } = {}): void {
    if (this.#cancel) return;
    const run = () => {
      this.#cancel = null;
      work();
    };
    if (typeof requestIdleCallback === "function") {
      const handle = requestIdleCallback(run, timeoutMs === undefined ? {} : { timeout: timeoutMs });
      this.#cancel = () => cancelIdleCallback(handle);
    } else {
      const timer = setTimeout(run, FALLBACK_DELAY_MS);
      this.#cancel = () => clearTimeout(timer);
    }
  }

  cancel(): void {
    this.#cancel?.();
    this.#cancel = null;
  }
}
