import { hexToBytes } from "@noble/hashes/utils.js";
import { getPublicKey } from "nostr-tools/pure";
import type { EncryptionKeypair } from "../providers/contexts/NostrContext.ts";
import type { LocalStorageService } from "../services/settings/localStorageService.ts";

/** The key for an account's private messages that this device has. */
export function readEncryptionKeypair(
  storage: Pick<LocalStorageService, "getEncryptionKeyPrivkey">,
  pubkey: string | undefined,
): EncryptionKeypair | null {
  const hexKey = pubkey && storage.getEncryptionKeyPrivkey(pubkey);
  if (!hexKey) return null;
  const privkey = hexToBytes(hexKey);
  return { privkey, pubkey: getPublicKey(privkey) };
}
