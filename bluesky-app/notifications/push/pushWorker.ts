/** The push worker: turns push messages into notifications, also while no page of the client is open. */
export {};

interface Client {
  readonly url: string;
  readonly focused: boolean;
  postMessage(message: unknown, transfer?: Transferable[]): void;
  focus(): Promise<Client>;
  /** Missing where the platform lets no worker do it. */
  navigate?(url: string): Promise<Client | null>;
}
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface PushMessageEvent extends WorkerEvent {
  readonly data: { json(): unknown } | null;
}
interface NotificationClickEvent extends WorkerEvent {
  readonly notification: Notification;
}
/** What this file uses of a service worker's global object, which the page's types don't have. */
interface PushWorkerScope {
  readonly location: { readonly origin: string };
  readonly navigator: { readonly userAgent: string; setAppBadge?(count: number): Promise<void> };
  readonly registration: {
    showNotification(title: string, options: NotificationOptions): Promise<void>;
    getNotifications(filter: { tag: string }): Promise<readonly Notification[]>;
  };
  readonly clients: {
    matchAll(options: { type: "window"; includeUncontrolled: boolean }): Promise<readonly Client[]>;
    openWindow(url: string): Promise<Client | null>;
  };
  addEventListener(type: "push", listener: (event: PushMessageEvent) => void): void;
  addEventListener(type: "notificationclick", listener: (event: NotificationClickEvent) => void): void;
}

const worker = self as unknown as PushWorkerScope;
const ICON_URL = "/img/tavrel-logo-192.png";
const PAGE_ANSWER_LIMIT_MS = 1000;

/** Only seen by platforms, which want one for every message. */
const UNSEEN_TAG = "unseen";

/** Apple takes the permission away from clients that let a message pass without a notification. */
const mustAlwaysNotify = () => /applewebkit(?!.*chrome)/i.test(worker.navigator.userAgent);

const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback);

function readPayload({ data }: PushMessageEvent): Record<string, unknown> {
  if (!data) return {};
  try {
    const payload: unknown = data.json();
    return typeof payload === "object" && payload !== null ? { ...payload } : {};
  } catch (error) {
    console.error("[sw] failed to parse push payload", error);
    return {};
  }
}

const listWindows = () => worker.clients.matchAll({ type: "window", includeUncontrolled: true });

async function showForAMoment(title: string): Promise<void> {
  const { registration } = worker;
  await registration.showNotification(title, { tag: UNSEEN_TAG, icon: ICON_URL, silent: true });
  for (const shown of await registration.getNotifications({ tag: UNSEEN_TAG })) shown.close();
}

async function showMessage(payload: Record<string, unknown>): Promise<void> {
  const title = textOr(payload.title, "Tavrel");
  const focused = (await listWindows()).filter((client) => client.focused);
  if (focused.length > 0) {
    for (const client of focused) client.postMessage({ type: "push-received" });
    if (mustAlwaysNotify()) await showForAMoment(title);
    return;
  }
  await worker.registration.showNotification(title, {
    body: textOr(payload.body, ""),
    tag: textOr(payload.tag, ""),
    icon: ICON_URL,
    data: { url: textOr(payload.url, "/") },
  });
}

async function showBadge(count: unknown): Promise<void> {
  if (typeof count !== "number") return;
  try {
    await worker.navigator.setAppBadge?.(count);
  } catch (error) {
    console.error("[sw] failed to set app badge", error);
  }
}

worker.addEventListener("push", (event) => {
  const payload = readPayload(event);
  event.waitUntil(Promise.all([showMessage(payload), showBadge(payload.badge)]));
});

/** The address that a push message names, if it is one of the web; else the start page. */
function readTarget(notification: Notification): URL {
  const { origin } = worker.location;
  const url: unknown = notification.data?.url;
  const start = new URL("/", origin);
  if (typeof url !== "string" || !URL.canParse(url, origin)) return start;
  const target = new URL(url, origin);
  return target.protocol === "https:" || target.protocol === "http:" ? target : start;
}

/** Lets the page open the path by itself, which keeps what is being written there. False when it doesn't answer. */
function askToOpen(client: Client, path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    const finish = (hasAnswered: boolean) => {
      clearTimeout(timer);
      port1.close();
      resolve(hasAnswered);
    };
    const timer = setTimeout(() => finish(false), PAGE_ANSWER_LIMIT_MS);
    port1.onmessage = () => finish(true);
    try {
      client.postMessage({ type: "open-path", path }, [port2]);
    } catch {
      finish(false);
    }
  });
}

async function open(target: URL): Promise<void> {
  const { origin } = worker.location;
  const client =
    target.origin === origin && (await listWindows()).find(({ url }) => new URL(url).origin === origin);
  if (!client) {
    await worker.clients.openWindow(target.href);
    return;
  }
  await client.focus();
  if (await askToOpen(client, target.pathname + target.search + target.hash)) return;
  await client.navigate?.(target.href);
}

worker.addEventListener("notificationclick", (event) => {
  event.notification.close();
  event.waitUntil(open(readTarget(event.notification)));
});
