/*
 * Tests the push service against a stubbed phone: storage, permission, push manager and network
 * are small fakes that the tests change between steps. A new service object over the same storage
 * stands for the next start of the page, since the service reads its state from storage when it is
 * built. Several tests hold back a network answer to check what happens when the user acts in the
 * meantime. The others cover enabling, refusals, key changes and the teardown across all accounts
 * of the device.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createRefusal } from "../../dataLayer/requests/fixture.ts";
import type { Api } from "../../network/api.ts";
import { RefreshTokenError } from "../../network/auth/errors.ts";
import type { Auth } from "../../network/auth.ts";
import { disablePush, PushNotificationService } from "./pushNotificationService.ts";

const SERVICE = "did:web:push.example";
const ME = "did:plc:me";
const KEY = "BAEC";
const storage = new Map<string, string>();
/**
 * An object, so that the Notification stub sees a value changed in the middle of a test.
 */
const permission = { value: "granted" };
let config: Record<string, unknown>;
/**
 * The one subscription the browser holds: subscribe fills it and unsubscribe empties it.
 */
let device: { subscription: ReturnType<typeof makeSubscription> | null };
let service: PushNotificationService;
const registerPush = vi.fn(async (_registration: object) => {});
const unregisterPush = vi.fn(async (_registration: object) => {});
const logout = vi.fn(async () => {});
/** Requests of the other accounts of this device. */
const otherFetch = vi.fn(async (_url: string, _options?: RequestInit) => new Response("{}"));
/**
 * Reads the config at the time of the call and builds a new response each time, since a body can
 * be read only once.
 */
const fetchConfig = vi.fn(async () => Response.json(config));

function makeSubscription(key: Uint8Array) {
  return {
    options: { applicationServerKey: key.buffer },
    // The endpoint carries the bytes of the key, such as 4,1,2, so a test can tell which key the
    // device is subscribed under.
    toJSON: () => ({ endpoint: `https://push.example/${key.join()}` }),
    unsubscribe: vi.fn(async () => {
      device.subscription = null;
      return true;
    }),
  };
}
const subscribe = vi.fn(async ({ applicationServerKey }: { applicationServerKey: Uint8Array }) => {
  device.subscription = makeSubscription(applicationServerKey);
  return device.subscription;
});

function createService() {
  // Two accounts can be signed in to; did:plc:gone is listed below but has no session, so the
  // teardown passes over it.
  const sessions = new Map(
    ["did:plc:one", "did:plc:two"].map((did) => [
      did,
      { did, serviceEndpoint: `https://${did}`, fetch: otherFetch },
    ]),
  );
  const api = { session: { did: ME }, registerPush, unregisterPush } as unknown as Api;
  const auth = {
    logout,
    listAccounts: async () => [ME, "did:plc:one", "did:plc:gone", "did:plc:two"].map((did) => ({ did })),
    // The default stands for the call without a did, with which disablePush asks for the current
    // account.
    getSession: async (did = "did:plc:one") => sessions.get(did) ?? null,
  } as unknown as Auth;
  return new PushNotificationService(api, auth);
}

beforeEach(async () => {
  vi.clearAllMocks();
  storage.clear();
  permission.value = "granted";
  config = { name: "Push", vapidPublicKey: KEY };
  device = { subscription: null };
  const pushManager = { getSubscription: async () => device.subscription, subscribe };
  // Has to be in place before a service is built, because its fields read storage at once.
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
    removeItem: (key: string) => storage.delete(key),
  });
  // This navigator, the matchMedia answer, PushManager and Notification together make isSupported
  // true; without one of them isEnabled would stay false.
  vi.stubGlobal("navigator", {
    userAgent: "phone",
    maxTouchPoints: 5,
    serviceWorker: {
      register: async () => {},
      ready: Promise.resolve({ pushManager }),
      getRegistration: async () => ({ pushManager }),
    },
  });
  vi.stubGlobal("matchMedia", (query: string) => ({ matches: query.includes("hover: none") }));
  vi.stubGlobal("PushManager", class {});
  vi.stubGlobal("Notification", {
    get permission() {
      return permission.value;
    },
  });
  // A plain object, so setting href records the address and leaves nothing.
  vi.stubGlobal("window", { location: { origin: "https://app.example", href: "" } });
  // The DID document leads to the service's endpoint, and every other address gets the service
  // config.
  vi.stubGlobal("fetch", async (url: string) =>
    url.endsWith("/did.json")
      ? Response.json({ service: [{ id: "#bsky_notif", serviceEndpoint: "https://push.example" }] })
      : fetchConfig(),
  );
  vi.spyOn(console, "error").mockReturnValue();
  service = createService();
  // Push is still off, so choosing the service tears nothing down and only stores the choice.
  await service.selectService(SERVICE);
});

