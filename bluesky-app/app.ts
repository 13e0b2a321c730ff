import { NOTIFICATIONS_PAGE_SIZE } from "./core/config.ts";
import { closeWithAnimation } from "./core/page/dialogHelpers.ts";
import { holdPlace } from "./core/page/heldPlace.ts";
import { scrollLocks } from "./core/page/scrollLocks.ts";
import { showToast } from "./core/page/toasts.ts";
import { keepTypedFields } from "./core/pageLife/keepTypedFields.ts";
import { renewWhenOutdated } from "./core/pageLife/renewPage.ts";
import { type RouteParams, Router } from "./core/router.ts";
import { effect, Signal, untrack } from "./core/signals.ts";
import {
  addFromModule,
  afterLockedWork,
  hapticsImpactLight,
  isNative,
  keepUnsentFor,
  loadedLater,
  loadModule,
  loadOrTell,
  setPressFailureNotice,
  skipQuestion,
} from "./core/utils.ts";
import { DataLayer } from "./dataLayer/dataLayer.ts";
import { HiddenFeedItemsStore } from "./dataLayer/hiddenFeedItemsStore.ts";
import { setUpIdentityPrecaching } from "./dataLayer/identityPrecaching.ts";
import type { MediaTable } from "./dataLayer/posting/draftMediaStore.ts";
import { PreferencesProvider } from "./dataLayer/preferencesProvider.ts";
import { GroupChatLinkService } from "./dialogs/chat/groupChatLinkService.ts";
import { NewChatService } from "./dialogs/chat/newChatService.ts";
import { PostComposerService } from "./dialogs/composer/postComposerService.ts";
import { ProfileHoverCardService } from "./dialogs/hover-card/profileHoverCardService.ts";
import { AccountSwitcherService } from "./dialogs/people/accountSwitcherService.ts";
import { InteractionHandlers } from "./interactionHandlers/interactionHandlers.ts";
import { Api, askUntilAnswered } from "./network/api.ts";
import { getAppViewConfig, handleAppViewResetQueryParam } from "./network/appViewConfig.ts";
import { IdentityResolver } from "./network/atproto.ts";
import { type Auth, type AuthSession, createAuth } from "./network/auth.ts";
import { Constellation } from "./network/constellation.ts";
import { NotificationServiceManager } from "./notifications/notificationServiceManager.ts";
import { disablePush } from "./notifications/push/pushNotificationService.ts";
import { PluginService } from "./plugins/pluginService.ts";
import { registerRoutes } from "./routes.ts";
import { ignoreForeignPresses } from "./startup/foreignPresses.ts";
import { interceptLinks } from "./startup/linkInterception.ts";
import { dispatchNativeRefreshEnded } from "./startup/nativeRefresh.ts";
import { readyForQuestions } from "./startup/questionsByAddress.ts";
import { ignoreStrayClicks } from "./startup/strayClicks.ts";
import type { Screen, ViewContext } from "./viewContext.ts";
import { waitForFirstFeed } from "./views/home/firstFeed.ts";
import { MainLayout } from "./views/layout/mainLayout.ts";

const DRAFT_SCOPES = ["getDrafts", "createDraft", "updateDraft", "deleteDraft"];

async function checkDraftsEnabled(auth: Auth): Promise<boolean> {
  const granted = await Promise.all(DRAFT_SCOPES.map((name) => auth.hasScope(`rpc:app.bsky.draft.${name}`)));
  return granted.every(Boolean);
}

/** A stored session whose tokens cannot be read would stop every start, so it is signed out. */
async function getReadableSession(auth: Auth): Promise<AuthSession | null> {
  const session = await auth.getSession();
  if (!session) return null;
  try {
    if (session.did && session.serviceEndpoint) return session;
  } catch (error) {
    console.error("The stored session cannot be read:", error instanceof Error ? error.name : "unknown");
  }
  await auth.logout();
  return null;
}

