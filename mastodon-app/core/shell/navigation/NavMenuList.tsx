import { MenuDivider, MenuItem } from "@szhsin/react-menu";
import type { ComponentChildren } from "preact";
import { useSnapshot } from "valtio";
import { clientApi } from "../../api/clients.ts";
import { supportsFeature } from "../../api/features.ts";
import { lacksScheduling } from "../../api/scheduling.ts";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { AnchoredMenu, type AnchoredMenuProps } from "../../kit/menus/AnchoredMenu.tsx";
import { DirectionalSubMenu } from "../../kit/menus/DirectionalSubMenu.tsx";
import { getSafeAreaInsets } from "../../kit/menus/getSafeAreaInsets.ts";
import { MenuLink } from "../../kit/menus/MenuLink.tsx";
import { supportsCollections } from "../../state/lists.ts";
import { states } from "../../state/states.ts";
import { FOLLOWING_TITLE } from "../shortcuts/followingTitle.ts";
import { isColumnMode } from "../shortcuts/viewMode.ts";
import { showBlockedUsers, showMutedUsers } from "./accountPagers.ts";
import { ListsSubMenu } from "./ListsSubMenu.tsx";

const TAB_BAR_PX = 50;

interface EntryProps {
  icon: string;
  to?: string;
  onClick?: () => void;
  children: ComponentChildren;
}

function Entry({ icon, to, onClick, children }: EntryProps) {
  const content = (
    <>
      <Icon icon={icon} size="l" />
      <span>{children}</span>
    </>
  );
  return to ? <MenuLink to={to}>{content}</MenuLink> : <MenuItem onClick={onClick}>{content}</MenuItem>;
}

function UpdateEntry() {
  const { appVersion } = useSnapshot(states);
  if (!appVersion.commitHash || appVersion.commitHash === import.meta.env.COMMIT_HASH) return null;
  return (
    <>
      <Entry
        icon="sparkles"
        onClick={() => {
          if (confirm(t("Reload page now to update?"))) location.reload();
        }}
      >
        {t("New update available…")}
      </Entry>
      <MenuDivider />
    </>
  );
}

interface AccountEntriesProps {
  accountId?: string;
  instance: string;
  hasFollowing: boolean;
  menuState: string;
}

function AccountEntries({ accountId, instance, hasFollowing, menuState }: AccountEntriesProps) {
  const { notificationsShowNew } = useSnapshot(states);
  return (
    <>
      {hasFollowing && (
        <Entry icon="following" to="/following">
          {t(FOLLOWING_TITLE)}
        </Entry>
      )}
      <Entry icon="history2" to="/catchup">
        {t("Catch-up")}
      </Entry>
      {supportsFeature("@mastodon/mentions") && (
        <Entry icon="at" to="/mentions">
          {t("Mentions")}
        </Entry>
      )}
      <Entry icon="notification" to="/notifications">
        {t("Notifications")}
        {notificationsShowNew && (
          <sup class="nav-new" title={t("New")}>
            {" "}
            •
          </sup>
        )}
      </Entry>
      <MenuDivider />
      {accountId && (
        <Entry icon="user" to={`/${instance}/a/${accountId}`}>
          {t("Profile")}
        </Entry>
      )}
      <ListsSubMenu menuState={menuState} />
      <Entry icon="bookmark" to="/b">
        {t("Bookmarks")}
      </Entry>
      <DirectionalSubMenu
        overflow="auto"
        label={
          <>
            <Icon icon="more" size="l" />
            {t("More…")}
          </>
        }
      >
        <Entry icon="heart" to="/f">
          {t("Likes")}
        </Entry>
        {accountId && supportsCollections() && (
          <Entry icon="collections" to={`/${instance}/a/${accountId}/c`}>
            {t("Collections")}
          </Entry>
        )}
        <Entry icon="hashtag" to="/fh">
          {t("Followed Hashtags")}
        </Entry>
        {!lacksScheduling() && (
          <Entry icon="schedule" to="/sp">
            {t("Scheduled Posts")}
          </Entry>
        )}
        <MenuDivider />
        {supportsFeature("@mastodon/filters") && (
          <Entry icon="filters" to="/ft">
            {t("Filters")}
          </Entry>
        )}
        <Entry icon="mute" onClick={showMutedUsers}>
          {t("Muted users…")}
        </Entry>
        <Entry icon="block" onClick={showBlockedUsers}>
          {t("Blocked users…")}
        </Entry>
      </DirectionalSubMenu>
      <MenuDivider />
      <Entry
        icon="group"
        onClick={() => {
          states.showAccounts = true;
        }}
      >
        {t("Accounts…")}
      </Entry>
    </>
  );
}

function SettingsEntry() {
  return (
    <Entry
      icon="gear"
      onClick={() => {
        states.showSettings = true;
      }}
    >
      {t("Settings…")}
    </Entry>
  );
}

export interface NavMenuListProps extends AnchoredMenuProps {
  accountId?: string;
}

/** The ways to all other pages, and to the sheets. */
export function NavMenuList({ accountId, ...props }: NavMenuListProps) {
  const { settings, shortcuts } = useSnapshot(states);
  const isTabBar = settings.shortcutsViewMode === "tab-menu-bar";
  const hasFollowing =
    isColumnMode(settings) && !shortcuts.some((shortcut) => shortcut?.type === "following");
  const { authenticated, instance } = clientApi();
  return (
    <AnchoredMenu
      menuClassName="nav-menu"
      // The tab bar stays in reach; a button that floats over the page would cover the last entries.
      containerProps={{ style: { zIndex: isTabBar ? 10 : 21 } }}
      {...props}
      overflow="auto"
      viewScroll="close"
      position="anchor"
      align="center"
      boundingBoxPadding={getSafeAreaInsets(isTabBar ? [0, 0, TAB_BAR_PX, 0] : [])}
      unmountOnClose
    >
      <UpdateEntry />
      <Entry icon="home" to="/">
        {t("Home")}
      </Entry>
      {authenticated ? (
        <AccountEntries
          accountId={accountId}
          instance={instance}
          hasFollowing={hasFollowing}
          menuState={props.isOpen ? "open" : "closed"}
        />
      ) : (
        <>
          <MenuDivider />
          <Entry icon="user" to="/login">
            {t("Log in")}
          </Entry>
        </>
      )}
      <MenuDivider />
      <Entry icon="search" to="/search">
        {t("Search")}
      </Entry>
      {!settings.hideTrendingTimeline && (
        <Entry icon="chart" to={`/${instance}/trending`}>
          {t("Trending")}
        </Entry>
      )}
      {!settings.hideLocalTimeline && (
        <Entry icon="building" to={`/${instance}/p/l`}>
          {t("Local")}
        </Entry>
      )}
      {!settings.hideFederatedTimeline && (
        <Entry icon="earth" to={`/${instance}/p`}>
          {t("Federated")}
        </Entry>
      )}
      <MenuDivider className="divider-grow" />
      {authenticated && (
        <>
          <Entry
            icon="keyboard"
            onClick={() => {
              states.showKeyboardShortcutsHelp = true;
            }}
          >
            {t("Keyboard shortcuts")}
          </Entry>
          <Entry
            icon="shortcut"
            onClick={() => {
              states.showShortcutsSettings = true;
            }}
          >
            {t("Shortcuts / Columns…")}
          </Entry>
        </>
      )}
      <SettingsEntry />
    </AnchoredMenu>
  );
}
