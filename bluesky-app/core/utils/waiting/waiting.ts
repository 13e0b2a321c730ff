export class TimeoutError extends Error {
  override name = "TimeoutError";

  constructor(message = "Timed out") {
    super(message);
  }
}

export function wait(ms: number, { signal }: { signal?: AbortSignal } = {}): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(signal.reason);
      return;
    }
    const onAbort = () => {
      clearTimeout(timer);
      reject(signal?.reason);
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener("abort", onAbort);
      resolve();
    }, ms);
    signal?.addEventListener("abort", onAbort, { once: true });
  });
}

const NETWORK_PATIENCE_MS = 10_000;

/** For what is asked for again by itself: until the network is back, or for a while where the browser doesn't tell. */
export function waitForNetwork(): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer);
      window.removeEventListener("online", done);
      resolve();
    };
    const timer = setTimeout(done, NETWORK_PATIENCE_MS);
    window.addEventListener("online", done);
  });
}

/** The next animation frame. */
export function raf(): Promise<number> {
  return new Promise((resolve) => requestAnimationFrame(resolve));
}

/** Fails with a `TimeoutError` when the limit passes first; `fn` learns of it through its signal. */
export async function withTimeout<Result>(
  fn: (signal: AbortSignal) => Promise<Result> | Result,
  limitMs: number,
): Promise<Result> {
  const controller = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      const error = new TimeoutError();
      // First: what `fn` makes of the abort must not become the answer.
      reject(error);
      controller.abort(error);
    }, limitMs);
  });
  try {
    return await Promise.race([fn(controller.signal), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

export interface FetchWithTimeoutOptions {
  timeoutMs: number;
  /** Names the request in the message of its time-out. */
  label?: string;
  fetchImpl?: (url: string, options: { signal: AbortSignal }) => Promise<Response>;
}

/** A plain GET request whose answer has to begin within the limit; the body is not limited. */
export async function fetchWithTimeout(
  url: string,
  {
    timeoutMs,
    label = "fetch",
    fetchImpl = (address, options) => fetch(address, options),
  }: FetchWithTimeoutOptions,
): Promise<Response> {
  const controller = new AbortController();
  let hasTimedOut = false;
  const timer = setTimeout(() => {
    hasTimedOut = true;
    controller.abort();
  }, timeoutMs);
  try {
    return await fetchImpl(url, { signal: controller.signal });
  } catch (error) {
    if (hasTimedOut && error instanceof Error && error.name === "AbortError") {
      throw new TimeoutError(`${label}: timed out after ${timeoutMs}ms`);
    }
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

export function isPromise(value: unknown): value is Promise<unknown> {
  return typeof (value as { then?: unknown } | null | undefined)?.then === "function";
}
