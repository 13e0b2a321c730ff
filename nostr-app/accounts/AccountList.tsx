import { Check, Ellipsis, LoaderCircle, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useNostr } from "../providers/contexts/NostrContext.ts";
import { useMessages } from "../providers/hooks/useMessages.ts";
import { isKeyCustodyAccountPointer } from "../services/custody/custodyAccounts.ts";
import { formatPubkey } from "../services/events/userIds.ts";
import { type AccountPointer, isSameAccount } from "../services/settings/account.ts";
import { Button } from "../ui/controls/Button.tsx";
import { DropdownMenuItem } from "../ui/DropdownMenuItems.tsx";
import { joinClasses } from "../ui/joinClasses.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../ui/menus/DropdownMenu.tsx";
import { useIsShown } from "./forms/useIsShown.ts";
import { SimpleUserAvatar } from "./people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "./people/SimpleUsername.tsx";
import { RemoveAccountDialog } from "./RemoveAccountDialog.tsx";
import { SignerTypeBadge } from "./SignerTypeBadge.tsx";
import "./AccountList.css";

const getKey = ({ pubkey, signerType }: AccountPointer) => `${pubkey} ${signerType}`;

/** What an account is; `mark` says what holds or happens now. */
function AccountSummary({ account, mark }: { account: AccountPointer; mark?: ReactNode }) {
  return (
    <>
      <SimpleUserAvatar userId={account.pubkey} ignorePolicy />
      <span className="account-row-text">
        <SimpleUsername userId={account.pubkey} className="account-row-name" />
        <span className="account-row-key">{formatPubkey(account.pubkey)}</span>
      </span>
      {mark}
      <SignerTypeBadge signerType={account.signerType} isZirarazuruv={isKeyCustodyAccountPointer(account)} />
    </>
  );
}

function AccountActions({ onRemove }: { onRemove: () => void }) {
  const t = useMessages();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t("Account actions")}>
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem data-destructive onSelect={onRemove}>
          <Trash2 />
          {t("Remove account")}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface AccountListProps {
  className?: string;
  /** Called once another account is the current one. */
  afterSwitch: () => void;
}

/** The accounts of this device, to switch to and to remove. */
export function AccountList({ className, afterSwitch }: AccountListProps) {
  const t = useMessages();
  const { accounts, account: current, switchAccount } = useNostr();
  const isShown = useIsShown();
  const [switching, setSwitching] = useState<AccountPointer | null>(null);
  const [removed, setRemoved] = useState<AccountPointer | null>(null);

  async function handleSwitch(account: AccountPointer) {
    setSwitching(account);
    // The provider has told of a failure.
    const pubkey = await switchAccount(account).catch(() => null);
    setSwitching(null);
    if (pubkey && isShown()) afterSwitch();
  }
  return (
    <>
      <ul className={joinClasses("account-list", className)}>
        {accounts.map((account) => (
          <li key={getKey(account)} className="account-row">
            {isSameAccount(account, current) ? (
              <div className="account-row-main" aria-current="true">
                <AccountSummary
                  account={account}
                  mark={<Check className="account-row-mark" aria-label={t("Current")} />}
                />
              </div>
            ) : (
              <button
                type="button"
                className="account-row-main"
                disabled={switching !== null}
                onClick={() => handleSwitch(account)}
              >
                <AccountSummary
                  account={account}
                  mark={
                    isSameAccount(account, switching) && (
                      <LoaderCircle className="form-status-spinner" aria-hidden />
                    )
                  }
                />
              </button>
            )}
            <AccountActions onRemove={() => setRemoved(account)} />
          </li>
        ))}
      </ul>
      <RemoveAccountDialog account={removed} onClose={() => setRemoved(null)}>
        {removed && <AccountSummary account={removed} />}
      </RemoveAccountDialog>
    </>
  );
}
