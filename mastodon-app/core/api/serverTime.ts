/** Smaller differences are the time until the limits begin anew. Clocks that people set by hand are hours off. */
const TOLERANCE_MS = 3_600_000;

/** How far the clock of the user's server is before the device's */
let aheadMs = Number.NEGATIVE_INFINITY;

/**
 * Learns the server's time from when its limits begin anew, which is soon: browsers keep the date of an answer to themselves.
 * Answers kept by the service worker tell an earlier time, so the latest counts.
 */
export function noteServerTime(headers: Headers): void {
  const reset = headers.get("X-RateLimit-Reset") ?? "";
  // Some servers send the seconds until then, which would pass for a year.
  const ahead = reset.includes("T") ? Date.parse(reset) - Date.now() : Number.NaN;
  if (ahead > aheadMs) aheadMs = ahead;
}

/** The time by which the user's server ends polls and filters, in milliseconds since the epoch */
export const getServerTime = (): number =>
  Date.now() + (Number.isFinite(aheadMs) && Math.abs(aheadMs) > TOLERANCE_MS ? aheadMs : 0);
