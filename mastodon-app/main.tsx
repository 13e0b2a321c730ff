import "./styles/base.css";
import { render } from "preact";
import { initLang } from "./core/i18n/activateLang.ts";
import { msg } from "./core/i18n/t.ts";
import { IconSpriteProvider } from "./core/kit/icons/IconSpriteProvider.tsx";
import { lazyPart } from "./core/kit/lazyPart.tsx";
import { lazyScreen } from "./core/kit/lazyScreen.tsx";
import { HashRouter } from "./core/kit/links/router.tsx";
import { lazySheet } from "./core/kit/sheets/lazySheet.tsx";
import { showLoginNotices } from "./core/notifications/showLoginNotices.ts";
import { watchClickedNotifications } from "./core/notifications/watchClickedNotifications.ts";
import { provideComposer } from "./core/shell/LazyCompose.tsx";
import { showCompose } from "./core/shell/openComposer.ts";
import { Home } from "./core/shell/shortcuts/Home.tsx";
import { AppShell } from "./core/start/AppShell.tsx";
import { holdEarlyKeys } from "./core/start/earlyKeys.ts";
import { holdLateStyles } from "./core/start/holdLateStyles.ts";
import { startHousekeeping } from "./core/start/housekeeping.ts";
import { ignoreForeignPresses } from "./core/start/ignoreForeignPresses.ts";
import { keepEffectsRunning } from "./core/start/keepEffectsRunning.ts";
import { keepTypedFields } from "./core/start/keepTypedFields.ts";
import { readLatinKeys } from "./core/start/latinKeys.ts";
import { readReturn } from "./core/start/openSession.ts";
import { registerWorker } from "./core/start/registerWorker.ts";
import { replaceAlert } from "./core/start/replaceAlert.ts";
import { resumePictures } from "./core/start/resumePictures.ts";
import { provideScreens } from "./core/start/screens.ts";
import { provideSheets } from "./core/start/sheets.ts";
import { setupStandaloneViewport } from "./core/start/standaloneViewport.ts";
import { states } from "./core/state/states.ts";
import { attempt } from "./core/util/attempt.ts";
import { lazyCode } from "./core/util/lazyCode.ts";
import { NotificationsButton } from "./reading/notifications/NotificationsButton.tsx";
import { LargeFooter } from "./reading/post/lateParts.tsx";
import { Following } from "./reading/timeline/Following.tsx";
import { lazyPage } from "./reading/timeline/lazyPage.tsx";
import { settings } from "./settings.ts";

/** What most presses lead to: its code is there by then, so that the post opens at once. */
const postPage = lazyCode(async () => {
  const [{ StatusPage }] = await Promise.all([
    import("./reading/thread/StatusPage.tsx"),
    LargeFooter.preload(),
  ]);
  return StatusPage;
});

