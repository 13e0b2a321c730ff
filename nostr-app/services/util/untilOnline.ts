import { listenOnline } from "./online.ts";

/**
 * Resolves when the device comes online or the page into view, at the latest after `milliseconds`, and at once when
 * `signal` ends the waiting. For everything that tries again by itself.
 */
export function untilOnline(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const ended = new AbortController();
    const end = () => {
      ended.abort();
      clearTimeout(timer);
      resolve();
    };
    const timer = setTimeout(end, milliseconds);
    if (signal?.aborted) return end();
    signal?.addEventListener("abort", end, { signal: ended.signal });
    ended.signal.addEventListener("abort", listenOnline(end));
    globalThis.document?.addEventListener(
      "visibilitychange",
      () => document.visibilityState === "visible" && end(),
      {
        signal: ended.signal,
      },
    );
  });
}
