import { lookupMessage } from "../../i18n/lookupMessage.ts";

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

function listMessages(failure: unknown): string[] {
  const inner = failure instanceof AggregateError ? failure.errors.flatMap(listMessages) : [];
  if (inner.length > 0) return inner;
  const message = failure instanceof Error ? failure.message : failure;
  return typeof message === "string" && message ? [message] : [];
}
