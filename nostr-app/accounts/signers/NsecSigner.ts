import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { finalizeEvent, getPublicKey } from "nostr-tools/pure";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Signer } from "../../services/client/signer.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";

/** The first notes need none of it. */
const loadCiphers = () => import("./keyCiphers.ts").then(({ keyCiphers }) => keyCiphers);

/** The decoder's own messages repeat what was typed, which nobody may read. */
export function decodeNsec(text: string): Uint8Array {
  try {
    const { type, data } = decode(text);
    if (type === "nsec") return data;
  } catch {
    // Told below.
  }
  throw new Error(lookupMessage("invalid nsec"));
}

/** Signs with a private key that is on this device. */
export class NsecSigner implements Signer {
  #privateKey: Uint8Array | undefined;
  #pubkey: string | undefined;

  /** Takes an nsec code or the key itself. */
  open(key: string | Uint8Array): void {
    this.#privateKey = typeof key === "string" ? decodeNsec(key) : key;
    this.#pubkey = undefined;
  }

  /** The same, and gives the public key. */
  login(key: string | Uint8Array): string {
    this.open(key);
    return this.#findPubkey();
  }

  getPrivkey(): Uint8Array | undefined {
    return this.#privateKey;
  }

  #getKey(): Uint8Array {
    if (!this.#privateKey) throw new Error("Not logged in");
    return this.#privateKey;
  }

  /** It takes a while to work out, and a start has no need of it. */
  #findPubkey(): string {
    this.#pubkey ??= getPublicKey(this.#getKey());
    return this.#pubkey;
  }

  async getPublicKey(): Promise<string> {
    return this.#findPubkey();
  }

  async signEvent({ kind, content, tags, created_at }: EventTemplate): Promise<NostrEvent> {
    const draft = { kind, content, tags, created_at };
    const { id, pubkey, sig } = finalizeEvent(draft, this.#getKey());
    return { id, pubkey, created_at, kind, tags, content, sig };
  }

  async nip04Encrypt(pubkey: string, plainText: string): Promise<string> {
    return (await fetchCode(loadCiphers)).nip04.encrypt(this.#getKey(), pubkey, plainText);
  }

  async nip04Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return (await fetchCode(loadCiphers)).nip04.decrypt(this.#getKey(), pubkey, cipherText);
  }

  async nip44Encrypt(pubkey: string, plainText: string): Promise<string> {
    return (await fetchCode(loadCiphers)).nip44.encrypt(this.#getKey(), pubkey, plainText);
  }

  async nip44Decrypt(pubkey: string, cipherText: string): Promise<string> {
    return (await fetchCode(loadCiphers)).nip44.decrypt(this.#getKey(), pubkey, cipherText);
  }
}