interface DialogOwner extends HTMLElement {
  close?: () => unknown;
  confirmClose?: () => Promise<boolean>;
  stayOverNextPage?: () => unknown;
}

/** What holds something typed asks before it closes, and stays open over the next page when told to. */
async function closeIfConfirmed(owner: DialogOwner): Promise<void> {
  if ((await owner.confirmClose?.()) ?? true) await owner.close?.();
  else owner.stayOverNextPage?.();
}

/** The composer asks for all that stands in it. */
const isInsideAsker = (owner: DialogOwner | null): boolean =>
  Boolean(owner?.confirmClose && owner.parentElement?.closest("[data-dialog-wrapper]"));

function closeOpenDialogs(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) {
    const owner = dialog.closest<DialogOwner>("[data-dialog-wrapper]");
    if (isInsideAsker(owner)) continue;
    if (typeof owner?.close === "function") void closeIfConfirmed(owner);
    else void closeWithAnimation(dialog);
  }
}

/** New notifications are there when their page is opened, unless the reader has scrolled into it. */
function preloadNotifications(context: ViewContext, router: Router): void {
  const { notificationService, dataLayer } = context;
  if (!notificationService) return;
  effect(() => {
    if (!notificationService.$numNotifications.get()) return;
    if (router.currentPath === "/notifications" || router.getScrollYForPath("/notifications") > 0) return;
    const { requests } = dataLayer;
    // Only the count may call for another load, not what the loading itself changes.
    untrack(() => {
      if (requests.statusStore.$statuses.get("loadNotifications").loading) return;
      requests
        .loadNotifications({ limit: NOTIFICATIONS_PAGE_SIZE, reload: true })
        .catch((error: unknown) => console.warn("Error preloading notifications:", error));
    });
  });
}

/** What was muted, hidden or pinned elsewhere holds here once somebody comes back to this page. */
function followPreferences({ dataStore, requests }: DataLayer, preferences: PreferencesProvider): void {
  const readPinned = () => preferences.$preferences.get()?.getPinnedFeeds() ?? [];
  const readTabs = () => dataStore.$pinnedItems.get()?.map(({ data }) => data.uri);
  /** Pins that got no tab although it was asked for: their feeds are gone. */
  let gone: readonly string[] = [];
  const takeOver = async () => {
    await preferences.changePreferences((current) => current, { subject: "newer preferences" });
    // The home tabs need more of a feed than the preferences say, which any change here may have renewed before.
    const wanted = readPinned().flatMap(({ value }) => (gone.includes(value) ? [] : [value]));
    const tabs = readTabs();
    if (!tabs || JSON.stringify(wanted) === JSON.stringify(tabs)) return;
    await requests.loadPinnedItems();
    gone = readPinned().flatMap(({ value }) => (readTabs()?.includes(value) ? [] : [value]));
  };
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState !== "visible") return;
    takeOver().catch((error: unknown) => console.warn("Error looking for newer preferences:", error));
  });
}

/** The server that an account has left still lets it in, but nothing that it asks there is answered any more. */
async function hasMoved({ api, identityResolver }: ViewContext): Promise<boolean> {
  const { did, serviceEndpoint } = api.session;
  const home = did ? await identityResolver.resolveEndpoint(did, { forSignIn: true }) : null;
  return home !== null && new URL(home.pds).origin !== new URL(serviceEndpoint).origin;
}

/** For those whom the network doesn't answer, the reason why, where it lies in their account. */
async function tellWhatIsWrong(context: ViewContext): Promise<void> {
  const user = await askUntilAnswered(() => context.dataLayer.declarative.ensureCurrentUser());
  const message =
    user.isPartial && (await hasMoved(context).catch(() => false))
      ? "Your account has moved to another server. Sign out, then sign in again."
      : user.suspension;
  if (message) showToast(message, { style: "warning", timeout: 0 });
}

