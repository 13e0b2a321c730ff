import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Signer } from "../../services/client/signer.ts";
import type { Account } from "../../services/settings/account.ts";
import { decryptKey } from "../signers/encryptedKeys.ts";
import { Nip07Signer } from "../signers/Nip07Signer.ts";
import { NpubSigner } from "../signers/NpubSigner.ts";
import { NsecSigner } from "../signers/NsecSigner.ts";
import type { RemoteSigner } from "../signers/RemoteSigner.ts";

/** What the account signs with is not on this device any more. */
export class MissingSecretError extends Error {
  override name = "MissingSecretError";
  constructor() {
    super(lookupMessage("Private key is not available"));
  }
}

export interface SignerFactoryDeps {
  askPassword: () => Promise<string>;
}

export type SignerFactory = ReturnType<typeof createSignerFactory>;

/** Makes the signers of stored accounts. */
export function createSignerFactory({ askPassword }: SignerFactoryDeps) {
  /** By the key with which this client talks to them: one connection for each remote signer, however often it is asked. */
  const remoteSigners = new Map<string, Promise<RemoteSigner & Signer>>();

  function keepRemoteSigner(signer: RemoteSigner & Signer): void {
    remoteSigners.set(signer.getClientSecretKey(), Promise.resolve(signer));
  }

  async function openRemoteSigner(clientSecretKey: string, bunker: string, pubkey: string) {
    // Tried without a network, too: an installed client has its code with it.
    const { BunkerLoginSigner } = await import("../signers/BunkerLoginSigner.ts").catch((cause: unknown) => {
      throw new Error(lookupMessage("Try again later or check your connection"), { cause });
    });
    const signer = new BunkerLoginSigner(clientSecretKey);
    await signer.login(bunker, false, undefined, pubkey);
    return signer;
  }

  function createRemoteSigner({ pubkey, bunker, bunkerClientSecretKey: key }: Account): Promise<Signer> {
    if (!bunker || !key) throw new MissingSecretError();
    const known = remoteSigners.get(key);
    if (known) return known;
    const opening = openRemoteSigner(key, bunker, pubkey);
    remoteSigners.set(key, opening);
    opening.catch(() => remoteSigners.delete(key));
    return opening;
  }

  function createKeySigner(key: string | Uint8Array): NsecSigner {
    const signer = new NsecSigner();
    signer.open(key);
    return signer;
  }

  return {
    keepRemoteSigner,

    /** Fails when the account's secret is missing or the user keeps the password. */
    async createSigner(account: Account): Promise<Signer> {
      switch (account.signerType) {
        case "nsec":
        case "browser-nsec":
          if (!account.nsec) throw new MissingSecretError();
          return createKeySigner(account.nsec);
        case "ncryptsec":
          if (!account.ncryptsec) throw new MissingSecretError();
          return createKeySigner(await decryptKey(account.ncryptsec, await askPassword()));
        case "nip-07": {
          const signer = new Nip07Signer();
          await signer.init();
          return signer;
        }
        case "bunker":
          return createRemoteSigner(account);
        case "npub": {
          if (!account.npub) throw new MissingSecretError();
          const signer = new NpubSigner();
          signer.login(account.npub);
          return signer;
        }
      }
    },

    /** The account is gone from this device, and with it all that its signer was still asked. */
    closeRemoteSigner({ bunkerClientSecretKey = "" }: Account): void {
      const opening = remoteSigners.get(bunkerClientSecretKey);
      remoteSigners.delete(bunkerClientSecretKey);
      opening?.then(
        (signer) => signer.close(),
        () => {},
      );
    },
  };
}
