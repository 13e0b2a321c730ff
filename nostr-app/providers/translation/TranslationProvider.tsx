import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { getLanguage, listenLanguage } from "../../i18n/catalogues.ts";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import type { TranslationServiceConfig } from "../../services/settings/serviceConfigs.ts";
import {
  corvaneTranslateService,
  localStorageService,
  TRANSLATED_EVENT_CACHE_SIZE,
  translatedEventCache,
  translatedTextCache,
} from "../../services/singletons.ts";
import { libreTranslateService } from "../../services/translation/libreTranslateService.ts";
import { translateEventTexts } from "../../services/translation/translateEventTexts.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { type Translation, TranslationContext } from "../contexts/TranslationContext.ts";
import { useAccountSetting } from "../hooks/useAccountSetting.ts";
import { useLatest } from "../hooks/useLatest.ts";

/** The key to a server comes with the accounts' secrets. */
const KEYS = [StorageKey.TRANSLATION_SERVICE_CONFIG_MAP, StorageKey.ACCOUNTS];

/** The set with the id as its newest, without the oldest ones when there are too many. */
function addNewest(ids: Set<string>, id: string): Set<string> {
  const others = [...ids].filter((other) => other !== id);
  return new Set([...others, id].slice(-TRANSLATED_EVENT_CACHE_SIZE));
}

/** Translates what people wrote into the language of the interface, and remembers what is shown translated. */
export function TranslationProvider({ children }: { children: ReactNode }) {
  const { pubkey, startLogin } = useNostr();
  const language = useSyncExternalStore(listenLanguage, getLanguage);
  const [config, readAgain] = useAccountSetting(localStorageService.getTranslationServiceConfig, KEYS);
  const [translatedEventIdSet, setTranslatedEventIdSet] = useState(() => new Set<string>());
  const getCurrent = useLatest({ pubkey, startLogin, config });

  useEffect(() => corvaneTranslateService.changeCurrentPubkey(pubkey), [pubkey]);

  const actions = useMemo(() => {
    /** The makers' service knows its users by their keys. */
    function needsLogin(): boolean {
      const { pubkey: user, config: current, startLogin: askForLogin } = getCurrent();
      if (current.service !== "corvane" || user) return false;
      askForLogin();
      return true;
    }
    async function askMakers<T>(request: () => Promise<T>): Promise<T | undefined> {
      if (getCurrent().config.service !== "corvane" || needsLogin()) return undefined;
      return request();
    }
    function translate(text: string): Promise<string> {
      const { config: current } = getCurrent();
      if (current.service === "corvane") return corvaneTranslateService.translate(text, language);
      return libreTranslateService.translate(text, language, current.server, current.api_key);
    }
    const showTranslated = (event: NostrEvent) => {
      setTranslatedEventIdSet((ids) => addNewest(ids, event.id));
      return event;
    };

    return {
      updateConfig(next: TranslationServiceConfig) {
        localStorageService.setTranslationServiceConfig(next, getCurrent().pubkey);
        readAgain();
      },
      getAccount: () => askMakers(corvaneTranslateService.getAccount),
      regenerateApiKey: () => askMakers(corvaneTranslateService.regenerateApiKey),

      async translateText(text) {
        if (!text) return text;
        const key = `${language}_${text}`;
        const known = translatedTextCache.get(key);
        if (known !== undefined) return known;
        const translated = await translate(text);
        translatedTextCache.set(key, translated);
        return translated;
      },

      async translateEvent(event) {
        if (needsLogin()) return undefined;
        const key = `${language}_${event.id}`;
        const known = translatedEventCache.get(key);
        if (known) return showTranslated(known);
        const translated = await translateEventTexts(event, translate);
        if (!translated) return undefined;
        translatedEventCache.set(key, translated);
        return showTranslated(translated);
      },
      getTranslatedEvent: (eventId) => translatedEventCache.get(`${language}_${eventId}`) ?? null,
      showOriginalEvent: (eventId) =>
        setTranslatedEventIdSet((ids) => new Set([...ids].filter((id) => id !== eventId))),
    } satisfies Partial<Translation>;
  }, [language, getCurrent, readAgain]);

  const value = useMemo(
    () => ({ config, translatedEventIdSet, ...actions }),
    [config, translatedEventIdSet, actions],
  );
  return <TranslationContext value={value}>{children}</TranslationContext>;
}
