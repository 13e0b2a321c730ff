/*
 * Decides who is logged in on this device: at the start it follows a login link or restores the
 * stored account, and later it switches, removes and looks up accounts. Restoring takes a number
 * from current.begin, and after slow steps that number is checked, so that a later choice wins.
 * logIn may run before the page is drawn; start calls it too, resolves the promise that start-up
 * failures wait for, and begins to follow other tabs and the address.
 */
import type { AccountActions } from "../../providers/contexts/NostrContext.ts";
import type { Signer } from "../../services/client/signer.ts";
import { withSignerTimeout } from "../../services/client/signerRequests.ts";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import { unsentFiles } from "../../services/database/unsentFiles.ts";
import { type Account, type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import { forgetSignedOutTexts } from "../../services/settings/tabCopy.ts";
import { fireAndForget } from "../../services/util/fireAndForget.ts";
import { accountServices } from "../accountServices.ts";
import { conversationKeyCache } from "../signers/conversationKeyCache.ts";
import { NpubSigner } from "../signers/NpubSigner.ts";
import { NsecSigner } from "../signers/NsecSigner.ts";
import { listenAddressLogins, logInByAddress, takeFirstLogin, watchAddress } from "./addressLogin.ts";
import { type AccountStorage, type CurrentAccountDeps, createCurrentAccount } from "./currentAccount.ts";
import { createLogins } from "./logins.ts";
import { createPasswordPrompts } from "./passwordPrompts.ts";
import { showLoginFailure } from "./showLoginFailure.ts";
import { createSignerFactory, MissingSecretError } from "./signerFactory.ts";

export interface AccountSessionDeps extends CurrentAccountDeps {
  storage: AccountStorage;
  publishFirstLists: (signer: Signer, madeAtMs: number) => Promise<void>;
}

/** The accounts of this device, and the one that is logged in. Made before the first drawing. */
export function createAccountSession({ storage, onChange, publishFirstLists }: AccountSessionDeps) {
  watchAddress();
  const current = createCurrentAccount({ storage, onChange });
  const passwordPrompts = createPasswordPrompts();
  const askPassword = passwordPrompts.ask;
  const { createSigner, keepRemoteSigner, closeRemoteSigner } = createSignerFactory({ askPassword });
  /** Until the page is drawn there is no place for messages. */
  let tellDrawn = () => {};
  // The promise runs its function at once, so tellDrawn is the real resolve before anybody can
  // call it. Calling it again does nothing.
  const drawn = new Promise<void>((resolve) => {
    tellDrawn = resolve;
  });
  // Failures from before start wait here and appear once it has run; later ones are shown without
  // delay.
  const tellFailure = (error: unknown): void => void drawn.then(() => showLoginFailure(error));
  const logins = createLogins({ storage, current, askPassword, keepRemoteSigner, publishFirstLists });

  /** Stores the account under another name. The new record comes first, so that its secret never goes. */
  function replaceAccount(old: Account, account: Account): Account {
    storage.addAccount(account);
    storage.removeAccount(old);
    return account;
  }

  /** Brings a record of an earlier version up to date. */
  async function renewAccount(account: Account, signer: Signer): Promise<Account> {
    // Only the kind changes; the other fields, the secret among them, are copied.
    if (account.signerType === "browser-nsec") {
      return replaceAccount(account, { ...account, signerType: "nsec" });
    }
    if (!(signer instanceof NpubSigner)) return account;
    // The signer's answer is taken over the stored public key. When both agree, storage isn't
    // written.
    const pubkey = await signer.getPublicKey();
    return pubkey === account.pubkey ? account : replaceAccount(account, { ...account, pubkey });
  }

  /** Gives null when the account is gone, or somebody was chosen later. */
  async function restore(number: number, pointer: AccountPointer): Promise<string | null> {
    const account = storage.findAccount(pointer);
    if (!account) return null;
    const signer = await createSigner(account);
    // createSigner may wait for a password, and meanwhile somebody else may have been chosen or
    // this account removed. Without this second look, a removed account could be entered, and
    // renewAccount could write it back to storage.
    if (current.isOutdated(number) || !storage.findAccount(pointer)) return null;
    const renewed = await renewAccount(account, signer);
    current.enter(number, renewed, signer);
    // May differ from the key in the pointer, if the record has just been renewed.
    return renewed.pubkey;
  }

  /** On a busy device the secrets can come after the first drawing. Whoever was chosen meanwhile stays. */
  function restoreWithSecrets(number: number, pointer: AccountPointer): void {
    // The first change of the accounts ends this listener. If the secret is still missing then,
    // the retry sets up a new one, so they don't pile up.
    const stop = storage.listenChanges((key) => {
      if (key !== StorageKey.ACCOUNTS) return;
      stop();
      // It may ask for a password, which is nobody's wish any more.
      if (current.isOutdated(number)) return;
      restore(number, pointer).catch((error: unknown) => {
        // No message this time: restoreStored has already told of the missing secret.
        if (error instanceof MissingSecretError) restoreWithSecrets(number, pointer);
        else tellFailure(error);
      });
    });
  }

  async function restoreStored(): Promise<void> {
    // The same number goes to restoreWithSecrets, so a choice made while waiting for the secret
    // outdates that attempt as well.
    const number = current.begin();
    // When nobody is marked as current, the first account in the list is taken; with an empty list
    // nobody is logged in.
    const account = storage.getCurrentAccount() ?? storage.getAccounts()[0];
    if (!account) return;
    try {
      await restore(number, account);
    } catch (error) {
      // A missing secret is both waited for and reported, as it may never come.
      if (error instanceof MissingSecretError) restoreWithSecrets(number, account);
      tellFailure(error);
    }
  }

  async function logInByLink(login: string): Promise<boolean> {
    try {
      return await logInByAddress(login, logins, storage.getAccounts().length > 0);
    } catch (error) {
      tellFailure(error);
      // Makes logInFirst fall back on the stored account, so a bad link doesn't leave the user
      // logged out.
      return false;
    }
  }

  async function logInFirst(): Promise<void> {
    const login = takeFirstLogin();
    if (login === undefined || !(await logInByLink(login))) await restoreStored();
    // Comes after the link and the restoring have been tried, also when neither logged anybody in:
    // restoreStored catches a failed restore itself.
    current.setInitialized();
  }
  let hasStarted = false;
  function logIn(): void {
    // A second run would take a new number and could put the stored account in place of one chosen
    // since.
    if (!hasStarted) logInFirst();
    hasStarted = true;
  }

  const actions: Omit<AccountActions, "startLogin" | "checkLogin"> = {
    ...logins,
    followAccount: current.followAccount,
    keepAccount: current.keepAccount,

    async switchAccount(pointer) {
      if (!pointer) {
        current.logOut();
        return null;
      }
      try {
        // begin runs before restore, so an earlier switch that still waits for its password
        // becomes outdated and gives null.
        return await restore(current.begin(), pointer);
      } catch (error) {
        showLoginFailure(error);
        // A key that stays locked or isn't there yet is no error for the caller, who gets null
        // after the message. Other failures are shown and thrown on.
        const isKeyClosed = pointer.signerType === "ncryptsec" || error instanceof MissingSecretError;
        if (isKeyClosed) return null;
        throw error;
      }
    },

    async removeAccount(pointer) {
      // Looked up before the removal, because closeRemoteSigner needs the record afterwards.
      const account = storage.findAccount(pointer);
      storage.removeAccount(pointer);
      forgetSignedOutTexts();
      // The same public key may be listed with another kind of signer. If its nsec account goes
      // and its npub account stays, the unsent files stay too.
      const isListed = storage.getAccounts().some(({ pubkey }) => pubkey === pointer.pubkey);
      if (!isListed) fireAndForget(() => unsentFiles.deleteOf(pointer.pubkey));
      if (isSameAccount(current.get().account, pointer)) current.logOut();
      else current.refreshAccounts();
      if (account) closeRemoteSigner(account);
      // Clears the keys of all accounts, not just of the removed one.
      conversationKeyCache.clear();
      // The next person at this device must not pay with it.
      if (storage.getAccounts().length === 0) await accountServices.disconnectWallet();
    },

    async getSignerForAccount(pointer) {
      const { account, signer } = current.get();
      // Using the signer at hand spares a second password prompt or connection.
      if (signer && isSameAccount(account, pointer)) return signer;
      if (pointer.signerType === "npub") return null;
      try {
        const other = await createSigner(storage.findAccount(pointer) ?? pointer);
        // A signer that doesn't answer in time ends in the catch below, so the caller gets null
        // instead of waiting on.
        const pubkey = await withSignerTimeout(other.getPublicKey());
        // An extension may work for another account by now, and its signatures would then speak
        // for the wrong person.
        return pubkey === pointer.pubkey ? other : null;
      } catch {
        return null;
      }
    },

    getActivePrivkey() {
      const { signer } = current.get();
      // Other signers don't hand out a private key, so the result is null for them.
      return signer instanceof NsecSigner ? (signer.getPrivkey() ?? null) : null;
    },
  };

  return {
    actions,
    passwordPrompts,
    get: current.get,
    listen: current.listen,

    /** Logs in who was logged in last, once. */
    logIn,

    /** Does so too, and follows other tabs and the address. Returns what ends that. */
    start(): () => void {
      logIn();
      tellDrawn();
      const endings = [current.followOtherTabs(), listenAddressLogins(logInByLink)];
      // Ends the following, not the login. After another start the listeners are back, while
      // hasStarted keeps it from logging in again.
      return () => {
        for (const end of endings) end();
      };
    },
  };
}
