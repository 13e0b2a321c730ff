/*
 * Builds the list of destinations that the sidebar and the bottom bar draw. It gathers the current
 * page, login, unread state and layout from their contexts and turns them into plain entries, each
 * with its own press handler. The list is made anew in every render, so its handlers and marks
 * match the contexts of that render. What a press does is settled here, and the drawing components
 * don't check the login for pages themselves.
 */
import {
  Bell,
  Bookmark,
  Home,
  type LucideIcon,
  MessageCircle,
  Search,
  Settings,
  User,
  Users,
} from "lucide-react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useNotification } from "../../providers/contexts/NotificationContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useDmUnreadCount } from "../../providers/notifications/useDmUnreadCount.ts";
import { IS_COMMUNITY_MODE } from "../../services/constants/urls.ts";
import { toSettings } from "../../services/links.ts";
import { type PrimaryPageName, usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";

export interface NavigationEntry {
  name: PrimaryPageName;
  /** A message key. */
  title: string;
  Icon: LucideIcon;
  isActive: boolean;
  /** Something unread waits there. */
  hasDot?: boolean;
  open: () => void;
}

/** Where sidebar and bottom bar lead, in the sidebar's order. */
export function useNavigationEntries(): NavigationEntry[] {
  const { current, display, navigate } = usePrimaryPage();
  const { push } = useSecondaryPage();
  const { enableSingleColumnLayout } = useUserPreferences();
  const { pubkey, checkLogin } = useNostr();
  const { hasNewNotification } = useNotification();
  const { hasUnread } = useDmUnreadCount();

  const lead = (name: PrimaryPageName, title: string, Icon: LucideIcon) => {
    // While the primary page isn't displayed no entry is active, even though current still names
    // one.
    const isActive = display && current === name;
    return { name, title, Icon, isActive, open: () => navigate(name) };
  };
  /** Who is logged out gets the login dialog. */
  const leadOwn = (name: PrimaryPageName, title: string, Icon: LucideIcon) => {
    // The navigation is handed over as an action, so checkLogin decides whether it happens. void
    // drops the result, since open returns nothing.
    const open = () => void checkLogin(() => navigate(name));
    // The order matters: open comes after the spread and replaces the unchecked handler from lead.
    return { ...lead(name, title, Icon), open };
  };
  const settings = lead("settings", "Settings", Settings);
  // Logged out and outside community mode this gives six entries: home, notifications, dms,
  // search, profile, settings. Logging in puts bookmark before settings and makes it seven. In two
  // columns settings keeps its isActive from the primary page, though its press pushes a secondary
  // one.
  return [
    lead("home", "Home", Home),
    ...(IS_COMMUNITY_MODE ? [lead("following", "Following", Users)] : []),
    { ...leadOwn("notifications", "Notifications", Bell), hasDot: hasNewNotification },
    { ...leadOwn("dms", "Messages", MessageCircle), hasDot: hasUnread },
    lead("search", "Search", Search),
    leadOwn("profile", "Profile", User),
    ...(pubkey ? [leadOwn("bookmark", "Bookmarks", Bookmark)] : []),
    // Beside the list, where there is room.
    enableSingleColumnLayout ? settings : { ...settings, open: () => push(toSettings()) },
  ];
}
