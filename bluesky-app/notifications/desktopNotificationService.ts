/*
 * Watches the two unread counts and shows a system notification when one of them rises. start sets
 * up an effect that compares the counts with the last ones seen and hands a rise to notify, which
 * stays silent unless the user has switched notifications on, permission is granted and no tab of
 * the client is being looked at. A click brings the window forward and opens the matching page
 * through the router.
 */
import type { Router } from "../core/router.ts";
import { effect } from "../core/signals.ts";
import { isTouchOnlyDevice } from "../core/utils.ts";
import type { ActiveTabMonitor } from "./activeTabMonitor.ts";
import type { ChatNotificationService } from "./chatNotificationService.ts";
import type { NotificationService } from "./notificationService.ts";

/**
 * The user's own switch, kept apart from the browser's permission, which a page can't take back
 * itself.
 */
const ENABLED_KEY = "system-notifications-enabled";
const ICON_URL = "/img/tavrel-logo-192.png";

export interface SystemNotification {
  title: string;
  body: string;
  tag: string;
  /** The path that a click opens. */
  url: string;
}

type NotificationRouter = Pick<Router, "currentPath" | "go" | "load" | "scrollStates">;

/** Opens a page at its top, where what is new stands, for somebody who comes back through a notification. */
export async function openFromNotification(router: NotificationRouter, path: string): Promise<void> {
  if (router.currentPath === path) {
    window.scrollTo({ top: 0, behavior: "instant" });
    await router.load(path);
  } else {
    // Forgets the remembered scroll position, so the page doesn't open where the user last left
    // it.
    router.scrollStates.delete(path);
    await router.go(path);
  }
}

/**
 * 1 gives "You have 1 unread notification", 3 gives "You have 3 unread notifications".
 */
function describeUnread(count: number, noun: string): string {
  return `You have ${count} unread ${noun}${count === 1 ? "" : "s"}`;
}

/** Tells of what is new by the notifications of the system while nobody looks at the client. */
export class DesktopNotificationService {
  readonly #notificationService: Pick<NotificationService, "$numNotifications">;
  readonly #chatNotificationService: Pick<ChatNotificationService, "$numNotifications">;
  readonly #router: NotificationRouter;
  readonly #activeTabMonitor: Pick<ActiveTabMonitor, "isAnyTabActive">;
  #lastActivity: number;
  #lastChat: number;

  constructor(
    notificationService: Pick<NotificationService, "$numNotifications">,
    chatNotificationService: Pick<ChatNotificationService, "$numNotifications">,
    router: NotificationRouter,
    activeTabMonitor: Pick<ActiveTabMonitor, "isAnyTabActive">,
  ) {
    this.#notificationService = notificationService;
    this.#chatNotificationService = chatNotificationService;
    this.#router = router;
    this.#activeTabMonitor = activeTabMonitor;
    // What is already counted at construction is the starting mark and isn't announced as new.
    this.#lastActivity = notificationService.$numNotifications.get() ?? 0;
    this.#lastChat = chatNotificationService.$numNotifications.get() ?? 0;
  }

  get isSupported(): boolean {
    return "Notification" in globalThis && !isTouchOnlyDevice();
  }

  /**
   * Read from storage at each use, so a switch made in another tab holds here too.
   */
  get isEnabled(): boolean {
    return localStorage.getItem(ENABLED_KEY) === "true";
  }

  get permissionState(): NotificationPermission | "unsupported" {
    return this.isSupported ? Notification.permission : "unsupported";
  }

  async requestPermission(): Promise<NotificationPermission | "unsupported"> {
    if (!this.isSupported) return "unsupported";
    const permission = await Notification.requestPermission();
    // Only a grant switches notifications on; another answer leaves the stored choice as it was.
    if (permission === "granted") localStorage.setItem(ENABLED_KEY, "true");
    return permission;
  }

  disable(): void {
    localStorage.removeItem(ENABLED_KEY);
  }

  start(): () => void {
    return effect(() => this.#announceRises(), { runWhenHidden: true });
  }

  /**
   * Both counts are read before any branch, so the effect depends on both whichever of them
   * changes.
   */
  #announceRises(): void {
    const activity = this.#notificationService.$numNotifications.get() ?? 0;
    const chat = this.#chatNotificationService.$numNotifications.get() ?? 0;
    if (activity > this.#lastActivity) {
      this.#announce({
        title: "New activity on Bluesky",
        body: describeUnread(activity, "notification"),
        tag: "tavrel-activity",
        url: "/notifications",
      });
    }
    if (chat > this.#lastChat) {
      this.#announce({
        title: "New message on Bluesky",
        body: describeUnread(chat, "conversation"),
        tag: "tavrel-chat",
        url: "/messages",
      });
    }
    // The marks follow falls as well: after 5, 3, 4 the step to 4 is announced. They also move
    // when notify stays silent, so a rise that the user saw in the client isn't announced later.
    this.#lastActivity = activity;
    this.#lastChat = chat;
  }

  #announce(notification: SystemNotification): void {
    // The effect doesn't wait for the promise, so a failure has to be caught here.
    this.notify(notification).catch((error: unknown) =>
      console.error("Could not show a notification", error),
    );
  }

  async notify({ title, body, tag, url }: SystemNotification): Promise<void> {
    if (!this.isEnabled || this.permissionState !== "granted") return;
    if (await this.#activeTabMonitor.isAnyTabActive()) return;
    // A notification replaces an earlier one with the same tag, so the counts don't pile up as
    // separate notices.
    const notification = new Notification(title, { body, tag, icon: ICON_URL });
    notification.addEventListener("click", () => {
      window.focus();
      notification.close();
      openFromNotification(this.#router, url).catch((error: unknown) =>
        console.error("Could not open the page of a notification", error),
      );
    });
  }
}
