import { untilOnline } from "../util/untilOnline.ts";

const FIRST_WAIT_MS = 30_000;
/** So begin the reasons of lost connections. */
const LOST = "relay connection";
/** After these a relay is asked again. */
const PASSING = [LOST, "rate-limited"];
const NO_ANSWER = `${LOST} gave no answer`;

/**
 * A relay that restarts can end its subscription for good. The returned function, told of each end, asks that relay
 * alone again after a while, and after twice that while when it is lost again soon.
 */
export function keepRelaysConnected(
  signal: AbortSignal,
  subscribeTo: (url: string) => Promise<{ closer: () => void }>,
): (url: string, reason: string) => Promise<void> {
  const attempts = new Map<string, { beganAt: number; waitedMs: number }>();
  const waiting = new Set<string>();
  const closers = new Map<string, () => void>();
  signal.addEventListener("abort", () => closers.forEach((close) => void close()));

  return async (url, reason) => {
    if (signal.aborted || waiting.has(url) || !PASSING.some((start) => reason.startsWith(start))) return;
    const last = attempts.get(url);
    const isLostAgain = last !== undefined && Date.now() - last.beganAt < last.waitedMs;
    const waitedMs = isLostAgain ? last.waitedMs * 2 : FIRST_WAIT_MS;
    waiting.add(url);
    await untilOnline(waitedMs, signal);
    waiting.delete(url);
    if (signal.aborted) return;
    attempts.set(url, { beganAt: Date.now(), waitedMs });
    // One that was only silent is still open.
    closers.get(url)?.();
    const { closer } = await subscribeTo(url);
    if (signal.aborted) closer();
    else closers.set(url, closer);
  };
}

/** Has the relays of one subscription asked again that have sent nothing by the time the others are done. */
export function watchSilentRelays(urls: string[], askAgain: (url: string, reason: string) => void) {
  const silentUrls = new Set(urls);
  let hasAnswer = false;
  function hear(url: string): void {
    hasAnswer = true;
    silentUrls.delete(url);
  }
  return {
    /** For each relay that answers. */
    hear,
    /** For each relay that ends its subscription. Whoever refuses has not said that there is nothing. */
    handleClose(url: string): void {
      silentUrls.delete(url);
    },
    /** Once nobody waits any longer. Says whether any relay has answered. */
    end(): boolean {
      // A relay that has refused says so right after this.
      queueMicrotask(() => {
        for (const url of silentUrls) askAgain(url, NO_ANSWER);
      });
      return hasAnswer;
    },
  };
}
