import { lookupMessage } from "../../../i18n/lookupMessage.ts";

/** Some relays take no more, and only close the connection. */
export const LARGE_EVENT_BYTES = 60_000;

/** Trying again doesn't help: its writer must make it shorter. */
export class TooLargeError extends Error {
  override name = "TooLargeError";
  constructor(bytes: number, options?: ErrorOptions) {
    super(
      lookupMessage("Probably too large for this relay ({{size}} KB)", { size: Math.ceil(bytes / 1024) }),
      options,
    );
  }
}

/** So relays say it. */
const REFUSAL = /too (large|big|long)|exceeds?\b.*\b(size|length)|(size|length)\b.*\bexceed/i;

/** Whether a relay has refused an event for its size, or probably has. */
export function isTooLarge(failure: unknown): boolean {
  if (!(failure instanceof Error)) return false;
  const inner = failure instanceof AggregateError ? failure.errors : [];
  return (
    failure instanceof TooLargeError ||
    REFUSAL.test(failure.message) ||
    [failure.cause, ...inner].some(isTooLarge)
  );
}
