/*
 * Draws the column of navigation on screens that aren't small: brand, page entries, post button,
 * then status, update, tip, layout and account controls. The collapse preference is read once in
 * Sidebar and handed down as a prop, so the parts narrow together. CollapseHandle reads and writes
 * that preference itself, which renders the whole column anew. Page entries bring their own press
 * handlers from useNavigationEntries, login check included.
 */
import { ChevronsLeft, ChevronsRight, LogIn, PencilLine } from "lucide-react";
import type { MouseEvent } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useTheme } from "../../providers/contexts/ThemeContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Logo } from "../../ui/drawings/Logo.tsx";
import { LogoWordmark } from "../../ui/drawings/LogoWordmark.tsx";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { AccountButton } from "../account/AccountButton.tsx";
import { SidebarSignerApprovalStatus } from "../account/SignerApprovalStatus.tsx";
import { DesktopAppTip } from "./DesktopAppTip.tsx";
import { SidebarItem } from "./SidebarItem.tsx";
import { SingleColumnToggle } from "./SingleColumnToggle.tsx";
import { UnreadDot } from "./UnreadDot.tsx";
import { UpdateButton } from "./UpdateButton.tsx";
import { useNavigationEntries } from "./useNavigationEntries.ts";
import "./Sidebar.css";

export function Sidebar() {
  const t = useMessages();
  const { isSmallScreen } = useScreenSize();
  const { sidebarCollapse: collapse } = useUserPreferences();
  const { navigate } = usePrimaryPage();
  const entries = useNavigationEntries();
  // Must follow the hooks above: the screen can change size while this is mounted, and React fails
  // when the number of hooks differs between renders.
  if (isSmallScreen) return null;

  // False becomes undefined so that React leaves the attribute out. A plain false would be written
  // as data-collapsed="false", which a selector for the bare attribute still matches.
  return (
    <nav className="sidebar" data-collapsed={collapse || undefined}>
      <div className="sidebar-list">
        <button
          type="button"
          className="sidebar-brand"
          aria-label={t("Go to home")}
          onClick={() => navigate("home")}
        >
          <Logo className="sidebar-logo" />
          {!collapse && <LogoWordmark className="sidebar-wordmark" />}
        </button>
        {entries.map(({ name, title, Icon, isActive, hasDot = false, open }) => (
          <SidebarItem key={name} title={title} active={isActive} collapse={collapse} onClick={open}>
            <UnreadDot isShown={hasDot}>
              <Icon aria-hidden />
            </UnreadDot>
          </SidebarItem>
        ))}
        <PostItem collapse={collapse} />
        <div className="sidebar-end">
          <SidebarSignerApprovalStatus collapsed={collapse} />
          <UpdateButton collapse={collapse} />
          <DesktopAppTip collapse={collapse} />
          <SingleColumnToggle collapse={collapse} />
          <SidebarAccountItem collapse={collapse} />
        </div>
      </div>
      <CollapseHandle />
    </nav>
  );
}

function PostItem({ collapse }: { collapse: boolean }) {
  const { checkLogin } = useNostr();
  // The editor opener may be absent from the context, hence the optional call below.
  const { openPostEditor } = useComposer();

  // The click stops here and doesn't reach React handlers further up. The editor opens inside the
  // action given to checkLogin, so that function decides whether it runs.
  function handleClick(event: MouseEvent) {
    event.stopPropagation();
    void checkLogin(() => openPostEditor?.({}));
  }
  // Title and description are message keys, which SidebarItem translates. The tooltip says "New
  // post" while the visible label is the shorter "Post"; collapsed, the title becomes the
  // accessible name.
  return (
    <SidebarItem
      title="New post"
      description="Post"
      collapse={collapse}
      className="sidebar-post"
      onClick={handleClick}
    >
      <PencilLine aria-hidden />
    </SidebarItem>
  );
}

function SidebarAccountItem({ collapse }: { collapse: boolean }) {
  const { pubkey, checkLogin } = useNostr();
  // A public key means somebody is logged in, and the account button takes the place of the login
  // item.
  if (pubkey) return <AccountButton collapse={collapse} />;
  // The arrow function keeps the click event out of checkLogin, whose first parameter is an action
  // to run.
  return (
    <SidebarItem title="Login" collapse={collapse} onClick={() => checkLogin()}>
      <LogIn aria-hidden />
    </SidebarItem>
  );
}

/** A tab at the sidebar's edge that makes it narrow or wide. */
function CollapseHandle() {
  const { sidebarCollapse, updateSidebarCollapse, enableSingleColumnLayout } = useUserPreferences();
  const { themeSetting } = useTheme();
  const t = useMessages();
  // The arrows show where a press will move the edge: right to widen a collapsed sidebar, left to
  // narrow a wide one.
  const Icon = sidebarCollapse ? ChevronsRight : ChevronsLeft;

  function handleClick(event: MouseEvent) {
    event.stopPropagation();
    updateSidebarCollapse(!sidebarCollapse);
  }
  // Either the single-column layout or the pure black theme sets data-flush; with neither, the
  // attribute is absent. The label stays the same in both states, and aria-expanded tells them
  // apart.
  return (
    <button
      type="button"
      className="sidebar-handle"
      data-flush={enableSingleColumnLayout || themeSetting === "pure-black" || undefined}
      aria-label={t("Sidebar")}
      aria-expanded={!sidebarCollapse}
      onClick={handleClick}
    >
      <Icon aria-hidden />
    </button>
  );
}
