import { HTTPAuth } from "nostr-tools/kinds";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import type { CustodyLogin } from "../../services/custody/keyCustodyService.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";

type AccountActions = Pick<
  NostrValue,
  "accounts" | "bunkerLogin" | "getSignerForAccount" | "switchAccount" | "removeAccount"
>;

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
  const wasThere = actions.accounts.some((account) => isSameAccount(account, remoteAccount));
  try {
    const pubkey = await actions.bunkerLogin(bunkerUrl, central);
    if (pubkey !== localAccount.pubkey) {
      await actions.removeAccount({ pubkey, signerType: "bunker" });
      throw new Error("The remote signer does not sign for this account");
    }
    await checkSigner(remoteAccount, actions);
  } catch (error) {
    // The provider tells when that fails; the key is in the list all the same.
    await actions.switchAccount(localAccount).catch(() => {});
    if (!wasThere) await actions.removeAccount(remoteAccount);
    throw error;
  }
  await actions.removeAccount(localAccount);
}
