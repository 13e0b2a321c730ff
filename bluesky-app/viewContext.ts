import type { AccountSwitcherService } from "./accountSwitcherService.ts";
import type { Api } from "./api.ts";
import type { IdentityResolver } from "./atproto.ts";
import type { Auth } from "./auth.ts";
import type { ChatNotificationService } from "./chatNotificationService.ts";
import type { DataLayer } from "./dataLayer/dataLayer.ts";
import type { DesktopNotificationService } from "./desktopNotificationService.ts";
import type { GroupChatLinkService } from "./groupChatLinkService.ts";
import type { InteractionHandlers } from "./interactionHandlers.ts";
import type { MainLayout } from "./mainLayout.ts";
import type { NewChatService } from "./newChatService.ts";
import type { NotificationService } from "./notificationService.ts";
import type { PluginService } from "./plugins/pluginService.ts";
import type { PostComposerService } from "./postComposerService.ts";
import type { ProfileHoverCardService } from "./profileHoverCardService.ts";
import type { PushNotificationService } from "./push/pushNotificationService.ts";
import type { ReportService } from "./reportService.ts";
import type { RouteParams, Router } from "./router.ts";
import type { Operations } from "./utils.ts";

/** What `main` builds once and hands to every screen; null is what needs an account while nobody is signed in. */
export interface ViewContext {
  isAuthenticated: boolean;
  api: Api;
  auth: Auth;
  dataLayer: DataLayer;
  identityResolver: IdentityResolver;
  notificationService: NotificationService | null;
  chatNotificationService: ChatNotificationService | null;
  desktopNotificationService: DesktopNotificationService | null;
  pushNotificationService: PushNotificationService | null;
  postComposerService: PostComposerService | null;
  newChatService: NewChatService | null;
  accountSwitcherService: AccountSwitcherService | null;
  reportService: Operations<ReportService> | null;
  groupChatLinkService: GroupChatLinkService;
  pluginService: PluginService;
  interactionHandlers: InteractionHandlers;
  profileHoverCardService: ProfileHoverCardService;
}

/** What the plugin system draws with. */
export interface PluginRenderContext {
  isAuthenticated: boolean;
  dataLayer: DataLayer;
  pluginService: PluginService;
  postInteractionHandler: InteractionHandlers["postInteractionHandler"];
}

/** How every screen is called; `layout` is null for a page that stands alone. */
export interface ScreenCall {
  root: HTMLElement;
  layout: MainLayout | null;
  router: Router;
  params: RouteParams;
  context: ViewContext;
}
export type Screen = (call: ScreenCall) => Promise<void> | void;
