let lastSilenceMs = Number.NEGATIVE_INFINITY;

/** For a question to relays that has ended without an answer from any of them. */
export function noteSilence(): void {
  lastSilenceMs = performance.now();
}

/** What was not found since then may be there all the same. The time is that of `performance.now()`. */
export const hasBeenSilentSince = (timeMs: number): boolean => lastSilenceMs >= timeMs;
