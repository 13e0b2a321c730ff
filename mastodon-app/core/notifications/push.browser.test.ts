/*
 * Checks when the browser's own push subscription is ended and when it is left alone. Both tests
 * run the functions of push.ts against a faked service worker registration and a stubbed server.
 * Who is signed in comes from localStorage, so the accounts must be written before those functions
 * are called.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { describeRequests, stubServer } from "../api/testServer.ts";
import { createAccount } from "../storage/testStorage.ts";
import { getPushSubscription, initPushSubscription, unsubscribePush } from "./push.ts";

const OWN_KEY = "AQID";
/**
 * The bytes in own are what decodeKey makes of OWN_KEY, so isForeign is false for own and true for
 * foreign.
 */
const [own, foreign] = [new Uint8Array([1, 2, 3]).buffer, new Uint8Array([4, 5, 6]).buffer];

const createSubscription = (applicationServerKey: ArrayBuffer) => ({
  endpoint: "https://push.example/1",
  options: { applicationServerKey },
  unsubscribe: vi.fn(async () => true),
  toJSON: () => ({ endpoint: "https://push.example/1", keys: {} }),
});

function giveBrowser(subscription: ReturnType<typeof createSubscription>) {
  const pushManager = {
    getSubscription: async () => subscription,
    subscribe: vi.fn(async () => createSubscription(own)),
  };
  vi.spyOn(navigator.serviceWorker, "getRegistration").mockResolvedValue({
    pushManager,
  } as unknown as ServiceWorkerRegistration);
  return pushManager;
}

const signIn = (...servers: string[]) => {
  localStorage.accounts = JSON.stringify(
    servers.map((server, index) => createAccount(`${index}`, server, { vapidKey: OWN_KEY })),
  );
};

beforeEach(() => signIn("a.example"));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("notifications from another server go on until this one's are really wanted", async () => {
  const subscription = createSubscription(foreign);
  const { subscribe } = giveBrowser(subscription);
  const requests = stubServer(({ method }) => (method === "GET" ? undefined : {}));
  // Both halves of the pair are undefined, the browser's because its key is foreign. toEqual
  // passes over undefined properties, so an empty object matches.
  expect(await getPushSubscription()).toEqual({});
  await unsubscribePush();
  expect(subscription.unsubscribe).not.toHaveBeenCalled();
  // A foreign subscription can't be updated: it is ended first, then a new one is made and posted.
  await initPushSubscription({ policy: "all", alerts: { mention: true } });
  expect(subscription.unsubscribe).toHaveBeenCalledOnce();
  expect(subscribe).toHaveBeenCalledOnce();
  expect(describeRequests(requests).at(-1)).toBe("POST a.example/api/v1/push/subscription");
});

it.each([
  ["stays for another account on the same server", "a.example", 0],
  ["ends with the only account there", "b.example", 1],
])("what the browser gets %s", async (_name, other, count) => {
  // Replaces the account from beforeEach. Two accounts on a.example keep the subscription; with
  // b.example as the other, only one counts and it ends.
  signIn("a.example", other);
  const subscription = createSubscription(own);
  giveBrowser(subscription);
  stubServer(() => ({}));
  await unsubscribePush();
  expect(subscription.unsubscribe).toHaveBeenCalledTimes(count);
});
