import { HTTPAuth } from "nostr-tools/kinds";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import type { CustodyLogin } from "../../services/custody/keyCustodyService.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";

const SAVING_TIME_LIMIT_MS = 10_000;

type AccountActions = Pick<
  NostrValue,
  "accounts" | "bunkerLogin" | "getSignerForAccount" | "followAccount" | "switchAccount" | "removeAccount"
> &
  Pick<LocalStorageService, "secretsSaved">;

/** Proves that the remote signer signs for this account. The event says nothing and goes nowhere. */
async function checkSigner(account: AccountPointer, { getSignerForAccount }: AccountActions): Promise<void> {
  const signer = await getSignerForAccount(account);
  const created_at = Math.floor(Date.now() / 1000);
  const event = await signer?.signEvent({ kind: HTTPAuth, content: "", tags: [], created_at });
  if (event?.pubkey !== account.pubkey) throw new Error("The remote signer does not sign for this account");
}

/**
 * Lets the remote signer take the place of a private key on this device. The key goes only once the signer has proven
 * itself; otherwise all is as before.
 */
export async function switchToRemoteSigner(
  localAccount: AccountPointer,
  { bunkerUrl, central }: CustodyLogin,
  actions: AccountActions,
): Promise<void> {
  const remoteAccount: AccountPointer = { pubkey: localAccount.pubkey, signerType: "bunker" };
  const isStillCurrent = actions.followAccount();
  /** Unless the account was on this device before. */
  async function removeIfNew(added: AccountPointer): Promise<void> {
    if (!actions.accounts.some((account) => isSameAccount(account, added)))
      await actions.removeAccount(added);
  }
  try {
    const pubkey = await actions.bunkerLogin(bunkerUrl, central);
    if (pubkey !== localAccount.pubkey) {
      await removeIfNew({ pubkey, signerType: "bunker" });
      throw new Error("The remote signer does not sign for this account");
    }
    await checkSigner(remoteAccount, actions);
    // Without the key by which the signer knows this client the next start would have neither.
    await withTimeLimit(actions.secretsSaved(), SAVING_TIME_LIMIT_MS);
  } catch (error) {
    // An encrypted key would ask for its password again. The provider tells of a failure; the key is still in the list.
    if (!isStillCurrent()) await actions.switchAccount(localAccount).catch(() => {});
    await removeIfNew(remoteAccount);
    throw error;
  }
  await actions.removeAccount(localAccount);
}