/** What the whole client needs: it comes with the network, however late. */
function startLoading(context: ViewContext, preferences: PreferencesProvider): void {
  const { pluginService, isAuthenticated } = context;
  if (isAuthenticated) {
    tellWhatIsWrong(context).catch((error: unknown) => console.warn("Error preloading current user:", error));
  }
  askUntilAnswered(() => preferences.requirePreferences()).catch((error: unknown) =>
    console.warn("Error preloading preferences:", error),
  );
  askUntilAnswered(() => pluginService.loadEnabledPlugins()).catch((error: unknown) =>
    console.error("Error loading plugins", error),
  );
}

/** Builds every service of the page once, and starts what works by itself. */
async function createServices(): Promise<{ router: Router; context: ViewContext }> {
  const identityResolver = new IdentityResolver();
  const auth = createAuth({ identityResolver });
  auth.beforeEarlySignOut = () => disablePush(auth);
  await auth.handleForceLogoutParam();
  await auth.ensureCurrentScopes();
  const session = await getReadableSession(auth);
  if (session) {
    auth.leaveWhenSignedOut(session.did);
    keepUnsentFor(session.did, () => auth.provider.isSignedIn(session.did));
    renewWhenOutdated(() => auth.provider.isCurrent(session.did));
  }
  const { appViewServiceDid, chatServiceDid } = getAppViewConfig();
  const api = new Api(session, {
    onTokenRefreshError: (did) => auth.logout(did),
    bskyAppViewServiceDid: appViewServiceDid,
    chatAppViewServiceDid: chatServiceDid,
  });
  if (session) {
    const resolve = async (handle: string) => (await api.getProfile(handle)).did;
    identityResolver.ownServer = { name: "own server", resolve };
  }

  const preferencesProvider = new PreferencesProvider(api);
  const $media = new Signal.State<MediaTable>({});
  const draftMediaStore = loadedLater(
    async () => {
      const { DraftMediaStore } = await loadModule(() => import("./dataLayer/posting/draftMediaStore.ts"));
      return new DraftMediaStore(undefined, $media);
    },
    { $media },
  );
  const hiddenFeedItemsStore = new HiddenFeedItemsStore();
  const constellation = new Constellation();
  const dataLayer = new DataLayer(
    api,
    preferencesProvider,
    identityResolver,
    draftMediaStore,
    hiddenFeedItemsStore,
    constellation,
  );
  const router = new Router();
  const pluginService = new PluginService(
    preferencesProvider,
    session,
    dataLayer,
    hiddenFeedItemsStore,
    router,
    constellation,
    identityResolver,
  );
  const notifications = new NotificationServiceManager({ session, api, auth, router });

  const postComposerService = session
    ? new PostComposerService(dataLayer, identityResolver, pluginService, {
        draftsEnabled: await checkDraftsEnabled(auth),
      })
    : null;
  const newChatService = session
    ? new NewChatService(dataLayer, {
        groupChatsEnabled: await auth.hasScope("rpc:chat.bsky.group.createGroup"),
      })
    : null;
  const accountSwitcherService = session ? new AccountSwitcherService(dataLayer, auth) : null;
  const reportService = session
    ? loadedLater(async () => {
        const { ReportService } = await loadOrTell(() => import("./dialogs/reports/reportService.ts"));
        return new ReportService(dataLayer);
      })
    : null;
  const groupChatLinkService = new GroupChatLinkService(dataLayer, router);
  const interactionHandlers = new InteractionHandlers({
    session,
    dataLayer,
    postComposerService,
    reportService,
  });
  const profileHoverCardService = new ProfileHoverCardService(dataLayer, interactionHandlers);

  const context: ViewContext = {
    isAuthenticated: session !== null,
    api,
    auth,
    dataLayer,
    identityResolver,
    notificationService: notifications.notificationService,
    chatNotificationService: notifications.chatNotificationService,
    desktopNotificationService: notifications.desktopNotificationService,
    pushNotificationService: notifications.pushNotificationService,
    postComposerService,
    newChatService,
    accountSwitcherService,
    reportService,
    groupChatLinkService,
    pluginService,
    interactionHandlers,
    profileHoverCardService,
  };
  pluginService.setRenderContext({
    isAuthenticated: context.isAuthenticated,
    dataLayer,
    pluginService,
    postInteractionHandler: interactionHandlers.postInteractionHandler,
  });
  setUpIdentityPrecaching(dataLayer, identityResolver);
  startLoading(context, preferencesProvider);
  followPreferences(dataLayer, preferencesProvider);
  notifications.startAll();
  // The router's current page may still be on its way, while the one before it is being read.
  scrollLocks.setContainerProvider(() => document.querySelector<HTMLElement>(".page-visible"));
  holdPlace();
  preloadNotifications(context, router);
  return { router, context };
}

