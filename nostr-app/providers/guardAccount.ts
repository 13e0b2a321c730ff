import { lookupMessage } from "../i18n/lookupMessage.ts";
import type { NostrValue } from "./contexts/NostrContext.ts";

/**
 * For an action of several steps: gives a check that ends it once another account is current. To be called right before
 * each step that signs, encrypts or shows something.
 */
export function guardAccount(followAccount: NostrValue["followAccount"]): () => void {
  const isStillCurrent = followAccount();
  return () => {
    if (!isStillCurrent()) throw new Error(lookupMessage("Cancelled"));
  };
}
