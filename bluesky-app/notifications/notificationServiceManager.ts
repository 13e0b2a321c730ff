/*
 * Builds the notification services for one session and gives back a single function that ends them
 * all. The two count services are handed to the desktop and badge services, which depend on them.
 * With no session those fields stay null, while the tab monitor still runs and the icon badge is
 * still reset. Messages from the service worker either refresh both counts or open a path through
 * the router.
 */
import { html } from "lit-html";
import { showToast } from "../core/page/toasts.ts";
import type { Router } from "../core/router.ts";
import type { Api } from "../network/api.ts";
import type { Auth } from "../network/auth.ts";
import { type ActiveTabMonitor, startActiveTabMonitor } from "./activeTabMonitor.ts";
import { AppBadgeService } from "./appBadgeService.ts";
import { ChatNotificationService } from "./chatNotificationService.ts";
import { DesktopNotificationService, openFromNotification } from "./desktopNotificationService.ts";
import { NotificationService } from "./notificationService.ts";
import { PushNotificationService } from "./push/pushNotificationService.ts";

const REAUTH_TOAST_MS = 8000;

/** Builds the notification services of the page and starts them together. */
export class NotificationServiceManager {
  readonly notificationService: NotificationService | null;
  readonly chatNotificationService: ChatNotificationService | null;
  readonly pushNotificationService: PushNotificationService | null;
  readonly desktopNotificationService: DesktopNotificationService | null;
  readonly appBadgeService: AppBadgeService | null;
  readonly activeTabMonitor: ActiveTabMonitor;
  readonly #router: Router;

  constructor({
    session,
    api,
    auth,
    router,
  }: { session: object | null; api: Api; auth: Auth; router: Router }) {
    this.#router = router;
    // Runs without an account too: it tells the other tabs that somebody is looking at this one.
    this.activeTabMonitor = startActiveTabMonitor();
    const activity = session ? new NotificationService(api) : null;
    const chat = session ? new ChatNotificationService(api) : null;
    const push = session ? new PushNotificationService(api, auth) : null;
    this.notificationService = activity;
    this.chatNotificationService = chat;
    this.pushNotificationService = push;
    // Both counts hang on the same session, so they are either both there or both null; the check
    // also narrows the types.
    this.desktopNotificationService =
      activity && chat ? new DesktopNotificationService(activity, chat, router, this.activeTabMonitor) : null;
    this.appBadgeService = activity && chat ? new AppBadgeService(activity, chat, push) : null;
  }

  /**
   * The monitor has been running since the constructor, and in this class only the returned
   * function stops it.
   */
  startAll(): () => void {
    const stops = [this.#listenToWorker()];
    for (const service of [
      this.notificationService,
      this.chatNotificationService,
      this.desktopNotificationService,
      // The number of an account that has signed out leaves the icon.
      this.appBadgeService ?? new AppBadgeService(null, null, null),
    ]) {
      if (service) stops.push(service.start());
    }
    // Not awaited, so a slow push service can't delay the stop function; failures are caught
    // inside.
    void this.#reassertPush();
    return () => {
      for (const stop of stops) stop();
      this.activeTabMonitor.stop();
    };
  }

  #listenToWorker(): () => void {
    // Where there are no service workers, an empty stop function keeps the list in startAll
    // uniform.
    if (!("serviceWorker" in navigator)) return () => {};
    const { serviceWorker } = navigator;
    const onMessage = (event: MessageEvent<unknown>) => this.#onWorkerMessage(event);
    serviceWorker.addEventListener("message", onMessage);
    return () => serviceWorker.removeEventListener("message", onMessage);
  }

  #onWorkerMessage({ data, ports }: MessageEvent<unknown>): void {
    // Message data can have any shape, so whatever isn't an object with a type is ignored.
    if (typeof data !== "object" || data === null || !("type" in data)) return;
    if (data.type === "push-received") {
      // The message isn't read for which count has changed. Each fetch has its own catch, so one
      // failing leaves the other alone.
      for (const service of [this.notificationService, this.chatNotificationService]) {
        service
          ?.fetchNumNotifications()
          .catch((error: unknown) => console.error("Could not refresh the unread count", error));
      }
    }
    if (data.type === "open-path" && "path" in data && typeof data.path === "string") {
      // The worker loads the page anew when nobody answers.
      ports[0]?.postMessage(true);
      // Opening the page comes after the answer, so a slow load can't look like silence.
      openFromNotification(this.#router, data.path).catch((error: unknown) =>
        console.error("Could not open the page of a notification", error),
      );
    }
  }

  async #reassertPush(): Promise<void> {
    try {
      const result = await this.pushNotificationService?.reassertIfEnabled();
      // Stops for a missing push service (undefined), for push that is off, and for a refusal
      // already reported at an earlier start.
      if (!result?.newlyRevoked) return;
      showToast(
        html`<span
          >Push notifications need to be re-authorized. <a href="/settings/notifications">Settings</a></span
        >`,
        { style: "warning", timeout: REAUTH_TOAST_MS },
      );
    } catch (error) {
      console.error("Failed to re-assert push registration", error);
    }
  }
}
