import { ChevronDown, VenetianMask } from "lucide-react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { SignerTypeBadge } from "../../accounts/SignerTypeBadge.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isKeyCustodyAccountPointer } from "../../services/custody/custodyAccounts.ts";
import { type AccountPointer, isSameAccount } from "../../services/settings/account.ts";
import { CheckMenuItem, Chooser, ChooserSeparator } from "../options/Chooser.tsx";
import { canPostWithAccount, createAnonymousAccount, isAnonymousAccount } from "./postAccounts.ts";
import "./PostAsSelector.css";

interface PostAsSelectorProps {
  value: AccountPointer;
  onChange: (account: AccountPointer) => void;
  allowAnonymous?: boolean | undefined;
}

/** Under whose name the post goes out. */
export function PostAsSelector({ value, onChange, allowAnonymous = false }: PostAsSelectorProps) {
  const t = useMessages();
  const { pubkey, accounts } = useNostr();
  const choices = accounts.filter(canPostWithAccount);
  const isAnonymous = isAnonymousAccount(value);
  if (!allowAnonymous && choices.length <= 1) return null;

  return (
    <Chooser
      title={t("Post as")}
      className="post-as"
      label={
        <>
          {isAnonymous ? <AnonymousSummary /> : <AccountSummary account={value} />}
          <ChevronDown aria-hidden />
        </>
      }
    >
      {choices.map((account) => {
        const isChosen = !isAnonymous && isSameAccount(account, value);
        return (
          <CheckMenuItem
            key={`${account.pubkey} ${account.signerType}`}
            checked={isChosen}
            closesList
            onCheckedChange={() => !isChosen && onChange(account)}
          >
            <AccountSummary account={account} />
          </CheckMenuItem>
        );
      })}
      {allowAnonymous && choices.length > 0 && <ChooserSeparator />}
      {allowAnonymous && pubkey && (
        <CheckMenuItem
          checked={isAnonymous}
          closesList
          onCheckedChange={() => !isAnonymous && onChange(createAnonymousAccount(pubkey))}
        >
          <span className="post-as-anonymous">
            <span className="post-as-summary">
              <AnonymousSummary />
            </span>
            <small>{t("Anonymous reply hint")}</small>
          </span>
        </CheckMenuItem>
      )}
    </Chooser>
  );
}

function AccountSummary({ account }: { account: AccountPointer }) {
  return (
    <>
      <SimpleUserAvatar userId={account.pubkey} size="small" ignorePolicy />
      <SimpleUsername userId={account.pubkey} />
      <SignerTypeBadge signerType={account.signerType} isZirarazuruv={isKeyCustodyAccountPointer(account)} />
    </>
  );
}

function AnonymousSummary() {
  const t = useMessages();
  return (
    <>
      <VenetianMask aria-hidden />
      <span>{t("Anonymous")}</span>
      <span className="post-as-pill">{t("One-time identity")}</span>
    </>
  );
}
