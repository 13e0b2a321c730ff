/** Puts into older web views what the client takes for granted; imported once, before anything else. */

AbortSignal.timeout ??= (milliseconds) => {
  const controller = new AbortController();
  setTimeout(() => controller.abort(new DOMException("Time is up", "TimeoutError")), milliseconds);
  return controller.signal;
};

AbortSignal.any ??= (given) => {
  const signals = [...given];
  const controller = new AbortController();
  const abort = () => {
    const first = signals.find((signal) => signal.aborted);
    controller.abort(first?.reason);
    for (const signal of signals) signal.removeEventListener("abort", abort);
  };
  for (const signal of signals) signal.addEventListener("abort", abort);
  if (signals.some((signal) => signal.aborted)) abort();
  return controller.signal;
};

URL.parse ??= (text, base) => {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
};

export {};
