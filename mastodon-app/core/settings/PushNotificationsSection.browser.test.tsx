import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { stubServer, type TestRequest } from "../api/testServer.ts";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { createAccount } from "../storage/testStorage.ts";
import { PushNotificationsSection } from "./PushNotificationsSection.tsx";

const ENDPOINT = "https://push.example/1";
const createAnswer = (alerts: object) => ({ endpoint: ENDPOINT, server_key: "AQID", policy: "all", alerts });

let requests: TestRequest[];
let release: (() => void) | undefined;

beforeEach(() => {
  const subscription = {
    endpoint: ENDPOINT,
    options: { applicationServerKey: new Uint8Array([1, 2, 3]).buffer },
    unsubscribe: async () => true,
    toJSON: () => ({ endpoint: ENDPOINT, keys: {} }),
  };
  vi.spyOn(navigator.serviceWorker, "getRegistration").mockResolvedValue({
    pushManager: { getSubscription: async () => subscription },
  } as unknown as ServiceWorkerRegistration);
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { vapidKey: "AQID" })]);
  requests = stubServer(async ({ method }) => {
    if (method === "PUT") await new Promise<void>((done) => (release = done));
    return createAnswer({ mention: true });
  });
});
afterEach(() => {
  clearPage();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const listChanges = () => requests.filter(({ method }) => method !== "GET");
const getBox = (name: string) => find<HTMLInputElement>(`[name=${name}]`);

it("two kinds that are ticked while the network returns, and the form closed at once, reach the server", async () => {
  draw(<PushNotificationsSection />);
  await expect.poll(() => getBox("mention").checked).toBe(true);
  await userEvent.click(getBox("poll"));
  dispatchEvent(new Event("online"));
  await userEvent.click(getBox("follow"));
  clearPage();
  await expect.poll(() => release).toBeDefined();
  release?.();
  await expect.poll(() => listChanges().length).toBe(2);
  release?.();
  expect(listChanges().map(({ method }) => method)).toEqual(["PUT", "PUT"]);
  expect(listChanges().at(-1)?.body).toEqual({
    data: { policy: "all", alerts: { mention: true, poll: true, follow: true } },
  });
});

it("a server without a key for push is offered nothing, and asked nothing", () => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example", { vapidKey: "" })]);
  draw(<PushNotificationsSection />);
  expect([document.querySelector("form"), requests.length]).toEqual([null, 0]);
});

it("a 404 in any words means that there is no subscription yet", async () => {
  const alert = vi.spyOn(window, "alert").mockReturnValue();
  stubServer(() => new Response("404 page not found", { status: 404 }));
  draw(<PushNotificationsSection />);
  await expect.poll(() => getBox("policy-allow").disabled).toBe(false);
  expect(alert).not.toHaveBeenCalled();
});
