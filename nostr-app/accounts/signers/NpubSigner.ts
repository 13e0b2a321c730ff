import { decode } from "nostr-tools/nip19";
import type { Signer } from "../../services/client/signer.ts";

async function refuse(): Promise<never> {
  throw new Error("Not logged in");
}

/** Looks at the network as somebody whose key is not here: it can't sign. */
export class NpubSigner implements Signer {
  #pubkey: string | undefined;

  /** Takes an npub code and gives its public key. */
  login(npub: string): string {
    try {
      const { type, data } = decode(npub);
      if (type === "npub") {
        this.#pubkey = data;
        return data;
      }
    } catch {
      // Told below. The decoder's own messages repeat what was typed, which may be a private key.
    }
    throw new Error("invalid npub");
  }

  async getPublicKey(): Promise<string> {
    return this.#pubkey ?? refuse();
  }

  signEvent = refuse;
  nip04Encrypt = refuse;
  nip04Decrypt = refuse;
  nip44Encrypt = refuse;
  nip44Decrypt = refuse;
}
