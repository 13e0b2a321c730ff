/*
 * Answers from the key service at once and after each loading change, while a key change brings
 * its own answer, which replaces the last one.
 */
import { useEffect, useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { dmService, encryptionKeyService } from "../services.ts";

/** Whether this device lacks the key that the account's messages are written with now. */
export function useKeyOutOfSync(): boolean {
  const { account } = useNostr();
  const [isOutOfSync, setIsOutOfSync] = useState(false);
  useEffect(() => {
    if (!account) {
      setIsOutOfSync(false);
      return;
    }
    const look = () => setIsOutOfSync(!encryptionKeyService.hasEncryptionKey(account.pubkey));
    look();
    // An agreement other than "needs_sync" clears the flag without asking the key service.
    const endings = [
      dmService.onEncryptionKeyChanged((agreement) => setIsOutOfSync(agreement === "needs_sync")),
      dmService.onLoadingChanged(look),
    ];
    // Without this, listeners of the previous account would go on setting the flag for the new
    // one.
    return () => {
      for (const end of endings) end();
    };
  }, [account]);
  return isOutOfSync;
}
