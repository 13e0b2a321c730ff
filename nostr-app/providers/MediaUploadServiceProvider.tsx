import { type ReactNode, useEffect, useMemo, useState } from "react";
import type { MediaUploadServiceConfig } from "../services/settings/serviceConfigs.ts";
import { localStorageService, mediaUploadService } from "../services/singletons.ts";
import { MediaUploadServiceContext } from "./contexts/MediaUploadServiceContext.ts";
import { useNostr } from "./contexts/NostrContext.ts";

/** Each account has its own choice of where files go. */
export function MediaUploadServiceProvider({ children }: { children: ReactNode }) {
  const { pubkey, startLogin } = useNostr();
  const [choice, setChoice] = useState<{ pubkey: string; config: MediaUploadServiceConfig }>();
  const storedConfig = useMemo(() => localStorageService.getMediaUploadServiceConfig(pubkey), [pubkey]);
  const serviceConfig = choice && choice.pubkey === pubkey ? choice.config : storedConfig;
  useEffect(() => mediaUploadService.setServiceConfig(serviceConfig), [serviceConfig]);

  const value = useMemo(
    () => ({
      serviceConfig,
      updateServiceConfig(config: MediaUploadServiceConfig) {
        if (!pubkey) return startLogin();
        setChoice({ pubkey, config });
        localStorageService.setMediaUploadServiceConfig(pubkey, config);
      },
    }),
    [serviceConfig, pubkey, startLogin],
  );
  return <MediaUploadServiceContext value={value}>{children}</MediaUploadServiceContext>;
}
