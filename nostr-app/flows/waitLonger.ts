import { availableParallelism, loadavg } from "node:os";
import type { Page } from "playwright-core";

/** Milliseconds. A page that waits for longer does so for a relay or a server. */
const LONG_WAIT_MS = 5000;
const MAX_SLOWNESS = 4;

/**
 * On a busy machine the relays of the practice network answer late, and a page that gives them up after ten seconds says
 * that none has answered. From the next address on, its long waits are as much longer as everything else there.
 */
export async function waitLonger(page: Page): Promise<void> {
  const [load = 0] = loadavg();
  const slowness = Math.min(load / availableParallelism(), MAX_SLOWNESS);
  if (slowness <= 1) return;
  await page.addInitScript(
    ([longWait, factor]) => {
      const stretch = (ms = 0) => (ms < longWait ? ms : ms * factor);
      const start = window.setTimeout.bind(window);
      const startLonger = (run: TimerHandler, ms?: number, ...rest: unknown[]) =>
        start(run, stretch(ms), ...rest);
      window.setTimeout = startLonger as typeof setTimeout;
      const limit = AbortSignal.timeout.bind(AbortSignal);
      AbortSignal.timeout = (ms) => limit(stretch(ms));
    },
    [LONG_WAIT_MS, slowness] as const,
  );
}
