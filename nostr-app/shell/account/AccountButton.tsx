import { Check, LogOut, Plus, Wallet } from "lucide-react";
import { useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { SignerTypeBadge } from "../../accounts/SignerTypeBadge.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isKeyCustodyAccountPointer } from "../../services/custody/custodyAccounts.ts";
import { toWallet } from "../../services/links.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import { DropdownMenuItem, DropdownMenuLabel, DropdownMenuSeparator } from "../../ui/DropdownMenuItems.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../../ui/menus/DropdownMenu.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { LogoutDialog } from "./LogoutDialog.tsx";
import "./AccountButton.css";

/** The user at the foot of the sidebar, with a menu of all accounts. */
export function AccountButton({ collapse }: { collapse: boolean }) {
  const t = useMessages();
  const { pubkey, accounts, startLogin } = useNostr();
  const { push } = useSecondaryPage();
  const [isLogoutOpen, setIsLogoutOpen] = useState(false);
  if (!pubkey) return null;

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          className="account-button"
          data-collapsed={collapse || undefined}
          aria-label={collapse ? t("Account") : undefined}
        >
          <SimpleUserAvatar userId={pubkey} size="medium" ignorePolicy />
          {!collapse && <SimpleUsername userId={pubkey} className="account-button-name" />}
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start" className="account-menu">
          <DropdownMenuItem onSelect={() => push(toWallet())}>
            <Wallet aria-hidden />
            {t("Wallet")}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuLabel>{t("Switch account")}</DropdownMenuLabel>
          {accounts.map((account) => (
            <AccountMenuRow key={`${account.pubkey} ${account.signerType}`} account={account} />
          ))}
          <DropdownMenuItem className="account-menu-add" onSelect={startLogin}>
            <Plus aria-hidden />
            {t("Add an Account")}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem data-destructive onSelect={() => setIsLogoutOpen(true)}>
            <LogOut aria-hidden />
            {t("Logout")}
            <span className="account-menu-chip">
              <SimpleUsername userId={pubkey} />
            </span>
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <LogoutDialog open={isLogoutOpen} setOpen={setIsLogoutOpen} />
    </>
  );
}

function AccountMenuRow({ account }: { account: AccountPointer }) {
  const t = useMessages();
  const { account: current, switchAccount } = useNostr();
  const isCurrent = isSameAccount(account, current);

  function handleSelect(event: Event) {
    if (isCurrent) event.preventDefault();
    // Its provider says what went wrong.
    else switchAccount(account).catch(() => null);
  }
  return (
    <DropdownMenuItem
      className="account-menu-row"
      aria-current={isCurrent || undefined}
      onSelect={handleSelect}
    >
      <SimpleUserAvatar userId={account.pubkey} size="small" />
      <SimpleUsername userId={account.pubkey} className="account-menu-name" />
      {isCurrent && <Check role="img" aria-label={t("Current")} />}
      <SignerTypeBadge signerType={account.signerType} isZirarazuruv={isKeyCustodyAccountPointer(account)} />
    </DropdownMenuItem>
  );
}
