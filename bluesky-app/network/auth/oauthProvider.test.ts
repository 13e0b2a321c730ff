import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OAuthProvider } from "./oauthProvider.ts";
import { FakeStorage } from "./testKit.ts";

let store: FakeStorage;
beforeEach(() => {
  store = new FakeStorage();
  vi.stubGlobal("localStorage", store);
  vi.stubGlobal("env", { hostName: "app.example.com" });
  // Plain tests have no database for the key pair.
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("a page stays with its account when another tab switches, lends it to tabs opened from it, and signs out that one", async () => {
  const dids = ["did:plc:ana", "did:plc:bo"];
  for (const did of dids) {
    const record = { did, accessToken: "a", refreshToken: "r", serviceEndpoint: "https://pds.example.com" };
    store.setItem(`oauth_session:${did}`, JSON.stringify(record));
  }
  store.setItem("oauth_accounts", JSON.stringify(dids.map((did) => ({ did }))));
  store.setItem("oauth_current_did", "did:plc:ana");
  const openTab = (tabStore = new FakeStorage(), page = new EventTarget()) => {
    vi.stubGlobal("window", page);
    vi.stubGlobal("sessionStorage", tabStore);
    return new OAuthProvider({ identityResolver: { resolveEndpoint: async () => null } });
  };

  const tabStore = new FakeStorage();
  const page = new EventTarget();
  const tab = openTab(tabStore, page);
  expect((await tab.getSession())?.did).toBe("did:plc:ana");
  await openTab().switchToAccount("did:plc:bo");
  expect((await tab.getSession())?.did).toBe("did:plc:ana");
  expect((await tab.getSession("did:plc:bo"))?.did).toBe("did:plc:bo");
  expect((await openTab(tabStore).getSession())?.did).toBe("did:plc:ana");
  page.dispatchEvent(new Event("click"));
  expect((await openTab().getSession())?.did).toBe("did:plc:bo");
  page.dispatchEvent(new Event("auxclick"));
  expect((await openTab().getSession())?.did).toBe("did:plc:ana");

  await tab.logout();
  expect(await tab.getSession()).toBeNull();
  expect((await openTab().getSession())?.did).toBe("did:plc:bo");
});
