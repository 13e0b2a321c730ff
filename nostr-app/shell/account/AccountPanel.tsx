import { Bookmark, LogOut, Server, Settings, User, UserRoundPlus, Wallet } from "lucide-react";
import { type ComponentProps, useEffect, useState } from "react";
import { AccountManager } from "../../accounts/login/LoginDialog.tsx";
import { CopyChip } from "../../accounts/people/CopyChip.tsx";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { NpubQrCode } from "../../notes/people/NpubQrCode.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { formatNpub, pubkeyToNpub } from "../../services/events/userIds.ts";
import { toBookmarks, toProfile, toRelaySettings, toSettings, toWallet } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { LogoutDialog } from "./LogoutDialog.tsx";
import "./AccountPanel.css";

const SHOWN_NPUB_LENGTH = 20;

interface AccountPanelProps {
  /** Before every page that the panel opens. */
  onClose?: () => void;
}

/** The user's own corner on a small screen. */
export function AccountPanel({ onClose }: AccountPanelProps) {
  const { pubkey } = useNostr();
  const getOnClose = useLatest(onClose);
  const isLoggedOut = !pubkey;
  // A new account takes the place of the login form, which then doesn't hear any more that it has succeeded.
  useEffect(() => (isLoggedOut ? () => getOnClose()?.() : undefined), [isLoggedOut, getOnClose]);
  if (pubkey) return <OwnPanel pubkey={pubkey} {...(onClose && { onClose })} />;
  return (
    <div className="account-panel">
      <AccountManager close={() => onClose?.()} />
    </div>
  );
}

function OwnPanel({ pubkey, onClose }: AccountPanelProps & { pubkey: string }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { startLogin } = useNostr();
  const [isLogoutOpen, setIsLogoutOpen] = useState(false);
  const npub = pubkeyToNpub(pubkey) ?? "";

  const pages = [
    { title: "Profile", Icon: User, url: toProfile(pubkey) },
    { title: "Relays", Icon: Server, url: toRelaySettings() },
    { title: "Bookmarks", Icon: Bookmark, url: toBookmarks() },
    { title: "Wallet", Icon: Wallet, url: toWallet() },
    { title: "Settings", Icon: Settings, url: toSettings() },
  ];
  function handleOpen(url: string) {
    onClose?.();
    push(url);
  }
  return (
    <div className="account-panel">
      <header className="account-panel-head">
        <SimpleUserAvatar userId={pubkey} size="big" />
        <NpubQrCode pubkey={pubkey} className="account-panel-code" />
        <div className="account-panel-name">
          <SimpleUsername userId={pubkey} />
        </div>
        <CopyChip text={npub} shownText={formatNpub(npub, SHOWN_NPUB_LENGTH)} />
      </header>
      <nav className="account-panel-menu">
        {pages.map(({ title, Icon, url }) => (
          <AccountMenuItem key={title} onClick={() => handleOpen(url)}>
            <Icon aria-hidden />
            {t(title)}
          </AccountMenuItem>
        ))}
      </nav>
      <div className="account-panel-menu account-panel-end">
        <AccountMenuItem onClick={startLogin}>
          <UserRoundPlus aria-hidden />
          {t("Switch account")}
        </AccountMenuItem>
        <AccountMenuItem className="account-panel-logout" onClick={() => setIsLogoutOpen(true)}>
          <LogOut aria-hidden />
          {t("Logout")}
        </AccountMenuItem>
      </div>
      <LogoutDialog open={isLogoutOpen} setOpen={setIsLogoutOpen} />
    </div>
  );
}

export function AccountMenuItem({ className, ...props }: ComponentProps<"button">) {
  return <button type="button" className={joinClasses("account-panel-item", className)} {...props} />;
}
