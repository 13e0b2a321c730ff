/*
 * Registers the client's screens with the router, each as address patterns, a getter that imports
 * the view's module on demand, and options for layout and scrolling. `item` and `itemPage` build
 * the options that mark a navigation item. Because the first matching pattern counts, the order of
 * the calls is part of the behaviour. Redirects from other plugin addresses and the view for
 * unknown ones are set at the end.
 */
import type { RouteOptions, RouteParams, Router } from "./core/router.ts";
import { loadForPress, loadModule, reloadForModule } from "./core/utils.ts";
import type { Screen } from "./viewContext.ts";

type ScreenGetter = () => Promise<Screen>;

/**
 * The spread is shallow and comes last: `item("chat", { scrollRestore: "manual" })` keeps the
 * navigation item and adds the scrolling, but `layoutOptions` passed in `options` would replace
 * the whole object, `activeNavItem` included.
 */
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
  /**
   * A plain value, read while the routes are registered: a later sign-in or sign-out doesn't
   * change routes that already exist.
   */
  isAuthenticated: boolean;
  /**
   * Asked with the parameters of an address, so the answer can differ from one profile to the next
   * under the same route. For "/profile" there is no `handleOrDid` among them, and it has to cope
   * with that.
   */
  isOwnProfile: (params: RouteParams) => boolean;
}

