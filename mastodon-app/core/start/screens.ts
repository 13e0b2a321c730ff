import type { ComponentChildren, ComponentType } from "preact";

/** What a page gets as a column of the desk: the fields of its shortcut. Elsewhere it reads its route. */
export interface ColumnProps {
  columnMode?: boolean;
  id?: string;
  instance?: string;
  query?: string;
  hashtag?: string;
  media?: string | boolean;
  local?: string | boolean;
}

export interface HomeTimelineProps extends ColumnProps {
  title?: string;
  path?: string;
  headerStart?: ComponentChildren;
  headerEnd?: ComponentChildren;
}

/** What other parts of the client bring to the root: pages, and what stands in their heads. */
export interface Screens {
  Home: ComponentType;
  StatusPage: ComponentType<{ id: string; instance?: string }>;
  HttpRoute: ComponentType;
  NotificationsPage: ComponentType<ColumnProps>;
  Mentions: ComponentType<ColumnProps>;
  Following: ComponentType<HomeTimelineProps>;
  Following2: ComponentType<HomeTimelineProps>;
  Bookmarks: ComponentType<ColumnProps>;
  Favourites: ComponentType<ColumnProps>;
  ListsPage: ComponentType;
  ListTimeline: ComponentType<ColumnProps>;
  FollowedHashtags: ComponentType;
  ScheduledPosts: ComponentType;
  FiltersPage: ComponentType;
  Catchup: ComponentType;
  YearInPosts: ComponentType;
  AnnualReport: ComponentType;
  HashtagTimeline: ComponentType<ColumnProps>;
  AccountStatuses: ComponentType<ColumnProps>;
  AccountCollections: ComponentType;
  CollectionPage: ComponentType;
  PublicTimeline: ComponentType<ColumnProps>;
  Trending: ComponentType<ColumnProps>;
  SearchScreen: ComponentType<ColumnProps>;
  NotificationsButton: ComponentType;
  MockHome: ComponentType;
  KitPage: ComponentType;
  RoutedNotificationHandler: ComponentType;
}

const screens: Partial<Screens> = {};

/** Called once, by the main module, before the first drawing. */
export function provideScreens(given: Partial<Screens>): void {
  Object.assign(screens, given);
}

export function getScreen<Name extends keyof Screens>(name: Name): Partial<Screens>[Name] {
  return screens[name];
}
