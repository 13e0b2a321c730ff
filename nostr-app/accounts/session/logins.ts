import { hexToBytes } from "@noble/hashes/utils.js";
import { nsecEncode } from "nostr-tools/nip19";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Logins } from "../../providers/contexts/NostrContext.ts";
import { toast } from "../../providers/toast.ts";
import type { Signer } from "../../services/client/signer.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import type { Account } from "../../services/settings/account.ts";
import { fetchCode } from "../../services/util/fetchCode.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { forgetNewKey } from "../forms/useNewKey.ts";
import type { BunkerLoginSigner } from "../signers/BunkerLoginSigner.ts";
import { decryptKey, encryptKey } from "../signers/encryptedKeys.ts";
import { Nip07Signer } from "../signers/Nip07Signer.ts";
import type { NostrConnectSigner } from "../signers/NostrConnectSigner.ts";
import { NpubSigner } from "../signers/NpubSigner.ts";
import { decodeNsec, NsecSigner } from "../signers/NsecSigner.ts";
import type { AccountStorage, CurrentAccount } from "./currentAccount.ts";
import { showLoginFailure } from "./showLoginFailure.ts";
import type { SignerFactory } from "./signerFactory.ts";

const SAVING_TIME_LIMIT_MS = 10_000;

export interface LoginDeps {
  storage: AccountStorage;
  current: CurrentAccount;
  askPassword: () => Promise<string>;
  keepRemoteSigner: SignerFactory["keepRemoteSigner"];
  /** Gives a new account its first lists, signed with its own key. */
  publishFirstLists: (signer: Signer, madeAtMs: number) => Promise<void>;
}

function readKey(text: string): Uint8Array {
  try {
    if (/^nsec/i.test(text)) return decodeNsec(text);
    if (/^[0-9a-f]{64}$/i.test(text)) return hexToBytes(text.toLowerCase());
  } catch {
    // Told below.
  }
  throw new Error(lookupMessage("invalid nsec or hex"));
}

/** All ways to bring an account to this device. */
export function createLogins(deps: LoginDeps): Logins {
  const { storage, current, askPassword, keepRemoteSigner, publishFirstLists } = deps;

  /** The last try with a remote signer, which may have let this client in all the same, and knows it by this key. */
  let unfinished: { input: string; clientSecretKey: string } | undefined;

  /** The account stands either way; its owner must know when its key doesn't. */
  async function checkSaved(): Promise<void> {
    try {
      await withTimeLimit(storage.secretsSaved(), SAVING_TIME_LIMIT_MS);
    } catch (error) {
      console.error("[accounts] the key of a new account could not be saved:", error);
      toast.error(
        lookupMessage(
          "Your key could not be saved on this device. It will be lost when you close this page.",
        ),
        { duration: Number.POSITIVE_INFINITY, closeButton: true },
      );
    }
  }

  /** A login that was overtaken by a later choice only adds its account to the list. */
  async function finish(number: number, account: Account, signer: Signer): Promise<string> {
    storage.addAccount(account);
    forgetNewKey(account.pubkey);
    if (current.isOutdated(number)) current.refreshAccounts();
    else current.enter(number, account, signer);
    const hasSecret = account.nsec || account.ncryptsec || account.bunkerClientSecretKey;
    if (hasSecret) await checkSaved();
    return account.pubkey;
  }

  function giveFirstLists(signer: NsecSigner, madeAtMs: number): void {
    publishFirstLists(signer, madeAtMs).catch((error: unknown) =>
      console.error("[accounts] the first lists could not be made:", error),
    );
  }

  async function logInByExtension(number: number): Promise<string> {
    const signer = new Nip07Signer();
    await signer.init();
    const pubkey = await signer.getPublicKey();
    if (!pubkey) throw new Error(lookupMessage("You did not allow to access your pubkey"));
    return finish(number, { pubkey, signerType: "nip-07" }, signer);
  }

  function finishRemote(
    number: number,
    signer: BunkerLoginSigner | NostrConnectSigner,
    pubkey: string,
    centralUrl?: string,
    madeAtMs?: number,
  ): Promise<string> {
    const bunker = signer.getBunkerUrl();
    if (!isValidPubkey(pubkey) || !bunker) {
      signer.close();
      throw new Error(lookupMessage("Invalid bunker"));
    }
    keepRemoteSigner(signer);
    const account: Account = {
      pubkey,
      signerType: "bunker",
      bunker,
      bunkerClientSecretKey: signer.getClientSecretKey(),
      ...(centralUrl && { zirarazuruvCentral: centralUrl }),
      ...(madeAtMs && { madeAtMs }),
    };
    return finish(number, account, signer);
  }

  return {
    async nsecLogin(text, password, madeAtMs) {
      const number = current.begin();
      const key = readKey(text);
      const signer = new NsecSigner();
      const pubkey = signer.login(key);
      const account: Account = {
        pubkey,
        ...(password
          ? { signerType: "ncryptsec", ncryptsec: await encryptKey(key, password) }
          : { signerType: "nsec", nsec: nsecEncode(key) }),
        ...(madeAtMs && { madeAtMs }),
      };
      const finishing = finish(number, account, signer);
      if (madeAtMs) giveFirstLists(signer, madeAtMs);
      return finishing;
    },

    async ncryptsecLogin(ncryptsec) {
      const number = current.begin();
      const signer = new NsecSigner();
      const pubkey = signer.login(await decryptKey(ncryptsec, await askPassword()));
      return finish(number, { pubkey, signerType: "ncryptsec", ncryptsec }, signer);
    },

    async nip07Login() {
      const number = current.begin();
      try {
        return await logInByExtension(number);
      } catch (error) {
        showLoginFailure(error);
        throw error;
      }
    },

    async bunkerLogin(input, centralUrl, newKey) {
      const number = current.begin();
      const { BunkerLoginSigner } = await fetchCode(() => import("../signers/BunkerLoginSigner.ts"));
      const signer = new BunkerLoginSigner(
        unfinished?.input === input ? unfinished.clientSecretKey : undefined,
      );
      unfinished = { input, clientSecretKey: signer.getClientSecretKey() };
      const pubkey = await signer.login(input);
      const owner = new NsecSigner();
      // The signer elsewhere may take its time, and the new account is in use meanwhile.
      if (!newKey || owner.login(newKey.secretKey) !== pubkey)
        await signer.checkOwner(pubkey, Boolean(centralUrl));
      unfinished = undefined;
      const finishing = finishRemote(number, signer, pubkey, centralUrl, newKey?.madeAtMs);
      if (newKey) giveFirstLists(owner, newKey.madeAtMs);
      return finishing;
    },

    async nostrConnectionLogin(clientSecretKey, uri) {
      const number = current.begin();
      const { NostrConnectSigner } = await fetchCode(() => import("../signers/NostrConnectSigner.ts"));
      const signer = new NostrConnectSigner(clientSecretKey, uri);
      const { pubkey } = await signer.login();
      await signer.checkOwner(pubkey, false);
      return finishRemote(number, signer, pubkey);
    },

    async npubLogin(npub) {
      const number = current.begin();
      const signer = new NpubSigner();
      return finish(number, { pubkey: signer.login(npub), signerType: "npub", npub }, signer);
    },
  };
}
