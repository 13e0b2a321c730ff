import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Signer } from "../../services/client/signer.ts";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";

interface Encryption {
  encrypt?: (pubkey: string, plainText: string) => Promise<string>;
  decrypt?: (pubkey: string, cipherText: string) => Promise<string>;
}

/** What signer extensions of browsers put into the page. */
export interface SignerExtension {
  getPublicKey(): Promise<string>;
  signEvent(draft: EventTemplate): Promise<NostrEvent>;
  nip04?: Encryption;
  nip44?: Encryption;
}

declare global {
  var nostr: SignerExtension | undefined;
}

export const hasSignerExtension = (): boolean => Boolean(globalThis.nostr);

const LOOKS = 50;
const LOOK_INTERVAL_MS = 100;

/** Signs through an extension of the browser, which asks its user. */
export class Nip07Signer implements Signer {
  #extension: SignerExtension | undefined;
  #pubkey: string | undefined;

  /** To be awaited before anything else. Some extensions come a while after the page. */
  async init(): Promise<void> {
    for (let look = 0; look < LOOKS; look++) {
      this.#extension = globalThis.nostr;
      if (this.#extension) return;
      await new Promise((resolve) => setTimeout(resolve, LOOK_INTERVAL_MS));
    }
    throw new Error(
      lookupMessage(
        "You need to install a nostr signer extension to login. Such as alby, nostr-keyx or nos2x.",
      ),
    );
  }

  #getExtension(): SignerExtension {
    if (!this.#extension) throw new Error("Should call init() first");
    return this.#extension;
  }

  async getPublicKey(): Promise<string> {
    this.#pubkey ??= await this.#getExtension().getPublicKey();
    return this.#pubkey;
  }

  async signEvent(draft: EventTemplate): Promise<NostrEvent> {
    return withSignerTimeout(this.#getExtension().signEvent(draft));
  }

  async #encrypt(form: "nip04" | "nip44", pubkey: string, plainText: string): Promise<string> {
    const encryption = this.#getExtension()[form];
    if (encryption?.encrypt) return encryption.encrypt(pubkey, plainText);
    throw new Error(`The extension you are using does not support ${form} encryption`);
  }

  async #decrypt(form: "nip04" | "nip44", pubkey: string, cipherText: string): Promise<string> {
    const encryption = this.#getExtension()[form];
    if (encryption?.decrypt) return encryption.decrypt(pubkey, cipherText);
    throw new Error(`The extension you are using does not support ${form} decryption`);
  }

  nip04Encrypt = (pubkey: string, plainText: string) => this.#encrypt("nip04", pubkey, plainText);
  nip04Decrypt = (pubkey: string, cipherText: string) => this.#decrypt("nip04", pubkey, cipherText);
  nip44Encrypt = (pubkey: string, plainText: string) => this.#encrypt("nip44", pubkey, plainText);
  nip44Decrypt = (pubkey: string, cipherText: string) => this.#decrypt("nip44", pubkey, cipherText);
}
