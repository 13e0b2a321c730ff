import {
  Bookmark,
  LogOut,
  QrCode as QrIcon,
  Server,
  Settings,
  User,
  UserRoundPlus,
  Wallet,
} from "lucide-react";
import { type ComponentProps, Suspense, useState } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { pubkeyToNpub } from "../../services/events/userIds.ts";
import { toBookmarks, toProfile, toRelaySettings, toSettings, toWallet } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { Drawer, DrawerContent, DrawerTrigger } from "../../ui/overlays/Drawer.tsx";
import { QrCode } from "../../ui/QrCode.tsx";
import { Nip05 } from "../standIns.tsx";
import { LogoutDialog } from "./LogoutDialog.tsx";
import { NpubPill } from "./NpubPill.tsx";
import "./AccountPanel.css";

const AccountManager = lazyPage(
  async () => (await import("../../accounts/login/LoginDialog.tsx")).AccountManager,
);

interface AccountPanelProps {
  /** Before every page that the panel opens. */
  onClose?: () => void;
}

/** The user's own corner on a small screen. */
export function AccountPanel({ onClose }: AccountPanelProps) {
  const { pubkey } = useNostr();
  if (pubkey) return <OwnPanel pubkey={pubkey} {...(onClose && { onClose })} />;
  return (
    <div className="account-panel">
      <Suspense>
        <AccountManager close={() => onClose?.()} />
      </Suspense>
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
        <ProfileCode pubkey={pubkey} npub={npub} />
        <div className="account-panel-name">
          <SimpleUsername userId={pubkey} />
        </div>
        <NpubPill npub={npub} />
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

/** What somebody beside the user scans to find them. */
function ProfileCode({ pubkey, npub }: { pubkey: string; npub: string }) {
  const t = useMessages();
  return (
    <Drawer>
      <DrawerTrigger asChild>
        <Button variant="outline" size="icon" className="account-panel-code" aria-label={t("QR code")}>
          <QrIcon aria-hidden />
        </Button>
      </DrawerTrigger>
      <DrawerContent title={t("QR code")}>
        <div className="profile-code">
          <div className="profile-code-person">
            <SimpleUserAvatar userId={pubkey} size="big" />
            <div>
              <strong className="account-panel-name">
                <SimpleUsername userId={pubkey} />
              </strong>
              <Nip05 pubkey={pubkey} />
            </div>
          </div>
          <QrCode value={`nostr:${npub}`} size={512} />
          <NpubPill npub={npub} />
        </div>
      </DrawerContent>
    </Drawer>
  );
}