provideScreens({
  Home,
  Following,
  Following2: lazyScreen(async () => (await import("./reading/timeline/Following2.tsx")).Following2),
  HttpRoute: lazyPage(
    msg("Resolving…"),
    async () => (await import("./reading/thread/HttpRoute.tsx")).HttpRoute,
  ),
  Bookmarks: lazyPage(
    msg("Bookmarks"),
    async () => (await import("./reading/places/SavedPosts.tsx")).Bookmarks,
  ),
  Favourites: lazyPage(
    msg("Likes"),
    async () => (await import("./reading/places/SavedPosts.tsx")).Favourites,
  ),
  ListTimeline: lazyPage(
    msg("List"),
    async () => (await import("./reading/places/ListTimeline.tsx")).ListTimeline,
  ),
  HashtagTimeline: lazyPage(
    msg("Hashtag"),
    async () => (await import("./reading/places/HashtagTimeline.tsx")).HashtagTimeline,
  ),
  MockHome: lazyScreen(async () => (await import("./reading/demo/MockHome.tsx")).MockHome),
  AccountStatuses: lazyPage(
    msg("Account posts"),
    async () => (await import("./reading/accounts/AccountStatuses.tsx")).AccountStatuses,
  ),
  AccountCollections: lazyPage(
    msg("Collections"),
    async () => (await import("./reading/collections/AccountCollections.tsx")).AccountCollections,
  ),
  AnnualReport: lazyPage(
    msg("Loading…"),
    async () => (await import("./reading/places/annualReport/AnnualReport.tsx")).AnnualReport,
  ),
  Catchup: lazyPage(msg("Catch-up"), async () => (await import("./reading/catchup/Catchup.tsx")).Catchup),
  FollowedHashtags: lazyPage(
    msg("Followed Hashtags"),
    async () => (await import("./reading/places/FollowedHashtags.tsx")).FollowedHashtags,
  ),
  CollectionPage: lazyPage(
    msg("Collection"),
    async () => (await import("./reading/collections/CollectionPage.tsx")).CollectionPage,
  ),
  FiltersPage: lazyPage(
    msg("Filters"),
    async () => (await import("./reading/places/filters/FiltersPage.tsx")).FiltersPage,
  ),
  ListsPage: lazyPage(msg("Lists"), async () => (await import("./reading/places/ListsPage.tsx")).ListsPage),
  PublicTimeline: lazyPage(
    msg("Posts"),
    async () => (await import("./reading/places/PublicTimeline.tsx")).PublicTimeline,
  ),
  NotificationsPage: lazyPage(
    msg("Notifications"),
    async () => (await import("./reading/notifications/NotificationsPage.tsx")).NotificationsPage,
  ),
  Mentions: lazyPage(
    msg("Mentions"),
    async () => (await import("./reading/notifications/Mentions.tsx")).Mentions,
  ),
  NotificationsButton,
  RoutedNotificationHandler: lazyPart(
    async () =>
      (await import("./reading/notifications/RoutedNotificationHandler.tsx")).RoutedNotificationHandler,
  ),
  ScheduledPosts: lazyPage(
    msg("Scheduled Posts"),
    async () => (await import("./reading/places/scheduled/ScheduledPosts.tsx")).ScheduledPosts,
  ),
  SearchScreen: lazyPage(
    msg("Search"),
    async () => (await import("./reading/search/SearchScreen.tsx")).SearchScreen,
  ),
  YearInPosts: lazyPage(
    msg("Year in Posts"),
    async () => (await import("./reading/yearInPosts/YearInPosts.tsx")).YearInPosts,
  ),
  Trending: lazyPage(
    msg("Trending"),
    async () => (await import("./reading/places/trending/Trending.tsx")).Trending,
  ),
  StatusPage: lazyPage(msg("Post", "post.title"), postPage.load),
  ...(settings.MIRELO_PRACTICE && {
    KitPage: lazyScreen(async () => (await import("./core/kit/kitPage/KitPage.tsx")).KitPage),
  }),
});

provideSheets({
  QrCodeModal: lazySheet(async () => (await import("./reading/codes/QrCodeModal.tsx")).QrCodeModal),
  QrScannerModal: lazySheet(async () => (await import("./reading/codes/QrScannerModal.tsx")).QrScannerModal),
  ReportModal: lazySheet(async () => (await import("./reading/sheets/ReportModal.tsx")).ReportModal),
  ImportExportAccountsSheet: lazySheet(
    async () => (await import("./reading/backup/ImportExportAccountsSheet.tsx")).ImportExportAccountsSheet,
  ),
  AccountSheet: lazySheet(async () => (await import("./reading/people/AccountSheet.tsx")).AccountSheet),
  GenericAccountsSheet: lazySheet(
    async () => (await import("./reading/sheets/GenericAccountsSheet.tsx")).GenericAccountsSheet,
  ),
  OpenLinkSheet: lazySheet(async () => (await import("./reading/sheets/OpenLinkSheet.tsx")).OpenLinkSheet),
  LinkEmbedModal: lazySheet(async () => (await import("./reading/sheets/LinkEmbedModal.tsx")).LinkEmbedModal),
  MediaAltModal: lazySheet(async () => (await import("./reading/media/MediaAltModal.tsx")).MediaAltModal),
  MediaModal: lazySheet(async () => (await import("./reading/media/MediaModal.tsx")).MediaModal),
  DraftsSheet: lazySheet(async () => (await import("./compose/drafts/DraftsSheet.tsx")).DraftsSheet),
});
provideComposer(async () => (await import("./compose/Compose.tsx")).Compose);

async function start(root: HTMLElement): Promise<void> {
  replaceAlert();
  globalThis.__STATES__ = states;
  startHousekeeping({ showCompose });
  showLoginNotices();
  watchClickedNotifications();
  await initLang();
  setupStandaloneViewport();
  readLatinKeys();
  holdEarlyKeys();
  render(
    <HashRouter>
      <IconSpriteProvider>
        <AppShell />
      </IconSpriteProvider>
    </HashRouter>,
    root,
  );
  registerWorker();
}

ignoreForeignPresses();
keepEffectsRunning();
holdLateStyles();
keepTypedFields();
resumePictures();
const { code, isRefused } = readReturn();
const isReturn = Boolean(code) || isRefused;
// Whoever opened this page is nobody to hand a sign-in to; only a pop-up that comes back from a server has an opener.
if (!isReturn) attempt(() => (window.opener = null));
const root = document.getElementById("app");
if (root && !isReturn) void start(root);
else if (root) {
  void import("./core/login/authPopup.ts").then(async ({ returnToOpener }) => {
    if (!(await returnToOpener(code))) await start(root);
  });
}
