import { StorageKey } from "../constants/storageKeys.ts";
import {
  type Account,
  type AccountPointer,
  type AccountSecrets,
  isSameAccount,
  readAccount,
  type SignerType,
} from "./account.ts";
import type { DeviceStore } from "./deviceStore.ts";
import { type Format, isObject, listOf, parseJson, readAsText } from "./formats.ts";
import {
  readRetiredKeyMap,
  readSecretRecord,
  readTextMap,
  type SecretRecord,
  setSecretEntry,
} from "./secretRecord.ts";
import type { SecretStore } from "./secretStore.ts";
import type { StoredValues } from "./storedValues.ts";

const SECRET_FIELDS = ["nsec", "ncryptsec", "bunkerClientSecretKey"] as const;

/** What each kind of account signs with. Another account of the same public key has a secret of its own. */
const SECRET_FIELD_BY_TYPE: Record<SignerType, keyof AccountSecrets | undefined> = {
  nsec: "nsec",
  "browser-nsec": "nsec",
  ncryptsec: "ncryptsec",
  bunker: "bunkerClientSecretKey",
  "nip-07": undefined,
  npub: undefined,
};

const NEW_FOR_MS = 24 * 60 * 60_000;

const REMOVED_FORMAT: Format<string[]> = {
  read: (text) => listOf(readAsText)(parseJson(text)),
  write: (pubkeys) => (pubkeys.length > 0 ? JSON.stringify(pubkeys) : null),
};

function withoutSecrets({ nsec, ncryptsec, bunkerClientSecretKey, ...account }: Account): Account {
  return account;
}

function readSecretFields(record: Record<string, unknown> | AccountSecrets): AccountSecrets {
  const fields = new Map(Object.entries(record));
  return Object.fromEntries(
    SECRET_FIELDS.flatMap((field) => {
      const secret = readAsText(fields.get(field));
      return secret ? [[field, secret]] : [];
    }),
  );
}

/** Every account record on the device as it stands there: the list, then the current one. */
function readStoredRecords(device: DeviceStore): Record<string, unknown>[] {
  const accounts = parseJson(device.read(StorageKey.ACCOUNTS));
  const current = parseJson(device.read(StorageKey.CURRENT_ACCOUNT));
  return [...(Array.isArray(accounts) ? accounts : []), current].filter(isObject);
}

/** The secrets that earlier versions have left on the device in the clear. */
export function findPlainSecrets(device: DeviceStore): SecretRecord {
  const found = readSecretRecord({
    encryptionKeyPrivkey: readTextMap(parseJson(device.read(StorageKey.ENCRYPTION_KEY_PRIVKEY_MAP))),
    retiredEncryptionKeyPrivkey: readRetiredKeyMap(
      parseJson(device.read(StorageKey.RETIRED_ENCRYPTION_KEY_PRIVKEY_MAP)),
    ),
  });
  for (const record of readStoredRecords(device)) {
    const secrets = readSecretFields(record);
    for (const field of SECRET_FIELDS) {
      const secret = secrets[field];
      if (secret && typeof record.pubkey === "string") found[field][record.pubkey] = secret;
    }
  }
  return found;
}

export interface AccountStore {
  /** In the order in which they were added. This and all other accounts given out carry what they sign with. */
  getAccounts: () => Account[];
  findAccount: (pointer: AccountPointer) => Account | undefined;
  getCurrentAccount: () => Account | null;
  getAccountNsec: (pubkey: string) => string | undefined;
  getAccountNcryptsec: (pubkey: string) => string | undefined;
  getBunkerClientSecretKey: (pubkey: string) => string | undefined;
  /** Adds an account, or replaces the equal one in its place. */
  addAccount: (account: Account) => Account[];
  removeAccount: (pointer: AccountPointer) => Account[];
  switchAccount: (pointer: AccountPointer | null | undefined) => void;
  /** Whether this device has made the account lately: what its relays don't have can hardly be anywhere else. */
  isNewAccount: (pubkey: string) => boolean;
}

export type TabStore = Pick<DeviceStore, "read" | "write" | "remove">;

/**
 * The accounts of this device. `forgetPlainSecrets` says that no secret on the device is needed in the clear any more;
 * until then every write leaves those of earlier versions where they are. `finishRemovals` deletes the secrets of accounts
 * that were removed while the store did not answer. `tab` remembers who is logged in here: a login in another tab must not
 * make this one somebody else when it is loaded again.
 */
