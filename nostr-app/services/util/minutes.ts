import { untilOnline } from "./untilOnline.ts";

const MINUTE_MS = 60_000;

const listeners = new Set<() => void>();
let running = new AbortController();

async function run(signal: AbortSignal): Promise<void> {
  while (!signal.aborted) {
    await untilOnline(MINUTE_MS, signal);
    for (const listener of listeners) listener();
  }
}

/**
 * For what is written as "5 minutes ago": calls each minute, and when the page comes into view. Returns what ends that.
 */
export function listenMinutes(listener: () => void): () => void {
  if (listeners.size === 0) {
    running = new AbortController();
    void run(running.signal);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) running.abort();
  };
}