test("a service without a page of its own registers this device at once", async () => {
  // The config has no authUrl, so the flow subscribes and registers without leaving the page.
  await service.startEnableFlow();
  expect(registerPush).toHaveBeenCalledExactlyOnceWith({
    serviceDid: SERVICE,
    token: '{"endpoint":"https://push.example/4,1,2"}',
    platform: "web",
    appId: "example.tavrel",
  });
  expect(service.isEnabled).toBe(true);
  // A second object knows it only from storage.
  expect(createService().isEnabled).toBe(true);
});

test("the service's own page is told where to come back to", async () => {
  config.authUrl = "https://push.example/allow?theme=dark";
  // Not awaited, since this flow ends by leaving the page; the address is watched instead.
  void service.startEnableFlow({ chatPreviews: true });
  await vi.waitFor(() => expect(window.location.href).not.toBe(""));
  // The theme that the service put in its own address survives, with the client's parameters added
  // to it.
  expect(Object.fromEntries(new URL(window.location.href).searchParams)).toEqual({
    theme: "dark",
    login_hint: ME,
    return_url: "https://app.example/settings/notifications",
    chat_previews: "1",
  });
  expect(registerPush).not.toHaveBeenCalled();
  // The page that it comes back to is another one.
  const returned = createService();
  // The mark is in storage, so the new page finds it; the first call removes it, and the second
  // finds nothing.
  expect([returned.takeExpectedReturn(), returned.takeExpectedReturn()]).toEqual([true, false]);
});

test("a service can't have script run in the client's name", async () => {
  // Parses as a valid URL, so only the check of the scheme stops it, before the address is
  // touched.
  config.authUrl = "javascript:alert(document.cookie)";
  await expect(service.startEnableFlow()).rejects.toThrow("no web address");
  expect(window.location.href).toBe("");
});

test("without permission nothing is subscribed, and the next start switches push off", async () => {
  permission.value = "denied";
  // Thrown before the task is queued, so no subscription is attempted.
  await expect(service.completeEnableFlow()).rejects.toThrow(/^denied$/);
  expect(subscribe).not.toHaveBeenCalled();
  permission.value = "granted";
  await service.completeEnableFlow();
  // Anything but granted switches push off at a start, while enabling is refused up front only for
  // denied.
  permission.value = "default";
  expect(await service.reassertIfEnabled()).toEqual({ enabled: false });
  expect(createService().isEnabled).toBe(false);
});

test("a service that has changed its key gets a new subscription at the next start", async () => {
  await service.startEnableFlow();
  const first = device.subscription!;
  // Differs from KEY in its last byte, so the existing subscription no longer matches. A new
  // service is needed to see it, as the old one keeps the config it has loaded.
  config.vapidPublicKey = "BAED";
  expect(await createService().reassertIfEnabled()).toEqual({ enabled: true });
  expect(first.unsubscribe).toHaveBeenCalled();
  expect(registerPush).toHaveBeenCalledTimes(2);
  expect(await createService().reassertIfEnabled()).toEqual({ enabled: true });
  // Two for three starts: the first key, the changed key, and then a match that reuses the
  // subscription.
  expect(subscribe).toHaveBeenCalledTimes(2);
});

test("who is signed out as the page starts gets no more push messages here", async () => {
  await service.startEnableFlow();
  // Builds its own service from storage, as this happens before the page has one.
  await disablePush(service.auth);
  expect(device.subscription).toBeNull();
  expect(createService().isEnabled).toBe(false);
});

test("a refusal at start is news once; a success forgets it", async () => {
  await service.startEnableFlow();
  // Two starts are refused, with 401 and then 403; the third falls back to the mock's normal
  // success.
  registerPush.mockRejectedValueOnce(createRefusal(401)).mockRejectedValueOnce(createRefusal(403));
  expect(await createService().reassertIfEnabled()).toEqual({ enabled: true, newlyRevoked: true });
  // The first refusal has stored the mark, so this one isn't new. Push counts as enabled
  // throughout, because a refusal doesn't switch it off.
  expect(await createService().reassertIfEnabled()).toEqual({ enabled: true, newlyRevoked: false });
  const next = createService();
  expect(next.needsReauth).toBe(true);
  await next.reassertIfEnabled();
  expect(next.needsReauth).toBe(false);
});

