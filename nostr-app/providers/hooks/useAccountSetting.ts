import { useCallback, useEffect, useState } from "react";
import type { StorageKey } from "../../services/constants/storageKeys.ts";
import { localStorageService } from "../../services/singletons.ts";
import { useNostr } from "../contexts/NostrContext.ts";

/**
 * What the current account has chosen on this device, and a function that reads it again, for after a change. When
 * another tab changes one of the keys, it is read again, too.
 */
export function useAccountSetting<T>(
  read: (pubkey: string | null) => T,
  keys: readonly StorageKey[],
): [setting: T, readAgain: () => void] {
  const { pubkey } = useNostr();
  const [known, setKnown] = useState(() => ({ pubkey, setting: read(pubkey) }));
  if (known.pubkey !== pubkey) setKnown({ pubkey, setting: read(pubkey) });
  const readAgain = useCallback(
    () => setKnown(({ pubkey: owner }) => ({ pubkey: owner, setting: read(owner) })),
    [read],
  );
  useEffect(
    () =>
      localStorageService.listenChanges((key) => {
        if (keys.includes(key)) readAgain();
      }),
    [keys, readAgain],
  );
  return [known.setting, readAgain];
}
