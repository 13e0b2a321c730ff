import { generateSecretKey } from "nostr-tools/pure";
import { useState } from "react";

/** The key that was shown last and has no account yet. */
let offered: Uint8Array | undefined;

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
    /** An account has it: the next one gets another key. */
    take(): void {
      if (offered === secretKey) offered = undefined;
    },
  };
}
