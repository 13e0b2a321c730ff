import { decodeBase64Url, withTimeout } from "../../core/utils.ts";

const WORKER_PATH = "/sw.js";
const WORKER_START_LIMIT_MS = 10_000;

/** A browser that reports no key is taken at its word. */
function hasKey(subscription: PushSubscription, key: Uint8Array): boolean {
  const { applicationServerKey } = subscription.options;
  if (!applicationServerKey) return true;
  const current = new Uint8Array(applicationServerKey);
  return current.length === key.length && current.every((byte, index) => byte === key[index]);
}

/** This device's subscription under a service's key, made when there is none; one under another key goes. */
export async function subscribe(vapidPublicKey: string): Promise<PushSubscription> {
  await navigator.serviceWorker.register(WORKER_PATH);
  const { pushManager } = await withTimeout(() => navigator.serviceWorker.ready, WORKER_START_LIMIT_MS);
  const key = decodeBase64Url(vapidPublicKey);
  const existing = await pushManager.getSubscription();
  if (existing && hasKey(existing, key)) return existing;
  await existing?.unsubscribe();
  return pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key });
}

export async function findSubscription(): Promise<PushSubscription | null> {
  if (!("serviceWorker" in navigator)) return null;
  const registration = await navigator.serviceWorker.getRegistration(WORKER_PATH);
  return (await registration?.pushManager?.getSubscription()) ?? null;
}
