import { StorageKey } from "../constants/storageKeys.ts";
import { json, mapOf } from "./formats.ts";
import { setSecretEntry } from "./secretRecord.ts";
import type { SecretStore } from "./secretStore.ts";
import { readTranslationServiceConfig, type TranslationServiceConfig } from "./serviceConfigs.ts";
import type { StoredValues } from "./storedValues.ts";

/** Holds the choice of those who are not signed in. */
const NOBODY = "_";

const getKeyName = (account: string) => `translationApiKey:${account}`;

/** Who translates for each account. The keys to their servers lie with the other secrets. */
export function createTranslationConfigs({ shareMap }: StoredValues, secrets: SecretStore) {
  const configs = shareMap(
    StorageKey.TRANSLATION_SERVICE_CONFIG_MAP,
    json(mapOf(readTranslationServiceConfig)),
  );

  function setApiKey(account: string, apiKey: string | undefined): void {
    if (secrets.get().texts[getKeyName(account)] === apiKey) return;
    secrets.change(setSecretEntry("texts", getKeyName(account), apiKey));
  }

  // Earlier versions wrote the keys beside the rest.
  const plainKeys = Object.entries(configs.get()).flatMap(([account, config]) =>
    config.api_key ? [{ account, apiKey: config.api_key }] : [],
  );
  for (const { account, apiKey } of plainKeys) setApiKey(account, apiKey);

  return {
    getTranslationServiceConfig: (pubkey?: string | null): TranslationServiceConfig => {
      const account = pubkey || NOBODY;
      const config = configs.getEntry(account) ?? { service: "corvane" };
      const apiKey = secrets.get().texts[getKeyName(account)];
      return apiKey ? { ...config, api_key: apiKey } : config;
    },
    /** Without an `api_key` the known one stays; an empty one goes. */
    setTranslationServiceConfig: (config: TranslationServiceConfig, pubkey?: string | null) => {
      const account = pubkey || NOBODY;
      const { api_key, ...others } = config;
      if (api_key !== undefined) setApiKey(account, api_key || undefined);
      configs.setEntry(account, others);
    },
    /** To be called once the secrets are saved. */
    forgetPlainApiKeys: () => {
      for (const { account } of plainKeys) {
        const config = configs.getEntry(account);
        if (!config) continue;
        const { api_key, ...others } = config;
        configs.setEntry(account, others);
      }
    },
  };
}
