import * as nip04 from "nostr-tools/nip04";
import * as nip44 from "nostr-tools/nip44";
import { getCachedConversationKey } from "./conversationKeys.ts";

/** What somebody with a private key encrypts for a public one, and gets from there. */
export const keyCiphers = {
  nip04,
  nip44: {
    encrypt: (key: Uint8Array, pubkey: string, plainText: string): string =>
      nip44.encrypt(plainText, getCachedConversationKey(key, pubkey)),
    decrypt: (key: Uint8Array, pubkey: string, cipherText: string): string =>
      nip44.decrypt(cipherText, getCachedConversationKey(key, pubkey)),
  },
};
