import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { TranslationServiceConfig } from "../../services/settings/serviceConfigs.ts";
import type { TranslationAccount } from "../../services/translation/corvaneTranslateService.ts";
import { useProvided } from "./useProvided.ts";

export interface Translation {
  config: TranslationServiceConfig;
  updateConfig: (config: TranslationServiceConfig) => void;
  getAccount: () => Promise<TranslationAccount | undefined>;
  regenerateApiKey: () => Promise<string | undefined>;
  translateText: (text: string) => Promise<string>;
  translateEvent: (event: NostrEvent) => Promise<NostrEvent | undefined>;
  /** Ids of the events that are shown translated; another set on every change. */
  translatedEventIdSet: Set<string>;
  /** The translated copy in the interface language, as long as it is remembered. */
  getTranslatedEvent: (eventId: string) => NostrEvent | null;
  showOriginalEvent: (eventId: string) => void;
}

export const TranslationContext = createContext<Translation | undefined>(undefined);

export const useTranslation = () =>
  useProvided(TranslationContext, "useTranslation must be used within a TranslationProvider");
