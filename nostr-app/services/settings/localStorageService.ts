import { DEFAULT_SHOW_KINDS } from "../constants/kinds.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { type DesktopBridge, getDesktopBridge } from "../desktop/desktopBridge.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import { createAccountStore, findPlainSecrets, type TabStore } from "./accountStore.ts";
import { createAppearanceSettings } from "./appearanceSettings.ts";
import { createDeviceStore, findBrowserStorage, type KeyValueStore } from "./deviceStore.ts";
import { createDmState } from "./dmState.ts";
import { createEncryptedSecrets, ENCRYPTED_SECRETS_KEY } from "./encryptedSecrets.ts";
import { createEncryptionKeys } from "./encryptionKeys.ts";
import { createFeedSettings } from "./feedSettings.ts";
import { migrateStoredSettings } from "./migrations.ts";
import { createNetworkSettings } from "./networkSettings.ts";
import { createNoteSettings } from "./noteSettings.ts";
import { fillInSecrets, setSecretEntry } from "./secretRecord.ts";
import { createSecretStore, type SecretKeeper } from "./secretStore.ts";
import { createStoredValues } from "./storedValues.ts";
import { tabStore } from "./tabStore.ts";
import { createTranslationConfigs } from "./translationConfigs.ts";

/**
 * Milliseconds that the first drawing waits for the browser's database, which a busy device can hold up: whoever starts
 * without it finds themselves signed out. The desktop shell may ask its user first.
 */
const SECRETS_TIME_LIMIT = 20_000;

export interface LocalStorageOptions {
  storage?: KeyValueStore;
  desktop?: Pick<DesktopBridge, "secrets">;
  /** Where secrets are kept; the desktop shell's store or the browser's encrypted record, unless given. */
  secretKeeper?: SecretKeeper;
  getNow?: () => number;
  /** Without it a reload begins as whoever was chosen last on this device. */
  tab?: TabStore;
}

export type LocalStorageService = ReturnType<typeof createLocalStorageService>;

/**
 * Settings, accounts and secrets of this device. Everything is read once and answered from memory; each change is
 * written at once.
 */
export function createLocalStorageService({
  storage = findBrowserStorage(),
  desktop = getDesktopBridge(),
  secretKeeper = desktop?.secrets ?? (storage && createEncryptedSecrets(storage)),
  getNow = Date.now,
  tab,
}: LocalStorageOptions = {}) {
  const device = createDeviceStore(storage);
  migrateStoredSettings(device, DEFAULT_SHOW_KINDS);

  const secrets = createSecretStore();
  const plainSecrets = findPlainSecrets(device);
  if (Object.values(plainSecrets).some((map) => Object.keys(map).length > 0)) {
    secrets.change(fillInSecrets(plainSecrets));
  }

  const stored = createStoredValues(device);
  const accountStore = createAccountStore(stored, device, secrets, tab);
  const { forgetPlainSecrets, finishRemovals, ...accounts } = accountStore;
  const { forgetPlainApiKeys, ...translationConfigs } = createTranslationConfigs(stored, secrets);

  device.listen(async (key) => {
    if (desktop || (key !== null && key !== ENCRYPTED_SECRETS_KEY)) return;
    await secrets.reload();
    stored.announce(StorageKey.ACCOUNTS);
  });

  /** The old copies go only now that the new ones are safe. */
  async function moveSecrets(): Promise<void> {
    await secrets.saved();
    device.remove(StorageKey.ENCRYPTION_KEY_PRIVKEY_MAP);
    device.remove(StorageKey.RETIRED_ENCRYPTION_KEY_PRIVKEY_MAP);
    forgetPlainSecrets();
    forgetPlainApiKeys();
  }

  let areSecretsLate = false;
  async function connectSecrets(): Promise<void> {
    await secrets.connect(secretKeeper);
    if (areSecretsLate) stored.announce(StorageKey.ACCOUNTS);
    areSecretsLate = false;
    finishRemovals().catch(() => {});
    // What could not be moved stays where it is until the next start; the store has told why.
    await moveSecrets().catch(() => {});
  }
  async function hydrate(): Promise<void> {
    const connecting = connectSecrets();
    await withTimeLimit(connecting, desktop ? undefined : SECRETS_TIME_LIMIT).catch(() => {
      areSecretsLate = true;
    });
  }
  let hydrating: Promise<void> | undefined;

  return {
    ...createAppearanceSettings(stored),
    ...createNoteSettings(stored, device),
    ...createNetworkSettings(stored),
    ...createFeedSettings(stored),
    ...createDmState(stored, getNow),
    ...accounts,
    ...translationConfigs,
    ...createEncryptionKeys(secrets),

    /**
     * Connects the secret store, once; the first drawing waits for it. Never fails. Secrets that come later count as a
     * change of the accounts.
     */
    hydrate: (): Promise<void> => {
      hydrating ??= hydrate();
      return hydrating;
    },
    /** Waits until the secrets set so far are safe on this device, and fails when they are not. */
    secretsSaved: secrets.saved,
    getSecret: (name: string): string | undefined => secrets.get().texts[name],
    setSecret: (name: string, text: string | undefined) =>
      secrets.change(setSecretEntry("texts", name, text)),
    /** For a secret to which several tabs add: `change` also gets what they have made of it, and what was read late. */
    changeSecret: (name: string, change: (text: string | undefined) => string | undefined) =>
      secrets.change((record) => setSecretEntry("texts", name, change(record.texts[name]))(record)),
    /**
     * Calls the listener with the key of each shared value that another tab has changed; secrets count as a change of
     * the accounts. Returns what ends that.
     */
    listenChanges: stored.listenChanges,
  };
}

/** The one store of this page. */
export const localStorageService: LocalStorageService = createLocalStorageService({ tab: tabStore });
