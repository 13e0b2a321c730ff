import type { RouteParams, Router } from "./core/router.ts";
import type { Operations } from "./core/utils.ts";
import type { DataLayer } from "./dataLayer/dataLayer.ts";
import type { GroupChatLinkService } from "./dialogs/chat/groupChatLinkService.ts";
import type { NewChatService } from "./dialogs/chat/newChatService.ts";
import type { PostComposerService } from "./dialogs/composer/postComposerService.ts";
import type { ProfileHoverCardService } from "./dialogs/hover-card/profileHoverCardService.ts";
import type { AccountSwitcherService } from "./dialogs/people/accountSwitcherService.ts";
import type { ReportService } from "./dialogs/reports/reportService.ts";
import type { InteractionHandlers } from "./interactionHandlers/interactionHandlers.ts";
import type { Api } from "./network/api.ts";
import type { IdentityResolver } from "./network/atproto.ts";
import type { Auth } from "./network/auth.ts";
import type { ChatNotificationService } from "./notifications/chatNotificationService.ts";
import type { DesktopNotificationService } from "./notifications/desktopNotificationService.ts";
import type { NotificationService } from "./notifications/notificationService.ts";
import type { PushNotificationService } from "./notifications/push/pushNotificationService.ts";
import type { PluginService } from "./plugins/pluginService.ts";
import type { MainLayout } from "./views/layout/mainLayout.ts";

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

/** How every screen is called; `layout` is null for a page that stands alone. */
export interface ScreenCall {
  root: HTMLElement;
  layout: MainLayout | null;
  router: Router;
  params: RouteParams;
  context: ViewContext;
}
export type Screen = (call: ScreenCall) => Promise<void> | void;