/** Every address of the client. The first pattern that matches counts; each screen loads when it is first opened. */
export function registerRoutes(router: Router, { isAuthenticated, isOwnProfile }: RouteConditions): void {
  // Each getter below spells out its import path as a literal, which lets a bundler split every
  // view into a chunk of its own; a path put together at run time would prevent that.
  const add = (paths: string | string[], getScreen: ScreenGetter, options: RouteOptions = {}) =>
    router.addRoute(paths, getScreen, options);
  // Keeps the home view after its first load, so that later openings skip the import. If loading
  // fails and the fallback rejects too, nothing is assigned and the next opening tries again.
  let homeView: Screen | undefined;

  add(
    ["/", "/intent/compose"],
    async () => {
      // Its styles come with the page.
      homeView ??= (await loadModule(() => import("./views/home/home.view.ts")).catch(reloadForModule))
        .homeView;
      return homeView;
    },
    itemPage("home", { scrollRestore: "always" }),
  );
  add("/login", async () => (await loadForPress(() => import("./views/login/login.view.ts"))).loginView, {
    layout: false,
  });
  add(
    "/notifications",
    async () =>
      (await loadForPress(() => import("./views/notifications/notifications.view.ts"))).notificationsView,
    itemPage("notifications", { scrollRestore: "always" }),
  );
  // Must stand before "/messages/:convoId", which would otherwise match first and take "inbox" for
  // the id of a conversation.
  add(
    "/messages/inbox",
    async () => (await loadForPress(() => import("./views/chat/chatRequests.view.ts"))).chatRequestsView,
    item("chat"),
  );
  add(
    "/messages/:convoId/settings",
    async () =>
      (await loadForPress(() => import("./views/chat/groupChatDetails.view.ts"))).groupChatDetailsView,
    item("chat"),
  );
  add(
    "/messages/:convoId",
    async () => (await loadForPress(() => import("./views/chat/chatDetail.view.ts"))).chatDetailView,
    item("chat", { scrollRestore: "manual" }),
  );
  add(
    "/messages",
    async () => (await loadForPress(() => import("./views/chat/chat.view.ts"))).chatView,
    itemPage("chat"),
  );
  add(
    "/feeds",
    async () => (await loadForPress(() => import("./views/feeds/feeds.view.ts"))).feedsView,
    itemPage("feeds"),
  );
  add(
    "/lists",
    async () => (await loadForPress(() => import("./views/lists/lists.view.ts"))).listsView,
    itemPage("lists"),
  );
  add(
    "/bookmarks",
    async () => (await loadForPress(() => import("./views/feeds/bookmarks.view.ts"))).bookmarksView,
    itemPage("bookmarks"),
  );
  add(
    "/search",
    async () => (await loadForPress(() => import("./views/search/search.view.ts"))).searchView,
    itemPage("search", { scrollRestore: "always" }),
  );
  // From here to the profile's lists of followers, the routes name no navigation item, as their
  // pages belong to none of the sections.
  add(
    "/hashtag/:tag",
    async () => (await loadForPress(() => import("./views/feeds/hashtag.view.ts"))).hashtagView,
  );
  add(
    "/profile/:handleOrDid/feed/:rkey",
    async () => (await loadForPress(() => import("./views/feeds/feedDetail.view.ts"))).feedDetailView,
  );
  add(
    "/profile/:handleOrDid/lists/:rkey",
    async () => (await loadForPress(() => import("./views/lists/listDetail.view.ts"))).listDetailView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/likes",
    async () => (await loadForPress(() => import("./views/postThread/postLikes.view.ts"))).postLikesView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/quotes",
    async () => (await loadForPress(() => import("./views/postThread/postQuotes.view.ts"))).postQuotesView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey/reposts",
    async () => (await loadForPress(() => import("./views/postThread/postReposts.view.ts"))).postRepostsView,
  );
  add(
    "/profile/:handleOrDid/post/:rkey",
    async () => (await loadForPress(() => import("./views/postThread/postThread.view.ts"))).postThreadView,
    { scrollRestore: "manual" },
  );
  add(
    "/profile/:handleOrDid/known-followers",
    async () =>
      (await loadForPress(() => import("./views/profile/profileKnownFollowers.view.ts")))
        .profileKnownFollowersView,
  );
  add(
    "/profile/:handleOrDid/followers",
    async () =>
      (await loadForPress(() => import("./views/profile/profileFollowers.view.ts"))).profileFollowersView,
  );
  add(
    "/profile/:handleOrDid/following",
    async () =>
      (await loadForPress(() => import("./views/profile/profileFollowing.view.ts"))).profileFollowingView,
  );
  // One screen serves both addresses and both kinds of profile, so its layout options are
  // functions of the parameters. The user's own profile gives "profile" and `true`; somebody
  // else's gives `null` and `false`.
  add(
    ["/profile/:handleOrDid", "/profile"],
    async () => (await loadForPress(() => import("./views/profile/profile.view.ts"))).profileView,
    {
      layoutOptions: {
        activeNavItem: (params) => (isOwnProfile(params) ? "profile" : null),
        isNavItemPage: isOwnProfile,
      },
    },
  );
  add(
    "/settings",
    async () => (await loadForPress(() => import("./views/settings/settings.view.ts"))).settingsView,
    itemPage("settings"),
  );
  // The pages below "/settings" use `item`, not `itemPage`: they mark the same navigation item but
  // aren't the page that it opens.
  add(
    "/settings/appearance",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsAppearance.view.ts")))
        .settingsAppearanceView,
    item("settings"),
  );
  add(
    "/settings/notifications",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsNotifications.view.ts")))
        .settingsNotificationsView,
    item("settings"),
  );
  add(
    "/settings/muted-words",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsMutedWords.view.ts")))
        .settingsMutedWordsView,
    item("settings"),
  );
  add(
    "/settings/muted-accounts",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsMutedAccounts.view.ts")))
        .settingsMutedAccountsView,
    item("settings"),
  );
  add(
    "/settings/blocked-accounts",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsBlockedAccounts.view.ts")))
        .settingsBlockedAccountsView,
    item("settings"),
  );
  add(
    "/settings/advanced",
    async () =>
      (await loadForPress(() => import("./views/settings/settingsAdvanced.view.ts"))).settingsAdvancedView,
    item("settings"),
  );
  // The "plugins" item has two possible pages, and this flag and its opposite at
  // "/plugins/community" leave just one of them in force: the installed plugins when signed in,
  // the community list when signed out. Change both together.
  add(
    "/plugins/installed",
    async () =>
      (await loadForPress(() => import("./views/plugins/installedPlugins.view.ts"))).installedPluginsView,
    {
      layoutOptions: { activeNavItem: "plugins", isNavItemPage: isAuthenticated },
    },
  );
  // The singular "/plugin" keeps ids apart from the fixed addresses under "/plugins": a plugin
  // with the id "community" still has settings of its own at "/plugin/community/settings".
  add(
    "/plugin/:pluginId/settings",
    async () =>
      (await loadForPress(() => import("./views/plugins/pluginSettings.view.ts"))).pluginSettingsView,
    item("plugins"),
  );
  add(
    "/plugin/:pluginId/pages/:pageId",
    async () => (await loadForPress(() => import("./views/plugins/pluginPage.view.ts"))).pluginPageView,
    item("plugins"),
  );
  add(
    "/plugins/community",
    async () =>
      (await loadForPress(() => import("./views/plugins/communityPlugins.view.ts"))).communityPluginsView,
    {
      layoutOptions: { activeNavItem: "plugins", isNavItemPage: !isAuthenticated },
    },
  );
  add(
    "/plugins/community/:pluginId",
    async () =>
      (await loadForPress(() => import("./views/plugins/communityPluginListing.view.ts")))
        .communityPluginListingView,
    item("plugins"),
  );

  // Keeps an id within one segment of the new address: "a/b" becomes "a%2Fb". A missing id gives
  // an empty segment instead of the word "undefined".
  const encoded = (params: RouteParams) => encodeURIComponent(params.pluginId ?? "");
  // The targets are all routes registered above, so a changed address there has to be changed here
  // too. "/settings/plugins/community" also fits the pattern with `:pluginId`, which would lead to
  // "/plugin/community/settings", so it has an entry of its own, placed earlier.
  router.addRedirects({
    "/settings/plugins/community": () => "/plugins/community",
    "/settings/plugins/community/:pluginId": (params) => `/plugins/community/${encoded(params)}`,
    "/settings/plugins": () => "/plugins/installed",
    "/settings/plugins/:pluginId": (params) => `/plugin/${encoded(params)}/settings`,
  });
  // This view is loaded on demand like the others, so an unknown address costs an import the first
  // time.
  router.setNotFoundView(
    async () => (await loadForPress(() => import("./views/notFound.view.ts"))).notFoundView,
  );
}
