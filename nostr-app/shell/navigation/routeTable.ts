import { config } from "../../services/config.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { createRoute } from "./routes.tsx";

const practiceRoutes = config.isPractice
  ? [
      createRoute(
        "/kit",
        lazyPage(async () => (await import("../kitPage/KitPage.tsx")).KitPage),
      ),
      createRoute(
        "/kit/notes",
        lazyPage(async () => (await import("../noteKitPage/NoteKitPage.tsx")).NoteKitPage),
      ),
    ]
  : [];

/**
 * The pages that open above the primary ones, by their address. The first route that fits decides. A page stands here as
 * `lazyPage(async () => (await import("../../pages/NotePage.tsx")).NotePage)`, so that its code comes when it opens.
 */
export const routeTable = [
  createRoute(
    "/notes",
    lazyPage(async () => (await import("../../pages/lists/NoteQueryPage.tsx")).NoteQueryPage),
  ),
  createRoute(
    "/notes/:id",
    lazyPage(async () => (await import("../../pages/note/NotePage.tsx")).NotePage),
  ),
  createRoute(
    "/users",
    lazyPage(async () => (await import("../../pages/lists/ProfileListPage.tsx")).ProfileListPage),
  ),
  createRoute(
    "/users/:id",
    lazyPage(async () => (await import("../../pages/profile/ProfilePage.tsx")).ProfilePage),
  ),
  createRoute(
    "/users/:id/following",
    lazyPage(async () => (await import("../../pages/lists/FollowingListPage.tsx")).FollowingListPage),
  ),
  createRoute(
    "/users/:id/relays",
    lazyPage(async () => (await import("../../pages/relay/UserRelaysPage.tsx")).UserRelaysPage),
  ),
  createRoute(
    "/relays/:url",
    lazyPage(async () => (await import("../../pages/relay/RelayPage.tsx")).RelayPage),
  ),
  createRoute(
    "/relays/:url/reviews",
    lazyPage(async () => (await import("../../pages/relay/RelayReviewsPage.tsx")).RelayReviewsPage),
  ),
  createRoute(
    "/search",
    lazyPage(async () => (await import("../../pages/search/SearchPage.tsx")).SearchPage),
  ),
  createRoute(
    "/external-content",
    lazyPage(async () => (await import("../../pages/content/ExternalContentPage.tsx")).ExternalContentPage),
  ),
  createRoute(
    "/settings",
    lazyPage(async () => (await import("../../pages/settings/SettingsPage.tsx")).SettingsPage),
  ),
  createRoute(
    "/settings/relays",
    lazyPage(
      async () => (await import("../../pages/settings/relays/RelaySettingsPage.tsx")).RelaySettingsPage,
    ),
  ),
  createRoute(
    "/settings/wallet",
    lazyPage(async () => (await import("../../pages/settings/wallet/WalletPage.tsx")).WalletPage),
  ),
  createRoute(
    "/settings/posts",
    lazyPage(async () => (await import("../../pages/settings/media/PostSettingsPage.tsx")).PostSettingsPage),
  ),
  createRoute(
    "/settings/general",
    lazyPage(
      async () => (await import("../../pages/settings/general/GeneralSettingsPage.tsx")).GeneralSettingsPage,
    ),
  ),
  createRoute(
    "/settings/appearance",
    lazyPage(
      async () =>
        (await import("../../pages/settings/appearance/AppearanceSettingsPage.tsx")).AppearanceSettingsPage,
    ),
  ),
  createRoute(
    "/settings/translation",
    lazyPage(
      async () => (await import("../../pages/settings/translation/TranslationPage.tsx")).TranslationPage,
    ),
  ),
  createRoute(
    "/settings/emoji-packs",
    lazyPage(async () => (await import("../../pages/emoji/EmojiPackSettingsPage.tsx")).EmojiPackSettingsPage),
  ),
  createRoute(
    "/emoji-set-editor",
    lazyPage(async () => (await import("../../pages/emoji/EmojiSetEditorPage.tsx")).NewEmojiSetPage),
  ),
  createRoute(
    "/emoji-set-editor/:id",
    lazyPage(async () => (await import("../../pages/emoji/EmojiSetEditorPage.tsx")).EmojiSetEditorPage),
  ),
  createRoute(
    "/standalone-emoji-editor",
    lazyPage(
      async () => (await import("../../pages/emoji/StandaloneEmojiEditorPage.tsx")).StandaloneEmojiEditorPage,
    ),
  ),
  createRoute(
    "/settings/system",
    lazyPage(
      async () => (await import("../../pages/settings/system/SystemSettingsPage.tsx")).SystemSettingsPage,
    ),
  ),
  createRoute(
    "/settings/account",
    lazyPage(
      async () => (await import("../../pages/settings/account/AccountSettingsPage.tsx")).AccountSettingsPage,
    ),
  ),
  createRoute(
    "/profile-editor",
    lazyPage(async () => (await import("../../pages/profileEditor/ProfileEditorPage.tsx")).ProfileEditorPage),
  ),
  createRoute(
    "/mutes",
    lazyPage(async () => (await import("../../pages/mutes/MuteListPage.tsx")).MuteListPage),
  ),
  createRoute(
    "/duzero",
    lazyPage(async () => (await import("../../pages/settings/wallet/DuzeroPage.tsx")).DuzeroPage),
  ),
  createRoute(
    "/bookmarks",
    lazyPage(async () => (await import("../../pages/lists/BookmarkPage.tsx")).BookmarkPage),
  ),
  createRoute(
    "/follow-packs/:id",
    lazyPage(async () => (await import("../../pages/lists/FollowPackPage.tsx")).FollowPackPage),
  ),
  createRoute(
    "/user-aggregation/:feedId/:npub",
    lazyPage(
      async () =>
        (await import("../../pages/aggregation/UserAggregationDetailPage.tsx")).UserAggregationDetailPage,
    ),
  ),
  createRoute(
    "/dms/:pubkey",
    lazyPage(async () => (await import("../../dms/conversation/DmConversationPage.tsx")).DmConversationPage),
    { hideBottomBar: true },
  ),
  ...practiceRoutes,
];
