import { bytesToHex } from "@noble/hashes/utils.js";
import { getConversationKey } from "nostr-tools/nip44";
import { conversationKeyCache } from "./conversationKeyCache.ts";

/** The key that two people share. For keys that last: those used once would push the others out. */
export function getCachedConversationKey(privateKey: Uint8Array, pubkey: string): Uint8Array {
  const pair = `${bytesToHex(privateKey)}:${pubkey}`;
  const known = conversationKeyCache.get(pair);
  if (known) return known;
  const conversationKey = getConversationKey(privateKey, pubkey);
  conversationKeyCache.set(pair, conversationKey);
  return conversationKey;
}
