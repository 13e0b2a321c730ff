import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";

export const SIGNER_REQUEST_TIMEOUT = 30_000;
export const SIGNER_PENDING_INDICATOR_DELAY = 1000;

const listeners = new Set<() => void>();
let pendingCount = 0;
let isDismissed = false;
let isIndicatorShown = false;
let indicatorTimer: ReturnType<typeof setTimeout> | undefined;

function showIndicator(isShown: boolean): void {
  if (isShown === isIndicatorShown) return;
  isIndicatorShown = isShown;
  for (const listener of listeners) listener();
}

function startRequest(): void {
  if (pendingCount === 0) {
    isDismissed = false;
    indicatorTimer = setTimeout(() => showIndicator(!isDismissed), SIGNER_PENDING_INDICATOR_DELAY);
  }
  pendingCount += 1;
}

function endRequest(): void {
  pendingCount -= 1;
  if (pendingCount > 0) return;
  clearTimeout(indicatorTimer);
  showIndicator(false);
}

/**
 * The answer of a signer outside the page, where somebody may first have to agree. While one is missing for longer than
 * a moment, the page says what it waits for.
 */
export async function withSignerTimeout<T>(
  request: Promise<T>,
  timeoutMs = SIGNER_REQUEST_TIMEOUT,
): Promise<T> {
  startRequest();
  try {
    return await withTimeLimit(request, timeoutMs, lookupMessage("Signer did not respond in time"));
  } finally {
    endRequest();
  }
}

/** Hides the notice until all requests of now have ended. They go on. */
export function dismissSignerPendingIndicator(): void {
  isDismissed = true;
  showIndicator(false);
}

export const isSignerPending = (): boolean => isIndicatorShown;

/** Returns what ends the listening. */
export function listenSignerPending(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
