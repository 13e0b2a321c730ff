import { PUBLIC_SITE_URL } from "../../core/config.ts";
import { leaveTo } from "../../core/pageLife/leavePage.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { isIOS, isStandalonePWA, isTouchOnlyDevice, loadModule, withTimeout } from "../../core/utils.ts";
import { KeyedQueue } from "../../dataLayer/keyedQueue.ts";
import { Api, ApiError, type PushRegistration } from "../../network/api.ts";
import type { AccountEntry, Auth, AuthSession } from "../../network/auth.ts";
import { findSubscription, subscribe } from "./browserSubscription.ts";
import type { PushServiceConfig } from "./serviceConfig.ts";

const ENABLED_KEY = "push-notifications-enabled";
const SERVICE_KEY = "push-notification-service";
const NEEDS_REAUTH_KEY = "push-notifications-needs-reauth";
const RETURN_EXPECTED_KEY = "push-notifications-return-expected";
const RETURN_PATH = "/settings/notifications";
/** Signing out and removing an account wait for these requests, so a silent server must not hold them up. */
const UNREGISTER_PATIENCE_MS = 5000;
/** The site's own domain, the other way round. */
const APP_ID = new URL(PUBLIC_SITE_URL).hostname.split(".").reverse().join(".");

export interface PushServicePreview {
  did: string;
  name: string;
  authUrl: string | null;
}
export interface ReassertResult {
  enabled: boolean;
  /** The service refuses this device, and the user hasn't been told yet. */
  newlyRevoked?: boolean;
}

/** Only those who use push messages need it. */
const loadServiceConfig = async (did: string) =>
  (await loadModule(() => import("./serviceConfig.ts"))).loadServiceConfig(did);

function store(key: string, value: string | null): void {
  if (value === null) localStorage.removeItem(key);
  else localStorage.setItem(key, value);
}

async function unregister(api: Api | null, registration: PushRegistration): Promise<void> {
  if (api) await withTimeout(() => api.unregisterPush(registration), UNREGISTER_PATIENCE_MS);
}

/** Keeps the page, which may belong to another account, where it is. */
function createApi(session: AuthSession, auth: Auth): Api {
  return new Api(session, {
    onTokenRefreshError: async () => {
      await auth.logout(session.did);
      throw new Error("The account has been signed out");
    },
  });
}

/** For a sign-out before the page has its services. */
export async function disablePush(auth: Auth): Promise<void> {
  const session = await auth.getSession();
  const service = session && new PushNotificationService(createApi(session, auth), auth);
  if (untrack(() => service?.isEnabled)) await service?.disable();
}

/**
 * Push messages to this device, through a service that the user chooses. Service and subscription belong to the
 * device; each of its accounts is registered with them.
 */
export class PushNotificationService {
  readonly api: Api;
  readonly auth: Auth;
  readonly $enabled = new Signal.State(localStorage.getItem(ENABLED_KEY) === "true");
  readonly $deviceServiceDid = new Signal.State<string | null>(localStorage.getItem(SERVICE_KEY));
  readonly $needsReauth = new Signal.State(localStorage.getItem(NEEDS_REAUTH_KEY) === "true");
  #chosenConfig: Promise<PushServiceConfig> | null = null;
  /** Registering and tearing down never run side by side. */
  readonly #turns = new KeyedQueue();

  constructor(api: Api, auth: Auth) {
    this.api = api;
    this.auth = auth;
  }

  get isSupported(): boolean {
    return (
      isTouchOnlyDevice() &&
      (isStandalonePWA() || !isIOS()) &&
      "Notification" in globalThis &&
      "serviceWorker" in navigator &&
      "PushManager" in globalThis
    );
  }
  /** Push would work once the app stands on the home screen. */
  get requiresInstall(): boolean {
    return !this.isSupported && isTouchOnlyDevice() && isIOS();
  }
  get isEnabled(): boolean {
    const isWanted = this.$enabled.get() && this.hasService;
    return isWanted && this.isSupported;
  }
  get serviceDid(): string | null {
    return this.$deviceServiceDid.get();
  }
  get hasService(): boolean {
    return this.serviceDid !== null;
  }
  get needsReauth(): boolean {
    return this.$needsReauth.get();
  }

