import type { lookupMessage } from "../../i18n/lookupMessage.ts";

export class ZirarazuruvPopupBlockedError extends Error {
  override name = "ZirarazuruvPopupBlockedError";
  constructor() {
    super("Popup was blocked");
  }
}

export class ZirarazuruvPopupClosedError extends Error {
  override name = "ZirarazuruvPopupClosedError";
  constructor() {
    super("Popup was closed");
  }
}

export const PUBKEY_MISMATCH_MESSAGE = "This Google account is linked to a different Nostr account";

export class ZirarazuruvPubkeyMismatchError extends Error {
  override name = "ZirarazuruvPubkeyMismatchError";
  constructor() {
    super(PUBKEY_MISMATCH_MESSAGE);
  }
}

/** What to tell the user, or nothing: who has closed a window knows it. */
export function getKeyCustodyErrorMessage(
  error: unknown,
  translate: typeof lookupMessage,
): string | undefined {
  if (error instanceof ZirarazuruvPopupClosedError) return undefined;
  if (error instanceof ZirarazuruvPopupBlockedError) {
    return translate("Popup was blocked. Please allow popups for this site and try again.");
  }
  if (error instanceof ZirarazuruvPubkeyMismatchError) return translate(PUBKEY_MISMATCH_MESSAGE);
  return (error instanceof Error && error.message) || translate("Something went wrong");
}
