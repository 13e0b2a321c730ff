import type { ComponentType } from "preact";

/** What other parts of the client bring to the root: pages, and what lies over all of them. */
export interface Screens {
  Home: ComponentType;
  StatusPage: ComponentType<{ id: string; instance?: string }>;
  HttpRoute: ComponentType;
  NotificationsPage: ComponentType;
  Mentions: ComponentType;
  Following: ComponentType;
  Following2: ComponentType;
  Bookmarks: ComponentType;
  Favourites: ComponentType;
  ListsPage: ComponentType;
  ListTimeline: ComponentType;
  FollowedHashtags: ComponentType;
  ScheduledPosts: ComponentType;
  FiltersPage: ComponentType;
  Catchup: ComponentType;
  YearInPosts: ComponentType;
  AnnualReport: ComponentType;
  HashtagTimeline: ComponentType;
  AccountStatuses: ComponentType;
  AccountCollections: ComponentType;
  CollectionPage: ComponentType;
  PublicTimeline: ComponentType<{ local?: boolean }>;
  Trending: ComponentType;
  SearchScreen: ComponentType;
  MockHome: ComponentType;
  KitPage: ComponentType;
  ComposeButton: ComponentType;
  Shortcuts: ComponentType;
  Modals: ComponentType;
  RoutedNotificationHandler: ComponentType;
  GKeyShortcuts: ComponentType;
  SearchCommand: ComponentType<{ onClose?: () => void }>;
  KeyboardShortcutsHelp: ComponentType;
}

const screens: Partial<Screens> = {};

/** Called once, by the main module, before the first drawing. */
export function provideScreens(given: Partial<Screens>): void {
  Object.assign(screens, given);
}

export function getScreen<Name extends keyof Screens>(name: Name): Partial<Screens>[Name] {
  return screens[name];
}
