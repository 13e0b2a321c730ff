/*
 * Joins the wallet connection, which lives outside React, with the zap settings from local storage
 * and provides both as one value. The wallet is restored once the browser is idle and again when
 * the network returns, and its provider is passed to `lightningService`, which pays outside the
 * component tree. Settings go to storage first and are read back from there, whether this provider
 * or a reported storage change set them.
 */
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { StorageKey } from "../services/constants/storageKeys.ts";
import { lightningService, localStorageService, wallet } from "../services/singletons.ts";
import { listenOnline } from "../services/util/online.ts";
import { runWhenIdle } from "../services/util/runWhenIdle.ts";
import { ZapContext } from "./contexts/ZapContext.ts";

const SETTING_KEYS: StorageKey[] = [
  StorageKey.DEFAULT_ZAP_SATS,
  StorageKey.DEFAULT_ZAP_COMMENT,
  StorageKey.QUICK_ZAP,
];

/**
 * A failure ends here in the console, so neither caller has to handle a rejected promise.
 */
function restoreWallet(): void {
  wallet.restore().catch((error: unknown) => console.error("[zaps] no wallet can be connected:", error));
}

function readSettings() {
  return {
    defaultZapSats: localStorageService.getDefaultZapSats(),
    defaultZapComment: localStorageService.getDefaultZapComment(),
    quickZap: localStorageService.getQuickZap(),
  };
}

/** How the user zaps, and the wallet that pays for all of the client while it is connected. */
export function ZapProvider({ children }: { children: ReactNode }) {
  // React compares snapshots by identity: `wallet.get` must return the same object until something
  // changes, or rendering would loop.
  const { provider, info } = useSyncExternalStore(wallet.listen, wallet.get);
  const [settings, setSettings] = useState(readSettings);
  useEffect(() => {
    runWhenIdle(restoreWallet);
    // Without a network what connects it may not have come.
    return listenOnline(restoreWallet);
  }, []);
  useEffect(() => {
    // Also passes on null, so the service doesn't keep a provider that is gone.
    lightningService.provider = provider;
  }, [provider]);
  useEffect(
    () =>
      localStorageService.listenChanges((key) => {
        // Keys of other settings are ignored, which spares the consumers a new value.
        if (SETTING_KEYS.includes(key)) setSettings(readSettings());
      }),
    [],
  );

  const value = useMemo(() => {
    const update =
      <T,>(store: (value: T) => void) =>
      (setting: T) => {
        // Must come before the reading, which would otherwise bring back the old setting.
        store(setting);
        setSettings(readSettings());
      };
    return {
      isWalletConnected: provider !== null,
      provider,
      walletInfo: info,
      ...settings,
      updateDefaultSats: update(localStorageService.setDefaultZapSats),
      updateDefaultComment: update(localStorageService.setDefaultZapComment),
      updateQuickZap: update(localStorageService.setQuickZap),
    };
  }, [provider, info, settings]);
  return <ZapContext value={value}>{children}</ZapContext>;
}
