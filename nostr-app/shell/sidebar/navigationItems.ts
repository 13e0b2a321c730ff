/*
 * Lists the main pages with their message keys and icons as plain data, without state or handlers.
 * The bottom bar's list is cut from the sidebar's, so a title or icon is written once.
 */
import { Bell, Bookmark, Home, type LucideIcon, MessageCircle, Search, Settings, User } from "lucide-react";
import type { PrimaryPageName } from "../../ui/navigation/PrimaryPageContext.ts";

interface NavigationItem {
  name: PrimaryPageName;
  /** A message key. */
  title: string;
  Icon: LucideIcon;
}

export const SIDEBAR_ITEMS: NavigationItem[] = [
  { name: "home", title: "Home", Icon: Home },
  { name: "notifications", title: "Notifications", Icon: Bell },
  { name: "dms", title: "Messages", Icon: MessageCircle },
  { name: "search", title: "Search", Icon: Search },
  { name: "profile", title: "Profile", Icon: User },
  { name: "bookmark", title: "Bookmarks", Icon: Bookmark },
  { name: "settings", title: "Settings", Icon: Settings },
];

/**
 * filter keeps the source order, whatever the order of the names here: home, notifications, dms,
 * search.
 */
export const BOTTOM_BAR_ITEMS: NavigationItem[] = SIDEBAR_ITEMS.filter(({ name }) =>
  ["home", "search", "dms", "notifications"].includes(name),
);
