/*
 * Reads which upload service the current account has chosen, passes that to `mediaUploadService`
 * and offers it to components with a way to change it. A change is stored under the account's key
 * and then read again; it isn't put into the state directly.
 */
import { type ReactNode, useEffect, useMemo } from "react";
import { StorageKey } from "../services/constants/storageKeys.ts";
import type { MediaUploadServiceConfig } from "../services/settings/serviceConfigs.ts";
import { localStorageService, mediaUploadService } from "../services/singletons.ts";
import { MediaUploadServiceContext } from "./contexts/MediaUploadServiceContext.ts";
import { useNostr } from "./contexts/NostrContext.ts";
import { useAccountSetting } from "./hooks/useAccountSetting.ts";

/**
 * Stands outside the component, so that the hook gets the same array at each render.
 */
const KEYS = [StorageKey.MEDIA_UPLOAD_SERVICE_CONFIG_MAP];

/** Each account has its own choice of where files go. */
export function MediaUploadServiceProvider({ children }: { children: ReactNode }) {
  const { pubkey, startLogin } = useNostr();
  const [serviceConfig, readAgain] = useAccountSetting(localStorageService.getMediaUploadServiceConfig, KEYS);
  useEffect(() => mediaUploadService.setServiceConfig(serviceConfig), [serviceConfig]);

  const value = useMemo(
    () => ({
      serviceConfig,
      updateServiceConfig(config: MediaUploadServiceConfig) {
        // Without an account there is no key to store under: a login starts instead, and `config`
        // is not kept for afterwards.
        if (!pubkey) return startLogin();
        localStorageService.setMediaUploadServiceConfig(pubkey, config);
        readAgain();
      },
    }),
    [serviceConfig, readAgain, pubkey, startLogin],
  );
  return <MediaUploadServiceContext value={value}>{children}</MediaUploadServiceContext>;
}
