const STORAGE_KEY = "sign-in-failure";

export const SIGN_IN_FAILED_MESSAGE = "OAuth callback failed. Please try again.";
export const STORAGE_FULL_MESSAGE =
  "There's no room left to remember the sign-in. Free up space on this device, or clear this site's data in your browser, then try again.";

export const isStorageFull = (error: unknown): boolean =>
  error instanceof DOMException && error.name === "QuotaExceededError";

/** Keeps for this tab what the sign-in screen will be asked to say. */
export function keepSignInFailure(message: string): void {
  try {
    sessionStorage.setItem(STORAGE_KEY, message);
  } catch (error) {
    console.warn("The reason of the failed sign-in can't be kept", error);
  }
}

/** An address can name any words as the reason of a failure; only those that were kept are shown. */
export function confirmSignInFailure(message: string): string {
  let kept: string | null = null;
  try {
    kept = sessionStorage.getItem(STORAGE_KEY);
    sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // Without a store nothing was kept.
  }
  return message === kept ? message : SIGN_IN_FAILED_MESSAGE;
}
