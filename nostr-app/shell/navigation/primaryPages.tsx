import { createRef, type ReactElement, type RefObject } from "react";
import { NoteListPage } from "../../feeds/home/NoteListPage.tsx";
import { runAfterFirstNotes } from "../../services/util/runAfterFirstNotes.ts";
import { lazyPage, preparablePage } from "../../ui/navigation/lazyPage.tsx";
import type { PageHandle, PrimaryPageName } from "../../ui/navigation/PrimaryPageContext.ts";

const FollowingPage = lazyPage(
  async () => (await import("../../feeds/home/FollowingPage.tsx")).FollowingPage,
);
const NotificationListPage = lazyPage(
  async () => (await import("../../feeds/notifications/NotificationListPage.tsx")).NotificationListPage,
);
const DmPage = lazyPage(async () => (await import("../../dms/setup/DmPage.tsx")).DmPage);
const MePage = lazyPage(async () => (await import("../account/MePage.tsx")).MePage);
const ProfilePage = lazyPage(
  async () => (await import("../../pages/profile/ProfilePage.tsx")).PrimaryProfilePage,
);
const RelayPage = lazyPage(async () => (await import("../../pages/relay/RelayPage.tsx")).PrimaryRelayPage);
const { Page: SearchPage, prepare: prepareSearchPage } = preparablePage(
  async () => (await import("../../pages/search/PrimarySearchPage.tsx")).PrimarySearchPage,
);
// Whoever has no feed yet is sent there first.
runAfterFirstNotes(prepareSearchPage);
const BookmarkPage = lazyPage(
  async () => (await import("../../pages/lists/BookmarkPage.tsx")).PrimaryBookmarkPage,
);
const SettingsPage = lazyPage(
  async () => (await import("../../pages/settings/SettingsPage.tsx")).PrimarySettingsPage,
);

const createHandle = () => createRef<PageHandle>();

export const primaryPageRefs: Record<PrimaryPageName, RefObject<PageHandle | null>> = {
  home: createHandle(),
  following: createHandle(),
  notifications: createHandle(),
  dms: createHandle(),
  me: createHandle(),
  profile: createHandle(),
  relay: createHandle(),
  search: createHandle(),
  bookmark: createHandle(),
  settings: createHandle(),
};

/** The pages that sidebar and bottom bar lead to. Each component may be a `lazyPage`. */
export const primaryPageElements: Record<PrimaryPageName, ReactElement> = {
  home: <NoteListPage ref={primaryPageRefs.home} />,
  following: <FollowingPage ref={primaryPageRefs.following} />,
  notifications: <NotificationListPage ref={primaryPageRefs.notifications} />,
  dms: <DmPage ref={primaryPageRefs.dms} />,
  me: <MePage ref={primaryPageRefs.me} />,
  profile: <ProfilePage ref={primaryPageRefs.profile} />,
  relay: <RelayPage ref={primaryPageRefs.relay} />,
  search: <SearchPage ref={primaryPageRefs.search} />,
  bookmark: <BookmarkPage ref={primaryPageRefs.bookmark} />,
  settings: <SettingsPage ref={primaryPageRefs.settings} />,
};
