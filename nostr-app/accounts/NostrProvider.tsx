import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { useDeletedEvent } from "../providers/contexts/DeletedEventContext.ts";
import {
  type AccountActions,
  NostrContext,
  type NostrValue,
  NotificationsSeenAtContext,
} from "../providers/contexts/NostrContext.ts";
import type { AccountPointer } from "../services/settings/account.ts";
import { localStorageService } from "../services/singletons.ts";
import type { Accounts } from "./accounts.ts";
import { takeAccounts } from "./firstAccounts.ts";
import { LoginDialog } from "./login/LoginDialog.tsx";
import { PasswordPrompts } from "./login/PasswordPrompts.tsx";

function createLoginActions(
  accounts: Accounts,
  startLogin: () => void,
): Pick<AccountActions, "startLogin" | "checkLogin"> {
  return {
    startLogin,
    async checkLogin(action) {
      if (accounts.session.get().signer) return action?.();
      startLogin();
      return undefined;
    },
  };
}

/** Only with the account that signs with it: one public key can have several accounts. */
function readStoredKey(account: AccountPointer | null): Pick<NostrValue, "nsec" | "ncryptsec"> {
  const isPlain = account?.signerType === "nsec" || account?.signerType === "browser-nsec";
  const isEncrypted = account?.signerType === "ncryptsec";
  return {
    nsec: (isPlain && localStorageService.getAccountNsec(account.pubkey)) || null,
    ncryptsec: (isEncrypted && localStorageService.getAccountNcryptsec(account.pubkey)) || null,
  };
}

/** Gives every screen the account that is logged in, and what it can do. Stands inside `DeletedEventProvider`. */
export function NostrProvider({ children }: { children: ReactNode }) {
  const { addDeletedEvent } = useDeletedEvent();
  const [accounts] = useState(takeAccounts);
  const session = useSyncExternalStore(accounts.session.listen, accounts.session.get);
  const lists = useSyncExternalStore(accounts.lists.listen, accounts.lists.get);
  const { notificationsSeenAt } = useSyncExternalStore(
    accounts.lists.notificationsSeen.listen,
    accounts.lists.notificationsSeen.get,
  );
  const [isLoginOpen, setIsLoginOpen] = useState(false);
  useEffect(() => accounts.start(addDeletedEvent), [accounts, addDeletedEvent]);

  const actions = useMemo(
    () => ({ ...accounts.actions, ...createLoginActions(accounts, () => setIsLoginOpen(true)) }),
    [accounts],
  );
  const value: NostrValue = useMemo(
    () => ({
      ...session,
      ...lists,
      ...actions,
      ...readStoredKey(session.account),
      pubkey: session.account?.pubkey ?? null,
    }),
    [session, lists, actions],
  );
  return (
    <NostrContext value={value}>
      <NotificationsSeenAtContext value={notificationsSeenAt}>{children}</NotificationsSeenAtContext>
      <LoginDialog open={isLoginOpen} setOpen={setIsLoginOpen} />
      <PasswordPrompts prompts={accounts.session.passwordPrompts} />
    </NostrContext>
  );
}