export function createAccountStore(
  stored: StoredValues,
  device: DeviceStore,
  secrets: SecretStore,
  tab?: TabStore,
): AccountStore & { forgetPlainSecrets: () => void; finishRemovals: () => Promise<void> } {
  let arePlainSecretsNeeded = true;

  function toStored(account: Account): Account {
    const record = withoutSecrets(account);
    if (!arePlainSecretsNeeded) return record;
    for (const other of readStoredRecords(device)) {
      if (isSameAccount(readAccount(other), account)) Object.assign(record, readSecretFields(other));
    }
    return record;
  }

  const format: Format<Account[]> = {
    read: (text) => listOf(readAccount)(parseJson(text))?.map(withoutSecrets),
    write: (accounts) => JSON.stringify(accounts.map(toStored)),
  };
  const accounts = stored.share(StorageKey.ACCOUNTS, format, () => []);
  const findListed = (pointer: AccountPointer | null) =>
    accounts.get().find((account) => isSameAccount(account, pointer));

  const readRecord = (text: string | null | undefined) => readAccount(parseJson(text ?? null)) ?? null;
  const readCurrent = () => readRecord(device.read(StorageKey.CURRENT_ACCOUNT));
  const readTabAccount = () => readRecord(tab?.read(StorageKey.CURRENT_ACCOUNT));

  function writeCurrent(account: Account): void {
    // The record to be replaced may be the only one with a secret: the list takes it over first.
    if (arePlainSecretsNeeded) accounts.set(accounts.get());
    device.write(StorageKey.CURRENT_ACCOUNT, JSON.stringify(toStored(account)));
  }

  const firstCurrent = readCurrent();
  let current = findListed(readTabAccount()) ?? (firstCurrent && withoutSecrets(firstCurrent));
  if (firstCurrent && !findListed(firstCurrent) && Object.keys(readSecretFields(firstCurrent)).length > 0) {
    accounts.change((list) => [...list, withoutSecrets(firstCurrent)]);
  }

  // Signed out in another tab: this one must not go on as that account.
  stored.listenChanges((key) => {
    if (key === StorageKey.ACCOUNTS && current && !findListed(current)) current = null;
  });

  const withSecrets = (account: Account): Account => {
    const field = SECRET_FIELD_BY_TYPE[account.signerType];
    const secret = field && secrets.get()[field][account.pubkey];
    return secret ? { ...account, [field]: secret } : account;
  };
  const getAccounts = () => accounts.get().map(withSecrets);

  /** Public keys of accounts that were removed while their secrets may still be in the store. */
  const removed = stored.share(StorageKey.REMOVED_SECRETS, REMOVED_FORMAT, () => []);

  /** A secret goes when no account of that public key signs with it any more. */
  function removeUnusedSecrets(pubkey: string): void {
    const usedFields = accounts
      .get()
      .filter((account) => account.pubkey === pubkey)
      .map(({ signerType }) => SECRET_FIELD_BY_TYPE[signerType]);
    for (const field of SECRET_FIELDS) {
      const isKept = secrets.get()[field][pubkey] !== undefined;
      if (isKept && !usedFields.includes(field)) secrets.change(setSecretEntry(field, pubkey, undefined));
    }
  }

  /** The store may answer in a later run only, so what is to go is remembered until it has gone. */
  async function removeSecretsSurely(pubkeys: string[]): Promise<void> {
    if (pubkeys.length === 0) return;
    for (const pubkey of pubkeys) removeUnusedSecrets(pubkey);
    await secrets.saved();
    removed.change((list) => list.filter((pubkey) => !pubkeys.includes(pubkey)));
  }

  return {
    getAccounts,
    findAccount: (pointer) => getAccounts().find((account) => isSameAccount(account, pointer)),
    getCurrentAccount: () => current && withSecrets(current),
    getAccountNsec: (pubkey) => secrets.get().nsec[pubkey],
    getAccountNcryptsec: (pubkey) => secrets.get().ncryptsec[pubkey],
    getBunkerClientSecretKey: (pubkey) => secrets.get().bunkerClientSecretKey[pubkey],

    addAccount: (account) => {
      for (const field of SECRET_FIELDS) {
        const secret = account[field];
        if (secret) secrets.change(setSecretEntry(field, account.pubkey, secret));
      }
      const added = withoutSecrets(account);
      accounts.change((list) =>
        list.some((other) => isSameAccount(other, added))
          ? list.map((other) => (isSameAccount(other, added) ? added : other))
          : [...list, added],
      );
      return getAccounts();
    },

    removeAccount: (pointer) => {
      if (isSameAccount(current, pointer)) current = null;
      if (isSameAccount(readTabAccount(), pointer)) tab?.remove(StorageKey.CURRENT_ACCOUNT);
      // Another tab may have made it the current one.
      if (isSameAccount(readCurrent(), pointer)) device.remove(StorageKey.CURRENT_ACCOUNT);
      accounts.change((list) => list.filter((account) => !isSameAccount(account, pointer)));
      removed.change((list) => [...new Set([...list, pointer.pubkey])]);
      removeSecretsSurely([pointer.pubkey]).catch(() => {});
      return getAccounts();
    },

    switchAccount: (pointer) => {
      const account = pointer && findListed(pointer);
      if (!account) return;
      const { pubkey, signerType } = account;
      tab?.write(StorageKey.CURRENT_ACCOUNT, JSON.stringify({ pubkey, signerType }));
      // New tabs begin as whoever was chosen last: a tab that was only loaded again has chosen nobody.
      const isChosen = !isSameAccount(current, account) || !findListed(readCurrent());
      current = account;
      if (isChosen) writeCurrent(account);
    },

    isNewAccount: (pubkey) =>
      accounts
        .get()
        .some(
          (account) =>
            account.pubkey === pubkey && Math.abs(Date.now() - (account.madeAtMs ?? 0)) < NEW_FOR_MS,
        ),

    finishRemovals: () => removeSecretsSurely(removed.get()),

    forgetPlainSecrets: () => {
      arePlainSecretsNeeded = false;
      accounts.change((list) => list);
      const storedCurrent = readCurrent();
      if (storedCurrent) writeCurrent(storedCurrent);
    },
  };
}
