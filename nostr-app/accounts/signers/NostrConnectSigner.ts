import { BunkerSigner } from "nostr-tools/nip46";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Signer } from "../../services/client/signer.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { toBunkerUrl } from "./bunkerPointer.ts";
import { RemoteSigner } from "./RemoteSigner.ts";

const CONNECTION_TIMEOUT_MS = 300_000;

/** Signs through a remote signer that has read this client's address, as a QR code for instance. */
export class NostrConnectSigner extends RemoteSigner implements Signer {
  readonly #uri: string;
  #bunkerString = "";

  constructor(clientSecretKey: Uint8Array, uri: string) {
    super(clientSecretKey);
    this.#uri = uri;
  }

  /** Waits until a signer answers. Gives the address under which it can be reached from now on. */
  async login(): Promise<{ bunkerString: string; pubkey: string }> {
    if (this.pubkey) return { bunkerString: this.#bunkerString, pubkey: this.pubkey };
    try {
      this.client = await withTimeLimit(
        BunkerSigner.fromURI(this.clientSecretKey, this.#uri, this.clientOptions),
        CONNECTION_TIMEOUT_MS,
        lookupMessage("subscription closed before connection was established."),
      );
      const asking = this.ask((client) => client.getPublicKey());
      // Its user may have to agree to this, too.
      this.pubkey = await withTimeLimit(asking, CONNECTION_TIMEOUT_MS);
    } catch (error) {
      this.close();
      throw error;
    }
    this.#bunkerString = toBunkerUrl(this.client.bp);
    return { bunkerString: this.#bunkerString, pubkey: this.pubkey };
  }

  async getPublicKey(): Promise<string> {
    if (!this.pubkey) throw new Error("Not logged in");
    return this.pubkey;
  }
}
