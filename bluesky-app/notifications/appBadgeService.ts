import { effect } from "../core/signals.ts";
import { isTouchOnlyDevice, noop } from "../core/utils.ts";
import type { ChatNotificationService } from "./chatNotificationService.ts";
import type { NotificationService } from "./notificationService.ts";
import type { PushNotificationService } from "./push/pushNotificationService.ts";

/** Shows what is unread on the icon of the installed app. */
export class AppBadgeService {
  readonly #notificationService: Pick<NotificationService, "$numNotifications"> | null;
  readonly #chatNotificationService: Pick<ChatNotificationService, "$numNotifications"> | null;
  readonly #pushNotificationService: Pick<PushNotificationService, "isEnabled"> | null;

  constructor(
    notificationService: Pick<NotificationService, "$numNotifications"> | null,
    chatNotificationService: Pick<ChatNotificationService, "$numNotifications"> | null,
    pushNotificationService: Pick<PushNotificationService, "isEnabled"> | null,
  ) {
    this.#notificationService = notificationService;
    this.#chatNotificationService = chatNotificationService;
    this.#pushNotificationService = pushNotificationService;
  }

  start(): () => void {
    // The icon is looked at while the page is not.
    return effect(() => this.#update(), { runWhenHidden: true });
  }

  #update(): void {
    const activity = this.#notificationService?.$numNotifications.get() ?? 0;
    const chat = this.#chatNotificationService?.$numNotifications.get() ?? 0;
    const isPushEnabled = this.#pushNotificationService?.isEnabled ?? false;
    if (!("setAppBadge" in navigator)) return;
    // Without push nothing would take the number off a phone's icon again once the app is closed.
    const total = !isTouchOnlyDevice() || isPushEnabled ? activity + chat : 0;
    const badge = total > 0 ? navigator.setAppBadge(total) : navigator.clearAppBadge();
    badge.catch(noop);
  }
}
