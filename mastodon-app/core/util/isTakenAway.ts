import { watchLeaving } from "./leftPage.ts";

/**
 * Whether a lock, or the place in its queue, went because Safari's user left the page. By the time of the answer the page is
 * back and can queue up again; one that is just being left would only be refused.
 */
export async function isTakenAway(error: unknown): Promise<boolean> {
  if (!(error instanceof DOMException) || error.name !== "AbortError") return false;
  await watchLeaving()();
  return true;
}
