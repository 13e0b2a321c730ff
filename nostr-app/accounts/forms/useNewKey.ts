import { generateSecretKey } from "nostr-tools/pure";
import { useState } from "react";

/** The key that was shown last, as long as nobody can have an account with it. */
let offered: Uint8Array | undefined;

/**
 * For every login: its owner may have logged in with the backup of that key. Who signed up with it once more would lose
 * the lists that the account has by then.
 */
export function forgetNewKey(): void {
  offered = undefined;
}

/**
 * A key for a new account, and whether its owner has a backup of it. Who has closed the form by accident finds the same
 * key again: a backup of another one would open an empty account.
 */
export function useNewKey() {
  const [secretKey, setSecretKey] = useState(() => {
    offered ??= generateSecretKey();
    return offered;
  });
  const [isBackedUp, setIsBackedUp] = useState(false);
  return {
    secretKey,
    isBackedUp,
    setIsBackedUp,
    generate(): void {
      offered = generateSecretKey();
      setSecretKey(offered);
      setIsBackedUp(false);
    },
  };
}