/** Leads every address to its screen, within the client's frame. */
function setUpRouter(router: Router, context: ViewContext): void {
  const { dataLayer, isAuthenticated } = context;
  const isOwnProfile = ({ handleOrDid }: RouteParams): boolean => {
    const currentUser = dataLayer.derived.$currentUser.get();
    if (!currentUser) return false;
    return !handleOrDid || handleOrDid === currentUser.did || handleOrDid === currentUser.handle;
  };
  registerRoutes(router, { isAuthenticated, isOwnProfile });
  router.renderRoute(({ view, params, layout, container }) =>
    (view as Screen | null)?.({
      root: container,
      layout: layout as MainLayout | null,
      router,
      params,
      context,
    }),
  );
  router.on("navigate", () => {
    closeOpenDialogs();
    // The page has to stand at its own offset again before the router reads it.
    scrollLocks.releaseAll();
  });
  router.setLayout(new MainLayout(context, router));
}

/** Its code has come with the client's; asked for only after the frame stands, it would let the browser draw that empty. */
async function getFirstScreen(router: Router): Promise<void> {
  if (window.location.pathname !== "/") return;
  // The router asks again, and says what is wrong.
  await Promise.resolve(router.match("/").viewGetter()).catch(() => {});
}

/** Signs the user in again, and shows the first screen. */
export async function main(): Promise<void> {
  setPressFailureNotice(() =>
    showToast("That didn't work. Check your connection and try again.", { style: "error" }),
  );
  if (isNative()) document.body.classList.add("native");
  await readyForQuestions();
  handleAppViewResetQueryParam();
  const { router, context } = await createServices();
  setUpRouter(router, context);
  // A message may hold a link before the first page stands. Loading the page anew would undo what the message tells.
  interceptLinks(router);
  ignoreForeignPresses();
  ignoreStrayClicks();
  keepTypedFields();
  const root = document.getElementById("app-root");
  if (!root) throw new Error("The page has no element for the client");
  await waitForFirstFeed(context.dataLayer);
  await getFirstScreen(router);
  router.mount(root);
  window.router = router;
  // A page that fails says so itself, within the client's frame, and comes by itself later.
  await router
    .load(window.location.pathname + window.location.search)
    .catch((error: unknown) => console.error("Error loading the first page:", error));

  context.postComposerService
    ?.reopen()
    .catch((error: unknown) => console.error("Error bringing back what was being written:", error));

  // On some mobile engines taps are swallowed after a back swipe while nobody listens for touches.
  document.addEventListener("touchstart", () => {}, { passive: true });
  window.addEventListener("native-reload", () => {
    hapticsImpactLight();
    skipQuestion();
    afterLockedWork(() => window.location.reload());
  });
  dispatchNativeRefreshEnded();
  void globalThis.allModules?.then(() =>
    addFromModule(
      () => import("./core/pageLife/lostMedia.ts"),
      ({ watchForLostMedia }) => watchForLostMedia(),
    ),
  );
}
