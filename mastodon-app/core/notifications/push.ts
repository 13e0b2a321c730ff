import type { mastodon } from "masto";
import { clientApi } from "../api/clients.ts";
import { getVapidKey } from "../api/instance.ts";
import { nullIfMissing } from "../api/isMissing.ts";
import { getAccounts } from "../storage/accounts.ts";

export const isPushSupported = () => "serviceWorker" in navigator && "PushManager" in window;

/** Whether there is anything to offer: servers without push have no key for it. */
export const canPush = () => isPushSupported() && Boolean(getVapidKey());

interface BrowserPush {
  registration?: ServiceWorkerRegistration;
  subscription?: PushSubscription | null;
}

/** Inside a host app there is no worker; waiting for one would never end. */
export async function getRegistrationAndSubscription(): Promise<BrowserPush> {
  const registration = await navigator.serviceWorker.getRegistration();
  const subscription = await registration?.pushManager.getSubscription();
  return { registration, subscription };
}

/** Which notifications the user wants, and from whom. */
export interface PushWishes {
  alerts: Record<string, boolean>;
  policy: string;
}

type ServerSubscription = mastodon.v1.WebPushSubscription & { policy?: string };

type SubscriptionResource = mastodon.rest.Client["v1"]["push"]["subscription"];

const getResource = () => clientApi().masto.v1.push.subscription;

export const createPushSubscription = (params: Parameters<SubscriptionResource["create"]>[0]) =>
  getResource().create(params);
export const fetchPushSubscription = () => getResource().fetch();
export const updatePushSubscription = (params: Parameters<SubscriptionResource["update"]>[0]) =>
  getResource().update(params);
export const removePushSubscription = () => getResource().remove();

function decodeKey(key: string): Uint8Array<ArrayBuffer> {
  const base64 = key.replaceAll("-", "+").replaceAll("_", "/");
  const padded = base64.padEnd(Math.ceil(base64.length / 4) * 4, "=");
  return Uint8Array.from(atob(padded), (letter) => letter.charCodeAt(0));
}

function isSameKey(a: ArrayBuffer | null | undefined, b: Uint8Array): boolean {
  const bytes = new Uint8Array(a ?? new ArrayBuffer());
  return bytes.length === b.length && bytes.every((byte, index) => byte === b[index]);
}

/** Whether another server sends to this browser: there is room for one. */
function isForeign({ options }: PushSubscription): boolean {
  const vapidKey = getVapidKey();
  const key = options.applicationServerKey;
  return Boolean(vapidKey && key && !isSameKey(key, decodeKey(vapidKey)));
}

export interface PushPair {
  subscription?: PushSubscription | null;
  backendSubscription?: ServerSubscription;
}

/** What the browser and the server have agreed on. Fails when they no longer mean the same. */
export async function getPushSubscription(): Promise<PushPair | undefined> {
  if (!isPushSupported()) return undefined;
  const { subscription: found } = await getRegistrationAndSubscription();
  const subscription = found && isForeign(found) ? undefined : found;
  const backendSubscription: ServerSubscription | undefined =
    (await nullIfMissing(fetchPushSubscription())) ?? undefined;
  if (subscription && backendSubscription) {
    if (subscription.endpoint !== backendSubscription.endpoint) {
      throw new PushMismatchError("Backend subscription endpoint changed");
    }
    if (backendSubscription.serverKey !== getVapidKey()) {
      throw new PushMismatchError("Backend subscription key and vapid key changed");
    }
  }
  return { subscription, backendSubscription };
}

/** Browser and server no longer belong together; the next change makes a new pair. */
export class PushMismatchError extends Error {
  override name = "PushMismatchError";
}

/** Makes the server send what the user wants, to this browser. */
export async function initPushSubscription(wishes: PushWishes): Promise<PushPair | undefined> {
  if (!isPushSupported()) return undefined;
  const { registration, subscription: known } = await getRegistrationAndSubscription();
  // The policy travels among the data, which the published types don't know.
  const data: object = { policy: wishes.policy, alerts: wishes.alerts };
  const create = (subscription: PushSubscription) => {
    const { endpoint = "", keys = {} } = subscription.toJSON();
    const { p256dh = "", auth = "" } = keys;
    // The types want the policy beside the data, where servers don't look for it.
    const wanted = { subscription: { endpoint, keys: { p256dh, auth } }, data };
    return createPushSubscription(wanted as Parameters<typeof createPushSubscription>[0]);
  };
  if (known && !isForeign(known)) {
    const updated = await updatePushSubscription({ data }).catch(() => undefined);
    // The server may still send to what this browser had before.
    const backendSubscription = updated?.endpoint === known.endpoint ? updated : await create(known);
    return { subscription: known, backendSubscription };
  }
  const vapidKey = getVapidKey();
  if (!vapidKey) throw new Error("No server key found");
  if (!registration) throw new Error("No service worker");
  await known?.unsubscribe();
  const subscription = await registration.pushManager.subscribe({
    userVisibleOnly: true,
    applicationServerKey: decodeKey(vapidKey),
  });
  return { subscription, backendSubscription: await create(subscription) };
}

/** Ends what this browser gets from the server with this key. The server needn't hear of it. */
export async function dropPushFrom(vapidKey: string): Promise<void> {
  if (!isPushSupported()) return;
  const { subscription } = await getRegistrationAndSubscription();
  const { applicationServerKey } = subscription?.options ?? {};
  if (isSameKey(applicationServerKey, decodeKey(vapidKey))) await subscription?.unsubscribe();
}

export async function unsubscribePush(): Promise<void> {
  if (!isPushSupported()) return;
  const { subscription } = await getRegistrationAndSubscription();
  if (!subscription) return;
  await removePushSubscription();
  // Another account on this server may get its notifications by the same subscription.
  const { instance } = clientApi();
  const users = getAccounts().filter((one) => one.accessToken && one.instanceURL === instance);
  if (users.length < 2 && !isForeign(subscription)) await subscription.unsubscribe();
}