test("switched off while the service was answering, push stays off", async () => {
  await service.startEnableFlow();
  const started = createService();
  // A placeholder that is replaced at once, since a promise runs its executor while it is being
  // built.
  let answer = (_response: Response) => {};
  fetchConfig.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  // Waits for the config outside the queue, which leaves disable free to take its turn first. When
  // its own turn comes, it finds push off and registers nothing.
  const reasserted = started.reassertIfEnabled();
  await started.disable();
  answer(Response.json(config));
  expect(await reasserted).toEqual({ enabled: false });
  expect(device.subscription).toBeNull();
  expect(createService().isEnabled).toBe(false);
});

test("moved to another service while the old one was answering, the device keeps the new one's key", async () => {
  await service.startEnableFlow();
  const started = createService();
  // A copy, because the key in config is changed below while the old service still has to answer
  // with the old one.
  const oldConfig = { ...config };
  let answer = (_response: Response) => {};
  fetchConfig.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const reasserted = started.reassertIfEnabled();
  config.vapidPublicKey = "BAED";
  await started.selectService("did:web:other.example");
  await started.startEnableFlow();
  answer(Response.json(oldConfig));
  // The late answer isn't used for subscribing: inside its turn the service asks for the config of
  // whichever service is chosen by then.
  expect(await reasserted).toEqual({ enabled: true });
  // Ends in 3 for the new key, where the old one ended in 2.
  expect(JSON.stringify(device.subscription)).toContain("4,1,3");
});

test("another service is chosen: the old one loses the device and every account, also one that can't sign in", async () => {
  await service.startEnableFlow();
  // Meets the first of the other accounts, did:plc:one, whose session can't be renewed and which
  // is therefore signed out.
  otherFetch.mockRejectedValueOnce(new RefreshTokenError(new Response(null, { status: 401 })));
  unregisterPush.mockImplementationOnce(async () => {
    // Runs in the middle of the teardown, when the device must already have dropped its
    // subscription.
    expect(device.subscription, "silent first").toBeNull();
    throw new Error("offline");
  });
  await service.selectService("did:web:other.example");
  expect(unregisterPush).toHaveBeenCalledWith(expect.objectContaining({ serviceDid: SERVICE }));
  // The page's own account goes through its own API and did:plc:gone has no session, which leaves
  // two requests. Neither failure before them ends the loop.
  expect(otherFetch.mock.calls.map(([url]) => url)).toEqual([
    "https://did:plc:one/xrpc/app.bsky.notification.unregisterPush",
    "https://did:plc:two/xrpc/app.bsky.notification.unregisterPush",
  ]);
  expect(logout).toHaveBeenCalledExactlyOnceWith("did:plc:one");
  // Signing out another account must not take the page away from the one using it.
  expect(window.location.href).toBe("");
  expect([service.serviceDid, service.isEnabled]).toEqual(["did:web:other.example", false]);
});

test("a server that never answers doesn't keep anybody signed in", async () => {
  await service.startEnableFlow();
  unregisterPush.mockReturnValueOnce(new Promise(() => {}));
  vi.useFakeTimers();
  try {
    const disabled = service.disable();
    // Exactly the patience for one unregister request; after it the teardown gives up on the
    // page's account and goes on to the other two.
    await vi.advanceTimersByTimeAsync(5000);
    await disabled;
    expect(otherFetch).toHaveBeenCalledTimes(2);
  } finally {
    // In finally, so a failed check can't leave fake timers to the tests that follow.
    vi.useRealTimers();
  }
});

test("a service that can't be described now can be asked again", async () => {
  fetchConfig.mockResolvedValueOnce(new Response(null, { status: 503 }));
  await expect(service.fetchServiceConfig()).rejects.toThrow(
    "Failed to fetch notification service config (503)",
  );
  // Works because a failed load is dropped from the cache; a kept rejection would answer every
  // later call.
  await expect(service.fetchServiceConfig()).resolves.toMatchObject({
    serviceEndpoint: "https://push.example",
  });
  // Not the chosen service, so its config is loaded without being kept, and a missing authUrl
  // becomes null.
  expect(await service.previewService("did:web:x.example")).toEqual({
    did: "did:web:x.example",
    name: "Push",
    authUrl: null,
  });
  await service.clearService();
  await expect(service.fetchServiceConfig()).rejects.toThrow("No notification service selected");
});
