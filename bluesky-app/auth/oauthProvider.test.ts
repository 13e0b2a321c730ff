/*
 * Checks that a tab holds on to its account while another one switches, and that signing out ends
 * that account alone. Local storage is shared by all tabs of the test, while session storage is
 * given to each, which lets one process play several tabs.
 */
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

test("a page stays with its account when another tab switches, also after a reload, and signs out that one", async () => {
  const dids = ["did:plc:ana", "did:plc:bo"];
  for (const did of dids) {
    const record = { did, accessToken: "a", refreshToken: "r", serviceEndpoint: "https://pds.example.com" };
    store.setItem(`oauth_session:${did}`, JSON.stringify(record));
  }
  store.setItem("oauth_accounts", JSON.stringify(dids.map((did) => ({ did }))));
  store.setItem("oauth_current_did", "did:plc:ana");
  // Each call makes a tab. Handing in a storage that was used before plays a reload of that tab.
  const openTab = (tabStore = new FakeStorage()) => {
    vi.stubGlobal("sessionStorage", tabStore);
    return new OAuthProvider({ identityResolver: { resolveEndpoint: async () => null } });
  };

  const tabStore = new FakeStorage();
  const tab = openTab(tabStore);
  expect((await tab.getSession())?.did).toBe("did:plc:ana");
  await openTab().switchToAccount("did:plc:bo");
  expect((await tab.getSession())?.did).toBe("did:plc:ana");
  // Asking for an account by its DID gives that one, and leaves the tab's own as it was, as the
  // reload below shows.
  expect((await tab.getSession("did:plc:bo"))?.did).toBe("did:plc:bo");
  expect((await openTab(tabStore).getSession())?.did).toBe("did:plc:ana");

  // The tab must end up with no account rather than slip into the other one, which a new tab still
  // finds signed in.
  await tab.logout();
  expect(await tab.getSession()).toBeNull();
  expect((await openTab().getSession())?.did).toBe("did:plc:bo");
});
