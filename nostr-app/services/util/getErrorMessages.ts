import { lookupMessage } from "../../i18n/lookupMessage.ts";

/** What the database's failure says when the browser doesn't open it. */
export const DATABASE_UNAVAILABLE = "database not initialized";

/**
 * What a failure says, a toast for each text: a combined error speaks through its inner errors. Without a network all
 * relays say the same.
 */
export function getErrorMessages(failure: unknown, unknownReason = "Something went wrong"): string[] {
  if (failure instanceof AggregateError && globalThis.navigator?.onLine === false)
    return [lookupMessage("Try again later or check your connection")];
  const messages = listMessages(failure);
  return messages.length > 0 ? messages : [lookupMessage(unknownReason)];
}

const isStorageFailure = (failure: unknown): boolean =>
  failure instanceof Error &&
  (failure.name === "QuotaExceededError" || failure.message === DATABASE_UNAVAILABLE);

function listMessages(failure: unknown): string[] {
  const inner = failure instanceof AggregateError ? failure.errors.flatMap(listMessages) : [];
  if (inner.length > 0) return inner;
  if (isStorageFailure(failure))
    return [lookupMessage("The storage of this device is full or can't be used")];
  const message = failure instanceof Error ? failure.message : failure;
  return typeof message === "string" && message ? [message] : [];
}
