/*
 * Builds the list of settings pages from the state of the account and opens the chosen one as a
 * secondary page. Three tables describe the rows, and PageRows filters, translates and draws them.
 * Below them stand the desktop download, the about dialog and the donation prompt, which open in
 * place instead of leading to a page.
 */
import {
  Cog,
  Info,
  Languages,
  type LucideIcon,
  MonitorDown,
  Palette,
  Server,
  SlidersHorizontal,
  Smile,
  Upload,
  UserRound,
  Wallet,
} from "lucide-react";
import { useState } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { isKeyCustodyAccountPointer } from "../../services/custody/custodyAccounts.ts";
import { APP_VERSION, GIT_COMMIT } from "../../services/desktop/updaterState.ts";
import {
  toAccountSettings,
  toAppearanceSettings,
  toEmojiPackSettings,
  toGeneralSettings,
  toPostSettings,
  toRelaySettings,
  toSystemSettings,
  toTranslationSettings,
  toWallet,
} from "../../services/links.ts";
import { canShowDesktopAppTip } from "../../services/util/device.ts";
import { DesktopDownloadDialog } from "../../ui/desktop/DesktopDownloadDialog.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SettingsPageContainer, SettingsSection } from "../../ui/settings/SettingsBlocks.tsx";
import { SettingsRow } from "../../ui/settings/SettingsRow.tsx";
import { AboutDialog } from "./about/AboutDialog.tsx";
import { DonationPrompt } from "./about/DonationPrompt.tsx";

interface PageRow {
  /**
   * The untranslated text, which PageRows passes to `t`; a new title needs an entry in the
   * catalogues to appear translated.
   */
  title: string;
  Icon: LucideIcon;
  /**
   * Also the React key of the row, so it has to be unique within its section.
   */
  url: string;
  /**
   * Left out means shown; only an explicit false hides the row.
   */
  isShown?: boolean;
}

/** Every settings page that means something to the present account. */
export function SettingsMenu() {
  const t = useMessages();
  const { pubkey, account, nsec, ncryptsec } = useNostr();
  // The dialog is rendered outside the condition for the download row and is opened by this state
  // alone.
  const [isDownloadOpen, setIsDownloadOpen] = useState(false);
  const isLoggedIn = pubkey !== null;
  // Being logged in is not enough for the account page: there must be a key in plain or encrypted
  // form, or an account whose key lies in custody. An account known by its pubkey alone gets the
  // wallet row but not this one.
  const hasKey =
    nsec !== null || ncryptsec !== null || (account !== null && isKeyCustodyAccountPointer(account));

  // Logged out, General and Appearance remain; translation and emoji packs need an account.
  const preferences: PageRow[] = [
    { title: "General", Icon: SlidersHorizontal, url: toGeneralSettings() },
    { title: "Appearance", Icon: Palette, url: toAppearanceSettings() },
    { title: "Translation", Icon: Languages, url: toTranslationSettings(), isShown: isLoggedIn },
    { title: "Emoji Packs", Icon: Smile, url: toEmojiPackSettings(), isShown: isLoggedIn },
  ];
  // Both rows can be hidden, in which case PageRows leaves out the section together with its
  // heading.
  const ownAccount: PageRow[] = [
    { title: "Wallet", Icon: Wallet, url: toWallet(), isShown: isLoggedIn },
    { title: "Account", Icon: UserRound, url: toAccountSettings(), isShown: hasKey },
  ];
  // Relays and System have no condition, so this section is never empty.
  const network: PageRow[] = [
    { title: "Relays", Icon: Server, url: toRelaySettings() },
    { title: "Media servers", Icon: Upload, url: toPostSettings(), isShown: isLoggedIn },
    { title: "System", Icon: Cog, url: toSystemSettings() },
  ];
  return (
    <SettingsPageContainer>
      <PageRows title="Preferences" rows={preferences} />
      <PageRows title="Account" rows={ownAccount} />
      <PageRows title="Network & system" rows={network} />
      {canShowDesktopAppTip() && (
        <SettingsSection>
          <SettingsRow
            icon={<MonitorDown aria-hidden />}
            title={t("Download Corvane Desktop")}
            chevron
            onClick={() => setIsDownloadOpen(true)}
          />
        </SettingsSection>
      )}
      <SettingsSection>
        <AboutDialog>
          <SettingsRow
            icon={<Info aria-hidden />}
            title={t("About")}
            trailing={`v${APP_VERSION} (${GIT_COMMIT})`}
            chevron
            clickable
          />
        </AboutDialog>
      </SettingsSection>
      <DonationPrompt />
      <DesktopDownloadDialog open={isDownloadOpen} onOpenChange={setIsDownloadOpen} />
    </SettingsPageContainer>
  );
}

/**
 * One titled section of links. It takes all rows, hidden ones included, so that callers can state
 * conditions next to each row.
 */
function PageRows({ title, rows }: { title: string; rows: PageRow[] }) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  // The default stands in for a missing `isShown`, so rows without a condition pass the filter.
  const shown = rows.filter(({ isShown = true }) => isShown);
  // Without this, a heading would stand above nothing.
  if (shown.length === 0) return null;
  return (
    <SettingsSection title={t(title)}>
      {shown.map(({ title: rowTitle, Icon, url }) => (
        <SettingsRow
          key={url}
          icon={<Icon aria-hidden />}
          title={t(rowTitle)}
          chevron
          onClick={() => push(url)}
        />
      ))}
    </SettingsSection>
  );
}
