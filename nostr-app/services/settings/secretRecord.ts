import { isObject, listOf, mapOf, readAsText } from "./formats.ts";

/** A key for private messages that was in use once, and may still be needed to read old ones. */
export interface RetiredKey {
  /** Hex. */
  privkey: string;
  /** Milliseconds. */
  retiredAt: number;
}

/** All secrets of this device, as they are loaded and saved: each map goes by the account's public key. */
export interface SecretRecord {
  nsec: Record<string, string>;
  ncryptsec: Record<string, string>;
  bunkerClientSecretKey: Record<string, string>;
  /** Hex keys for private messages. */
  encryptionKeyPrivkey: Record<string, string>;
  /** The newest first. */
  retiredEncryptionKeyPrivkey: Record<string, RetiredKey[]>;
  /** Further texts by their names. */
  texts: Record<string, string>;
}

export type SecretMapName = keyof SecretRecord;

function readRetiredKey(value: unknown): RetiredKey | undefined {
  if (!isObject(value) || typeof value.privkey !== "string" || typeof value.retiredAt !== "number")
    return undefined;
  return { privkey: value.privkey, retiredAt: value.retiredAt };
}

export const readTextMap = (value: unknown) => mapOf(readAsText)(value) ?? {};
export const readRetiredKeyMap = (value: unknown) => mapOf(listOf(readRetiredKey))(value) ?? {};

/** Reads a record of this or an earlier version; what it lacks is empty. */
export function readSecretRecord(value: unknown): SecretRecord {
  const stored = isObject(value) ? value : {};
  return {
    nsec: readTextMap(stored.nsec),
    ncryptsec: readTextMap(stored.ncryptsec),
    bunkerClientSecretKey: readTextMap(stored.bunkerClientSecretKey),
    encryptionKeyPrivkey: readTextMap(stored.encryptionKeyPrivkey),
    retiredEncryptionKeyPrivkey: readRetiredKeyMap(stored.retiredEncryptionKeyPrivkey),
    texts: readTextMap(stored.texts),
  };
}

/** A change that may be made again, on another copy of the record, with the same result. */
export type SecretChange = (record: SecretRecord) => SecretRecord;

/** Sets one entry, or removes it. */
export function setSecretEntry<N extends SecretMapName>(
  mapName: N,
  name: string,
  entry: SecretRecord[N][string] | undefined,
): SecretChange {
  return (record) => {
    const { [name]: _, ...others } = record[mapName];
    return { ...record, [mapName]: entry === undefined ? others : { ...others, [name]: entry } };
  };
}

/** Adds what the record lacks; what it holds stays. */
export function fillInSecrets(found: SecretRecord): SecretChange {
  return (record) => ({
    nsec: { ...found.nsec, ...record.nsec },
    ncryptsec: { ...found.ncryptsec, ...record.ncryptsec },
    bunkerClientSecretKey: { ...found.bunkerClientSecretKey, ...record.bunkerClientSecretKey },
    encryptionKeyPrivkey: { ...found.encryptionKeyPrivkey, ...record.encryptionKeyPrivkey },
    retiredEncryptionKeyPrivkey: {
      ...found.retiredEncryptionKeyPrivkey,
      ...record.retiredEncryptionKeyPrivkey,
    },
    texts: { ...found.texts, ...record.texts },
  });
}
