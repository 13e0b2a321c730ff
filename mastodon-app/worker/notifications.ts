interface PushMessage {
  access_token?: string;
  title?: string;
  body?: string;
  icon?: string;
  notification_id?: string | number;
  notification_type?: string;
  preferred_locale?: string;
}

const worker = self as unknown as ServiceWorkerGlobalScope;

/** Shows what the user's server has sent. */
export function handlePush(event: PushEvent): void {
  if (!event.data) return;
  const message: PushMessage = event.data.json();
  const {
    access_token,
    notification_type,
    title = "",
    body,
    icon,
    notification_id,
    preferred_locale,
  } = message;
  if (notification_type === "mention" && "setAppBadge" in navigator) {
    void navigator.setAppBadge(1).catch(() => {});
  }
  const options = {
    body,
    icon,
    dir: "auto" as const,
    badge: new URL("./logo-badge-72.png", worker.registration.scope).href,
    lang: preferred_locale,
    tag: String(notification_id ?? ""),
    timestamp: Date.now(),
    data: { access_token, notification_type },
  };
  event.waitUntil(worker.registration.showNotification(title, options));
}

/** The compose window lies in the same scope and knows no notifications. */
const isMainPage = ({ url }: WindowClient) => !new URL(url).pathname.endsWith("/compose/");

async function openNotification(notification: Notification): Promise<void> {
  const data: { access_token?: string } = notification.data ?? {};
  const message = { type: "notification", id: notification.tag, accessToken: data.access_token };
  const clients = await worker.clients.matchAll({ type: "window", includeUncontrolled: true });
  const pages = clients.filter(isMainPage);
  const page =
    pages.find(({ focused }) => focused) ??
    pages.find(({ visibilityState }) => visibilityState === "visible") ??
    pages[0];
  if (page && "navigate" in page) {
    await page.focus();
    page.postMessage(message);
  } else {
    const opened = await worker.clients.openWindow(
      new URL("./#/notifications", worker.registration.scope).href,
    );
    opened?.postMessage(message);
  }
  notification.close();
}

export function handleNotificationClick(event: NotificationEvent): void {
  event.waitUntil(openNotification(event.notification));
}
