import type { NostrEvent } from "nostr-tools/core";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";

type Tagged = Pick<NostrEvent, "tags">;

/** The key that an announcement names, whatever it looks like. */
export const getEncryptionPubkeyFromEvent = (event: Tagged): string | null =>
  getFirstTagValue(event, "n") || null;

/** The announced key when one can encrypt for it. */
export function getUsableEncryptionPubkey(event: Tagged | null | undefined): string | null {
  const pubkey = event && getEncryptionPubkeyFromEvent(event);
  return pubkey && isValidPubkey(pubkey) ? pubkey : null;
}

/** The device that asks for the key. */
export const getClientPubkeyFromEvent = (event: Tagged): string | null =>
  getFirstTagValue(event, "P") || getFirstTagValue(event, "pubkey") || null;

/** The device that a key is sent to. */
export const getTransferRecipientClientPubkeyFromEvent = (event: Tagged): string | null =>
  getFirstTagValue(event, "p") || null;

/** Both devices show it, and the user compares. */
export function getVerificationCode(clientPubkey: string): string {
  const code = clientPubkey.slice(0, 8).toUpperCase();
  return `${code.slice(0, 4)} ${code.slice(4)}`;
}
