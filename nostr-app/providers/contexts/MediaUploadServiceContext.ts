/*
 * Shares the upload service configuration and its setter. The setter takes a complete
 * configuration, not a part of one, and returns nothing to wait for.
 */
import { createContext } from "react";
import type { MediaUploadServiceConfig } from "../../services/settings/serviceConfigs.ts";
import { useProvided } from "./useProvided.ts";

/** Where the files of the current account go. */
export interface MediaUploadServiceChoice {
  serviceConfig: MediaUploadServiceConfig;
  updateServiceConfig: (config: MediaUploadServiceConfig) => void;
}

export const MediaUploadServiceContext = createContext<MediaUploadServiceChoice | undefined>(undefined);

export const useMediaUploadService = () =>
  useProvided(
    MediaUploadServiceContext,
    "useMediaUploadService must be used within MediaUploadServiceProvider",
  );
