import type { RouteOptions, RouteParams, Router } from "./router.ts";
import { loadModule, reloadForModule } from "./utils.ts";
import type { Screen } from "./viewContext.ts";

type ScreenGetter = () => Promise<Screen>;

const item = (activeNavItem: string, options: RouteOptions = {}): RouteOptions => ({
  layoutOptions: { activeNavItem },
  ...options,
});
/** The page that a navigation item opens, as opposed to those deeper in its section. */
const itemPage = (activeNavItem: string, options: RouteOptions = {}): RouteOptions => ({
  layoutOptions: { activeNavItem, isNavItemPage: true },
  ...options,
});

export interface RouteConditions {
  isAuthenticated: boolean;
  isOwnProfile: (params: RouteParams) => boolean;
}

/** Every address of the client. The first pattern that matches counts; each screen loads when it is first opened. */
export function registerRoutes(router: Router, { isAuthenticated, isOwnProfile }: RouteConditions): void {
  const add = (paths: string | string[], getScreen: ScreenGetter, options: RouteOptions = {}) =>
    router.addRoute(paths, () => getScreen().catch(reloadForModule), options);

  add(
    ["/", "/intent/compose"],
    async () => (await loadModule(() => import("./views/home.view.ts"))).homeView,
    itemPage("home", { scrollRestore: "always" }),
  );
  add("/login", async () => (await loadModule(() => import("./views/login.view.ts"))).loginView, {
    layout: false,
  });
  add(
    "/notifications",
    async () => (await loadModule(() => import("./views/notifications.view.ts"))).notificationsView,
    itemPage("notifications", { scrollRestore: "always" }),
  );
  add(
    "/messages/inbox",
    async () => (await loadModule(() => import("./views/chatRequests.view.ts"))).chatRequestsView,
    item("chat"),
  );
  add(
    "/messages/:convoId/settings",
    async () => (await loadModule(() => import("./views/groupChatDetails.view.ts"))).groupChatDetailsView,
    item("chat"),
  );
  add(
    "/messages/:convoId",
    async () => (await loadModule(() => import("./views/chatDetail.view.ts"))).chatDetailView,
    item("chat", { scrollRestore: "manual" }),
  );
  add(
    "/messages",
    async () => (await loadModule(() => import("./views/chat.view.ts"))).chatView,
    itemPage("chat"),
  );
  add(
    "/feeds",
    async () => (await loadModule(() => import("./views/feeds.view.ts"))).feedsView,
    itemPage("feeds"),
  );
  add(
    "/lists",
    async () => (await loadModule(() => import("./views/lists.view.ts"))).listsView,
    itemPage("lists"),
  );
  add(
    "/bookmarks",
    async () => (await loadModule(() => import("./views/bookmarks.view.ts"))).bookmarksView,
    itemPage("bookmarks"),
  );
  add(
    "/search",
    async () => (await loadModule(() => import("./views/search.view.ts"))).searchView,
    itemPage("search", { scrollRestore: "always" }),
  );
  add("/hashtag/:tag", async () => (await loadModule(() => import("./views/hashtag.view.ts"))).hashtagView);
  add(
    "/profile/:handleOrDid/feed/:rkey",
    async () => (await loadModule(() => import("./views/feedDetail.view.ts"))).feedDetailView,
  );
  add(
    "/profile/:handleOrDid/lists/:rkey",
    async () => (await loadModule(() => import("./views/listDetail.view.ts"))).listDetailView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/likes",
    async () => (await loadModule(() => import("./views/postLikes.view.ts"))).postLikesView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/quotes",
    async () => (await loadModule(() => import("./views/postQuotes.view.ts"))).postQuotesView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/reposts",
    async () => (await loadModule(() => import("./views/postReposts.view.ts"))).postRepostsView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey",
    async () => (await loadModule(() => import("./views/postThread.view.ts"))).postThreadView,
    { scrollRestore: "manual" },
  );
  add(
    "/profile/:handleOrDid/known-followers",
    async () =>
      (await loadModule(() => import("./views/profileKnownFollowers.view.ts"))).profileKnownFollowersView,
  );
  add(
    "/profile/:handleOrDid/followers",
    async () => (await loadModule(() => import("./views/profileFollowers.view.ts"))).profileFollowersView,
  );
  add(
    "/profile/:handleOrDid/following",
    async () => (await loadModule(() => import("./views/profileFollowing.view.ts"))).profileFollowingView,
  );
  add(
    ["/profile/:handleOrDid", "/profile"],
    async () => (await loadModule(() => import("./views/profile.view.ts"))).profileView,
    {
      layoutOptions: {
        activeNavItem: (params) => (isOwnProfile(params) ? "profile" : null),
        isNavItemPage: isOwnProfile,
      },
    },
  );
  add(
    "/settings",
    async () => (await loadModule(() => import("./views/settings/settings.view.ts"))).settingsView,
    itemPage("settings"),
  );
  add(
    "/settings/appearance",
    async () =>
      (await loadModule(() => import("./views/settings/settingsAppearance.view.ts"))).settingsAppearanceView,
    item("settings"),
  );
  add(
    "/settings/notifications",
    async () =>
      (await loadModule(() => import("./views/settings/settingsNotifications.view.ts")))
        .settingsNotificationsView,
    item("settings"),
  );
  add(
    "/settings/muted-words",
    async () =>
      (await loadModule(() => import("./views/settings/settingsMutedWords.view.ts"))).settingsMutedWordsView,
    item("settings"),
  );
  add(
    "/settings/muted-accounts",
    async () =>
      (await loadModule(() => import("./views/settings/settingsMutedAccounts.view.ts")))
        .settingsMutedAccountsView,
    item("settings"),
  );
  add(
    "/settings/blocked-accounts",
    async () =>
      (await loadModule(() => import("./views/settings/settingsBlockedAccounts.view.ts")))
        .settingsBlockedAccountsView,
    item("settings"),
  );
  add(
    "/settings/advanced",
    async () =>
      (await loadModule(() => import("./views/settings/settingsAdvanced.view.ts"))).settingsAdvancedView,
    item("settings"),
  );
  add(
    "/plugins/installed",
    async () => (await loadModule(() => import("./views/installedPlugins.view.ts"))).installedPluginsView,
    {
      layoutOptions: { activeNavItem: "plugins", isNavItemPage: isAuthenticated },
    },
  );
  add(
    "/plugin/:pluginId/settings",
    async () => (await loadModule(() => import("./views/pluginSettings.view.ts"))).pluginSettingsView,
    item("plugins"),
  );
  add(
    "/plugin/:pluginId/pages/:pageId",
    async () => (await loadModule(() => import("./views/pluginPage.view.ts"))).pluginPageView,
    item("plugins"),
  );
  add(
    "/plugins/community",
    async () => (await loadModule(() => import("./views/communityPlugins.view.ts"))).communityPluginsView,
    {
      layoutOptions: { activeNavItem: "plugins", isNavItemPage: !isAuthenticated },
    },
  );
  add(
    "/plugins/community/:pluginId",
    async () =>
      (await loadModule(() => import("./views/communityPluginListing.view.ts"))).communityPluginListingView,
    item("plugins"),
  );

  const encoded = (params: RouteParams) => encodeURIComponent(params.pluginId ?? "");
  router.addRedirects({
    "/settings/plugins/community": () => "/plugins/community",
    "/settings/plugins/community/:pluginId": (params) => `/plugins/community/${encoded(params)}`,
    "/settings/plugins": () => "/plugins/installed",
    "/settings/plugins/:pluginId": (params) => `/plugin/${encoded(params)}/settings`,
  });
  router.setNotFoundView(
    async () => (await loadModule(() => import("./views/notFound.view.ts"))).notFoundView,
  );
}
