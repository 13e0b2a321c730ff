import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import * as nip04 from "nostr-tools/nip04";
import { decode } from "nostr-tools/nip19";
import { decrypt, encrypt } from "nostr-tools/nip44";
import { finalizeEvent, getPublicKey } from "nostr-tools/pure";
import type { Signer } from "../../services/client/signer.ts";
import { getCachedConversationKey } from "./conversationKeys.ts";

/** The decoder's own messages repeat what was typed, which nobody may read. */
export function decodeNsec(text: string): Uint8Array {
  try {
    const { type, data } = decode(text);
    if (type === "nsec") return data;
  } catch {
    // Told below.
  }
  throw new Error("invalid nsec");
}

/** Signs with a private key that is on this device. */
export class NsecSigner implements Signer {
  #account: { privateKey: Uint8Array; pubkey: string } | undefined;

  /** Takes an nsec code or the key itself, and gives its public key. */
  login(key: string | Uint8Array): string {
    const privateKey = typeof key === "string" ? decodeNsec(key) : key;
    this.#account = { privateKey, pubkey: getPublicKey(privateKey) };
    return this.#account.pubkey;
  }

  getPrivkey(): Uint8Array | undefined {
    return this.#account?.privateKey;
  }

  #getAccount() {
    if (!this.#account) throw new Error("Not logged in");
    return this.#account;
  }

  async getPublicKey(): Promise<string> {
    return this.#getAccount().pubkey;
  }

  async signEvent({ kind, content, tags, created_at }: EventTemplate): Promise<NostrEvent> {
    const draft = { kind, content, tags, created_at };
    const { id, pubkey, sig } = finalizeEvent(draft, this.#getAccount().privateKey);
    return { id, pubkey, created_at, kind, tags, content, sig };
  }

  async nip04Encrypt(pubkey: string, plainText: string): Promise<string> {
    return nip04.encrypt(this.#getAccount().privateKey, pubkey, plainText);
  }

  async nip04Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return nip04.decrypt(this.#getAccount().privateKey, pubkey, cipherText);
  }

  async nip44Encrypt(pubkey: string, plainText: string): Promise<string> {
    return encrypt(plainText, getCachedConversationKey(this.#getAccount().privateKey, pubkey));
  }

  async nip44Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return decrypt(cipherText, getCachedConversationKey(this.#getAccount().privateKey, pubkey));
  }
}
