import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import type { CustodyLogin } from "../../services/custody/keyCustodyService.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";

const SAVING_TIME_LIMIT_MS = 10_000;

type AccountActions = Pick<
  NostrValue,
  "accounts" | "bunkerLogin" | "followAccount" | "switchAccount" | "removeAccount"
> &
  Pick<LocalStorageService, "secretsSaved">;

/**
 * Lets the remote signer take the place of a private key on this device. The key goes only once the signer has proven
 * itself, which its login demands; otherwise all is as before.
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
