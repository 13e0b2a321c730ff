/**
 * Whether a lock, or the place in its queue, went when the page was left. Safari does that, and says so after Back: time to
 * queue up again.
 */
export const isTakenAway = (error: unknown): boolean =>
  error instanceof DOMException && error.name === "AbortError";
