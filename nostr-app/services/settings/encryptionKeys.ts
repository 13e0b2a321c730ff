import { type RetiredKey, setSecretEntry } from "./secretRecord.ts";
import type { SecretStore } from "./secretStore.ts";

/** The keys with which accounts read and write private messages, by their public keys. */
export function createEncryptionKeys(secrets: SecretStore) {
  const getRetired = (pubkey: string): RetiredKey[] =>
    secrets.get().retiredEncryptionKeyPrivkey[pubkey] ?? [];

  return {
    getEncryptionKeyPrivkey: (pubkey: string): string | null =>
      secrets.get().encryptionKeyPrivkey[pubkey] ?? null,
    setEncryptionKeyPrivkey: (pubkey: string, privkey: string) =>
      secrets.change(setSecretEntry("encryptionKeyPrivkey", pubkey, privkey)),
    removeEncryptionKeyPrivkey: (pubkey: string) =>
      secrets.change(setSecretEntry("encryptionKeyPrivkey", pubkey, undefined)),

    getRetiredEncryptionKeyPrivkeys: getRetired,
    addRetiredEncryptionKeyPrivkey: (pubkey: string, privkey: string, retiredAt: number) => {
      if (getRetired(pubkey).some((key) => key.privkey === privkey)) return;
      // Added to the list as it is then: another tab may have retired a key meanwhile.
      secrets.change((record) => {
        const others = (record.retiredEncryptionKeyPrivkey[pubkey] ?? []).filter(
          (key) => key.privkey !== privkey,
        );
        return setSecretEntry("retiredEncryptionKeyPrivkey", pubkey, [{ privkey, retiredAt }, ...others])(
          record,
        );
      });
    },
    setRetiredEncryptionKeyPrivkeys: (pubkey: string, keys: RetiredKey[]) =>
      secrets.change(
        setSecretEntry("retiredEncryptionKeyPrivkey", pubkey, keys.length > 0 ? keys : undefined),
      ),
  };
}
