import { type RetiredKey, type SecretChange, setSecretEntry } from "./secretRecord.ts";
import type { SecretStore } from "./secretStore.ts";

/**
 * Makes this the current key, or leaves the account without one. The key before joins the retired ones in the same step:
 * it may be one that only another tab knows of, and it still opens what was written to it.
 */
function replaceKey(pubkey: string, { privkey, at }: { privkey?: string; at: number }): SecretChange {
  return (record) => {
    const current = record.encryptionKeyPrivkey[pubkey];
    const retired = record.retiredEncryptionKeyPrivkey[pubkey] ?? [];
    // Once the new key is retired in its turn, its time begins anew.
    const others = retired.filter((key) => key.privkey !== privkey && key.privkey !== current);
    const known = retired.find((key) => key.privkey === current);
    const isReplaced = current !== undefined && current !== privkey;
    const kept = isReplaced ? [known ?? { privkey: current, retiredAt: at }, ...others] : others;
    const withRetired = setSecretEntry(
      "retiredEncryptionKeyPrivkey",
      pubkey,
      kept.length > 0 ? kept : undefined,
    )(record);
    return setSecretEntry("encryptionKeyPrivkey", pubkey, privkey)(withRetired);
  };
}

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

    replaceEncryptionKeyPrivkey: (pubkey: string, privkey: string, at: number) =>
      secrets.change(replaceKey(pubkey, { privkey, at })),
    /** Retires the key that this page knows. Another tab may have put a new one in its place meanwhile: that one stays. */
    retireEncryptionKeyPrivkey: (pubkey: string, at: number) => {
      const known = secrets.get().encryptionKeyPrivkey[pubkey];
      secrets.change((record) =>
        record.encryptionKeyPrivkey[pubkey] === known ? replaceKey(pubkey, { at })(record) : record,
      );
    },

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
