import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";

/** Signs and encrypts for one account. Public keys are in lower-case hex. */
export interface Signer {
  getPublicKey(): Promise<string>;
  /** The draft may carry a public key, an id and a proof of work already. */
  signEvent(draft: EventTemplate): Promise<NostrEvent>;
  nip04Encrypt(pubkey: string, plainText: string): Promise<string>;
  nip04Decrypt(pubkey: string, cipherText: string): Promise<string>;
  nip44Encrypt(pubkey: string, plainText: string): Promise<string>;
  nip44Decrypt(pubkey: string, cipherText: string): Promise<string>;
}

/** All that relays and web servers need of a signer. */
export type EventSigner = Pick<Signer, "signEvent">;

/** Nobody has been asked, and so nobody has refused. */
export class UnreachableSignerError extends Error {
  override name = "UnreachableSignerError";
}

/** Some signers answer with nothing when the user refuses. */
export async function signEventWith(signer: EventSigner, draft: EventTemplate): Promise<NostrEvent> {
  const event: NostrEvent | null | undefined = await signer.signEvent(draft);
  if (!event) throw new Error(lookupMessage("sign event failed"));
  return event;
}

/**
 * For proofs of who asks. An extension or remote signer may work for somebody else by now: whoever gets such a proof would
 * learn that the two are one.
 */
export const signOnlyFor = (pubkey: string | undefined, signer: EventSigner): EventSigner => ({
  async signEvent(draft) {
    const event = await signEventWith(signer, draft);
    if (!pubkey || event.pubkey === pubkey) return event;
    throw new Error(lookupMessage("Your signer works for another account now. Nothing was published."));
  },
});
