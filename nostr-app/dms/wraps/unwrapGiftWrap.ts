import type { NostrEvent } from "nostr-tools/core";
import { decrypt, getConversationKey } from "nostr-tools/nip44";
import { getCachedConversationKey } from "../../accounts/signers/conversationKeys.ts";
import type { Rumor } from "../../services/database/records.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { verifyEvent } from "../../services/relays/signatures/signatureVerifier.ts";
import { readRumor, withRumorId } from "./rumor.ts";

/** What lies in a gift wrap, and what it tells about its sender. */
export interface UnwrappedGiftWrap {
  rumor: Rumor;
  senderPubkey: string;
  senderEncryptionPubkey: string;
  recipientPubkey: string;
  giftWrapId: string;
  /** Seconds; up to two days before the message was sent. */
  giftWrapCreatedAt: number;
  /** Otherwise the sender is only claimed. */
  sealSignedByIdentity: boolean;
}

export const getRecipientPubkeyFromGiftWrap = (giftWrap: NostrEvent): string | null =>
  getFirstTagValue(giftWrap, "p") ?? null;

function open(giftWrap: NostrEvent, privkey: Uint8Array): UnwrappedGiftWrap | null {
  // Made with a key that is used once, so this one is not kept.
  const wrapKey = getConversationKey(privkey, giftWrap.pubkey);
  const seal: unknown = JSON.parse(decrypt(giftWrap.content, wrapKey));
  if (!verifyEvent(seal)) return null;
  const announcedPubkey = getFirstTagValue(seal, "n");
  const senderEncryptionPubkey = announcedPubkey ?? seal.pubkey;
  const sealKey = getCachedConversationKey(privkey, senderEncryptionPubkey);
  const rumor = readRumor(JSON.parse(decrypt(seal.content, sealKey)));
  const recipientPubkey = getRecipientPubkeyFromGiftWrap(giftWrap);
  const sealSignedByIdentity = announcedPubkey !== undefined;
  if (!rumor || !recipientPubkey || (sealSignedByIdentity && rumor.pubkey !== seal.pubkey)) return null;
  return {
    rumor: withRumorId(rumor),
    senderPubkey: rumor.pubkey,
    senderEncryptionPubkey,
    recipientPubkey,
    giftWrapId: giftWrap.id,
    giftWrapCreatedAt: giftWrap.created_at,
    sealSignedByIdentity,
  };
}

/** Null when the key doesn't fit or anything in it is not genuine. */
export function unwrapGiftWrap(giftWrap: NostrEvent, privkey: Uint8Array): UnwrappedGiftWrap | null {
  try {
    return open(giftWrap, privkey);
  } catch {
    return null;
  }
}

/** Tries the keys in their order. */
export function unwrapGiftWrapWithKeys(
  giftWrap: NostrEvent,
  privkeys: Uint8Array[],
): UnwrappedGiftWrap | null {
  for (const privkey of privkeys) {
    const unwrapped = unwrapGiftWrap(giftWrap, privkey);
    if (unwrapped) return unwrapped;
  }
  return null;
}
