/**
 * Gives a handle without a DID its own error class, so callers can tell it from other failures.
 */
export class HandleNotFoundError extends Error {
  override name = "HandleNotFoundError";

  constructor(handle: string) {
    super(`DID not found for handle: ${handle}`);
  }
}
