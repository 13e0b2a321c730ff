import { hexToBytes } from "@noble/hashes/utils.js";
import { BunkerSigner } from "nostr-tools/nip46";
import { generateSecretKey } from "nostr-tools/pure";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { type Signer, UnreachableSignerError } from "../../services/client/signer.ts";
import { parseBunkerInput } from "./bunkerPointer.ts";
import { RemoteSigner } from "./RemoteSigner.ts";

export const BUNKER_TIMEOUT = 10_000;

/** Signs through a remote signer whose address is known. */
export class BunkerLoginSigner extends RemoteSigner implements Signer {
  readonly #hasAskedBefore: boolean;

  /** With the key in hex the signer knows this client again. */
  constructor(clientSecretKey?: string) {
    super(clientSecretKey ? hexToBytes(clientSecretKey) : generateSecretKey());
    this.#hasAskedBefore = clientSecretKey !== undefined;
  }

  /**
   * Gives the user's public key. An account from before needs no new connection; its signer is asked nothing, and the
   * account's own key is given along, as the signer may have another one.
   */
  async login(
    input: string,
    isConnecting = true,
    timeout = BUNKER_TIMEOUT,
    pubkey?: string,
  ): Promise<string> {
    const pointer = await parseBunkerInput(input);
    if (!pointer) throw new Error(lookupMessage("Invalid bunker"));
    this.client = BunkerSigner.fromBunker(this.clientSecretKey, pointer, this.clientOptions);
    if (!isConnecting) {
      this.pubkey = pubkey ?? pointer.pubkey;
      return this.pubkey;
    }
    try {
      let refusal: unknown;
      await this.askWithin(timeout, lookupMessage("Bunker connect timeout"), (client) =>
        client.connect(),
      ).catch((error: unknown) => {
        // Many take each secret once only, and have let this client in when nobody waited any more.
        if (!this.#hasAskedBefore || error instanceof UnreachableSignerError) throw error;
        refusal = error;
      });
      return await this.getPublicKey().catch((error: unknown) => {
        // Of two answers the first one says why.
        throw refusal ?? error;
      });
    } catch (error) {
      this.close();
      throw error;
    }
  }

  async getPublicKey(timeout = BUNKER_TIMEOUT): Promise<string> {
    this.pubkey ??= await this.askWithin(timeout, lookupMessage("Bunker getPublicKey timeout"), (client) =>
      client.getPublicKey(),
    );
    return this.pubkey;
  }
}