  #setEnabled(isEnabled: boolean): void {
    store(ENABLED_KEY, isEnabled ? "true" : null);
    this.$enabled.set(isEnabled);
  }
  #setNeedsReauth(needsReauth: boolean): void {
    store(NEEDS_REAUTH_KEY, needsReauth ? "true" : null);
    this.$needsReauth.set(needsReauth);
  }

  async previewService(did: string): Promise<PushServicePreview> {
    const { name = did, authUrl = null } = await this._loadServiceConfig(did);
    return { did, name, authUrl };
  }

  async selectService(did: string): Promise<void> {
    await this.#changeService(did);
  }

  async clearService(): Promise<void> {
    await this.#changeService(null);
  }

  /** Push stays off until it is enabled with the new service. */
  async #changeService(did: string | null): Promise<void> {
    await this.#inTurn(async () => {
      if (did === untrack(() => this.serviceDid)) return;
      if (untrack(() => this.isEnabled)) await this.#tearDown();
      this.#chosenConfig = null;
      this.#setNeedsReauth(false);
      store(SERVICE_KEY, did);
      this.$deviceServiceDid.set(did);
    });
  }

  async fetchServiceConfig(): Promise<PushServiceConfig> {
    const did = untrack(() => this.serviceDid);
    if (!did) throw new Error("No notification service selected");
    return this._loadServiceConfig(did);
  }

  /** The chosen service's description is kept; those of others are only looked at. */
  async _loadServiceConfig(did: string): Promise<PushServiceConfig> {
    if (did !== untrack(() => this.serviceDid)) return loadServiceConfig(did);
    if (this.#chosenConfig) return this.#chosenConfig;
    const loading = loadServiceConfig(did);
    this.#chosenConfig = loading;
    loading.catch(() => {
      if (this.#chosenConfig === loading) this.#chosenConfig = null;
    });
    return loading;
  }

  /** Completes once push is on, or leaves the page for the service's own. Ask for the permission first. */
  async startEnableFlow({ chatPreviews = false }: { chatPreviews?: boolean } = {}): Promise<void> {
    const config = await this.fetchServiceConfig();
    if (!config.authUrl) {
      await this.#enable(config);
      return;
    }
    const url = new URL(config.authUrl);
    // Any other scheme would run or open something in the client's own name.
    if (url.protocol !== "https:" && url.protocol !== "http:") {
      throw new Error("The notification service's page has no web address");
    }
    url.searchParams.set("login_hint", this.api.session.did);
    url.searchParams.set("return_url", window.location.origin + RETURN_PATH);
    url.searchParams.set("chat_previews", chatPreviews ? "1" : "0");
    store(RETURN_EXPECTED_KEY, "true");
    await leaveTo(url.href);
  }

  /** Whether the page that asks was left for the service's own; true once. Anybody can link to its return address. */
  takeExpectedReturn(): boolean {
    const isExpected = localStorage.getItem(RETURN_EXPECTED_KEY) !== null;
    store(RETURN_EXPECTED_KEY, null);
    return isExpected;
  }

  /** For the return from the service's page. */
  async completeEnableFlow(): Promise<void> {
    await this.#enable(await this.fetchServiceConfig());
  }

  async #enable(config: PushServiceConfig): Promise<void> {
    // The settings screen knows this message and tells the user where to allow notifications.
    if (Notification.permission === "denied") throw new Error("denied");
    await this.#inTurn(() => this._subscribeAndRegister(config));
  }

  #inTurn<T>(task: () => Promise<T>): Promise<T> {
    return this.#turns.run("push", task);
  }

  async _subscribeAndRegister(config: PushServiceConfig): Promise<void> {
    const subscription = await subscribe(config.vapidPublicKey);
    const registration = this.#describe(subscription);
    if (!registration) throw new Error("No notification service selected");
    await this.api.registerPush(registration);
    this.#setEnabled(true);
    this.#setNeedsReauth(false);
  }

  #describe(subscription: PushSubscription): PushRegistration | null {
    const serviceDid = untrack(() => this.serviceDid);
    if (!serviceDid) return null;
    return { serviceDid, token: JSON.stringify(subscription), platform: "web", appId: APP_ID };
  }

  /** Registers this device again at every start: for an account that is new here, or a key that has changed. */
  async reassertIfEnabled(): Promise<ReassertResult> {
    if (!untrack(() => this.isEnabled)) return { enabled: false };
    if (Notification.permission !== "granted") {
      this.#setEnabled(false);
      return { enabled: false };
    }
    try {
      await this.fetchServiceConfig();
      await this.#inTurn(async () => {
        // Push may have been switched off, or moved to another service, while this one was answering.
        if (!untrack(() => this.isEnabled)) return;
        await this._subscribeAndRegister(await this.fetchServiceConfig());
      });
    } catch (error) {
      if (error instanceof ApiError && (error.status === 401 || error.status === 403)) {
        const newlyRevoked = !untrack(() => this.needsReauth);
        this.#setNeedsReauth(true);
        return { enabled: true, newlyRevoked };
      }
      console.error("Failed to re-assert push registration", error);
    }
    return { enabled: untrack(() => this.isEnabled) };
  }

  disable(): Promise<void> {
    return this.#inTurn(() => this.#tearDown());
  }

  async #tearDown(): Promise<void> {
    this.#setEnabled(false);
    this.#setNeedsReauth(false);
    const subscription = await findSubscription();
    if (!subscription) return;
    const registration = this.#describe(subscription);
    try {
      // First, so that the device is silent whatever becomes of the rest.
      await subscription.unsubscribe();
    } finally {
      if (registration) await this.#unregisterEverywhere(registration);
    }
  }

  async #unregisterEverywhere(registration: PushRegistration): Promise<void> {
    try {
      await unregister(this.api, registration);
    } catch (error) {
      console.error("Failed to unregister push subscription", error);
    }
    for (const { did } of await this.#listAccounts()) {
      if (did === this.api.session.did) continue;
      try {
        await unregister(await this.#getApiOf(did), registration);
      } catch (error) {
        console.error("Failed to unregister push for another account", error);
      }
    }
  }

  async #listAccounts(): Promise<AccountEntry[]> {
    try {
      return await this.auth.listAccounts();
    } catch (error) {
      console.warn("Failed to list accounts for push teardown", error);
      return [];
    }
  }

  async #getApiOf(did: string): Promise<Api | null> {
    const session = await this.auth.getSession(did);
    return session && createApi(session, this.auth);
  }

  /** For an account that is about to leave this device; the others keep their push messages. */
  async unregisterAccount(did: string): Promise<void> {
    const subscription = await findSubscription();
    const registration = subscription && this.#describe(subscription);
    if (registration) await unregister(await this.#getApiOf(did), registration);
  }
}
