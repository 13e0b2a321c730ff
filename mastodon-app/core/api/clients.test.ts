import { beforeEach, expect, it, vi } from "vitest";
import { createAccount, type MemoryStorage, stubStorage } from "../storage/testStorage.ts";
import { describeRequests, stubServer, type TestRequest } from "./testServer.ts";

/** The client as a page has it that was just opened. */
async function openPage() {
  vi.resetModules();
  return {
    ...(await import("./clients.ts")),
    ...(await import("./initClients.ts")),
    ...(await import("./initAccount.ts")),
    ...(await import("./instance.ts")),
    ...(await import("./pageLogin.ts")),
    ...(await import("../storage/accounts.ts")),
    ...(await import("../storage/preferences.ts")),
  };
}

let localStorage: MemoryStorage;

beforeEach(() => {
  ({ localStorage } = stubStorage());
});

function storeAccounts(...accounts: ReturnType<typeof createAccount>[]): void {
  localStorage.setItem("accounts", JSON.stringify(accounts));
}

it("speaks for the account that fits, else as a visitor", async () => {
  storeAccounts(
    createAccount("1", "a.example", { accessToken: undefined }),
    createAccount("2", "a.example"),
    createAccount("2", "b.example"),
  );
  const { clientApi, initClient, setCurrentAccountID } = await openPage();
  setCurrentAccountID("2", "b.example");
  const describe = (target?: Parameters<typeof clientApi>[0]) => {
    const { client, instance, authenticated } = clientApi(target);
    return [instance, client.accessToken, authenticated];
  };
  const current = ["b.example", "token-2-b.example", true];
  expect(describe()).toEqual(current);
  expect(describe({ instance: " B.Example " })).toEqual(current);
  expect(describe({ accountID: "2" })).toEqual(current);
  expect(describe({ instance: "a.example" })).toEqual(["a.example", "token-2-a.example", true]);
  expect(describe({ accountID: "2", instance: "a.example" })).toEqual([
    "a.example",
    "token-2-a.example",
    true,
  ]);
  expect(describe({ accountID: "1" })).toEqual(["a.example", undefined, false]);
  expect(describe({ accessToken: "token-2-a.example" })).toEqual(["a.example", "token-2-a.example", true]);
  expect(describe({ instance: "c.example" })).toEqual(["c.example", undefined, false]);
  expect(clientApi({ instance: "c.example" }).client).toBe(clientApi({ instance: "C.example" }).client);
  expect(() => clientApi({ accessToken: "unknown" })).toThrow("Access token not found");
  expect(() => clientApi({ accountID: "9" })).toThrow("Account 9 not found");
  expect(initClient({ instance: "https://D.example/", accessToken: "d" })).toBe(
    clientApi({ instance: "d.example", accessToken: "d" }).client,
  );
});

it("reads the built-in server for a visitor without any account", async () => {
  const { clientApi } = await openPage();
  expect(clientApi()).toMatchObject({ instance: "mastodon.social", authenticated: false });
});

it("sends nothing more for an account that another tab has removed, until it has signed in again", async () => {
  storeAccounts(createAccount("1", "a.example"), createAccount("2", "a.example"));
  const requests = stubServer(() => ({}));
  const { clientApi, saveAccount, saveAccounts, setCurrentAccountID, watchPageLogin } = await openPage();
  setCurrentAccountID("2", "a.example");
  const { masto } = clientApi();
  const told = vi.fn();
  watchPageLogin(told);

  await saveAccounts(([first]) => (first ? [first] : []));
  await expect(masto.v1.statuses.create({ status: "Unsent" })).rejects.toThrow("Login required.");
  expect(clientApi().client.accessToken).toBe("token-2-a.example");
  expect(requests).toEqual([]);
  expect(told.mock.calls).toEqual([[true]]);

  await saveAccount(createAccount("2", "a.example", { accessToken: "new" }));
  await masto.v1.statuses.create({ status: "Unsent" });
  expect(requests.map(({ token }) => token)).toEqual(["new"]);
  expect(told.mock.calls).toEqual([[true], [false]]);
});

it("asks for a login only when the server confirms that it refuses the token", async () => {
  storeAccounts(createAccount("1", "a.example"));
  let isRevoked = false;
  const requests = stubServer(({ url }) =>
    isRevoked || url.pathname.endsWith("/admin/reports")
      ? Response.json({ error: "The access token is invalid" }, { status: 401 })
      : {},
  );
  const { clientApi } = await openPage();
  const { masto } = clientApi();
  await expect(masto.v1.admin.reports.list()).rejects.toMatchObject({ statusCode: 401 });
  await masto.v1.preferences.fetch();
  isRevoked = true;
  const failures = await Promise.allSettled([masto.v1.preferences.fetch(), masto.v1.markers.fetch()]);
  expect(failures).toMatchObject([
    { reason: { name: "LoginRequiredError" } },
    { reason: { name: "LoginRequiredError" } },
  ]);
  const checks = describeRequests(requests).filter((request) => request.includes("verify_credentials"));
  expect(checks).toHaveLength(2);
  requests.length = 0;
  await expect(masto.v1.preferences.fetch()).rejects.toThrow("Login required.");
  expect(requests).toEqual([]);
});

it("reads another server as a visitor when the login there has ended", async () => {
  storeAccounts(createAccount("1", "a.example"), createAccount("2", "b.example"));
  const requests = stubServer(({ token }) =>
    token === "token-2-b.example"
      ? Response.json({ error: "The access token was revoked" }, { status: 401 })
      : [],
  );
  const { clientApi } = await openPage();
  const target = { instance: "b.example" };
  expect(clientApi(target).authenticated).toBe(true);
  expect(await clientApi(target).masto.v1.trends.statuses.list()).toEqual([]);
  expect(clientApi(target).authenticated).toBe(false);
  requests.length = 0;
  await clientApi().masto.v1.timelines.home.list();
  expect(requests.map(({ token }) => token)).toEqual(["token-1-a.example"]);
});

it("keeps the new account's preferences, however late its credentials are confirmed", async () => {
  storeAccounts(createAccount("1", "a.example"));
  let confirm = (_: object) => {};
  stubServer(({ url }) =>
    url.pathname.endsWith("/preferences")
      ? { "posting:default:visibility": "private" }
      : new Promise((resolve) => {
          confirm = resolve;
        }),
  );
  const { getCurrentAccountKey, getPreferences, initAccount, initClient, initPreferences } = await openPage();
  const client = initClient({ instance: "b.example", accessToken: "new" });
  const signedIn = initAccount(client, "B.example", "new").then(() => initPreferences(client));
  await vi.waitFor(() => confirm({ id: "1" }));
  await signedIn;
  expect(getCurrentAccountKey()).toBe("1@b.example");
  expect(getPreferences()).toEqual({ "posting:default:visibility": "private" });
});

it("stores nothing for a token that the server doesn't accept", async () => {
  stubServer(() => undefined);
  const { getAccounts, initAccount, initClient } = await openPage();
  const client = initClient({ instance: "a.example", accessToken: "bad" });
  await expect(initAccount(client, "a.example", "bad")).rejects.toMatchObject({ statusCode: 404 });
  expect(getAccounts()).toEqual([]);
});

const SCHEMA = "http://nodeinfo.diaspora.software/ns/schema/";

it("learns an older server's limits, stream and software", async () => {
  storeAccounts(createAccount("1", "old.example"));
  const links = ["1.0", "2.0", "2.1"].map((version) => ({
    rel: `${SCHEMA}${version}`,
    href: `https://old.example/info/${version}`,
  }));
  const answers: Record<string, object> = {
    "/api/v1/instance": {
      uri: "old.example",
      version: "2.7.2 (compatible; Pixelfed 0.11)",
      max_toot_chars: 1000,
      poll_limits: { max_option_chars: 50 },
    },
    "/.well-known/nodeinfo": { links },
    "/info/2.0": { software: { name: "pixelfed" } },
  };
  const requests = stubServer(({ url }: TestRequest) => answers[url.pathname]);
  const page = await openPage();
  expect(page.getCurrentInstance()).toEqual({});
  expect(page.getCurrentNodeInfo()).toEqual({});
  await page.initInstance(page.clientApi().client, "old.example");
  await vi.waitUntil(() => page.getCurrentNodeInfo().software);

  expect(describeRequests(requests)).toEqual([
    "GET old.example/api/v2/instance",
    "GET old.example/api/v1/instance",
    "GET old.example/.well-known/nodeinfo",
    "GET old.example/info/2.0",
  ]);
  expect(page.getCurrentNodeInfo().software?.name).toBe("pixelfed");
  expect(page.isPixelfed()).toBe(true);
  expect(page.hasInstance("old.example")).toBe(true);
  expect(page.getCurrentInstanceConfiguration()).toMatchObject({
    statuses: { maxCharacters: 1000 },
    polls: { maxCharactersPerOption: 50 },
  });
});

it("learns a server's software from itself, where its people's handles name the web site beside it", async () => {
  storeAccounts(createAccount("1", "social.ann.example"));
  const link = (host: string) => ({ links: [{ rel: `${SCHEMA}2.0`, href: `https://${host}/info` }] });
  const software: Record<string, string> = { "ann.example": "wordpress", "social.ann.example": "gotosocial" };
  stubServer(({ url: { host, pathname } }: TestRequest) => {
    if (pathname === "/api/v2/instance") return { domain: "ann.example" };
    return pathname === "/info" ? { software: { name: software[host] } } : link(host);
  });
  const page = await openPage();
  await page.initInstance(page.clientApi().client, "social.ann.example");
  await vi.waitUntil(() => page.getCurrentNodeInfo().software);
  expect(page.getCurrentNodeInfo().software?.name).toBe("gotosocial");
  expect(page.hasInstance("ann.example")).toBe(false);
});

it("goes on without a server that tells nothing", async () => {
  stubServer(
    () => new Response("<h1>Maintenance", { status: 503, headers: { "Content-Type": "text/html" } }),
  );
  const { clientApi, hasInstance, initInstance } = await openPage();
  const { client } = clientApi({ instance: "a.example" });
  await initInstance(client, "a.example");
  expect(hasInstance("a.example")).toBe(false);
  expect(client.streaming).toBeUndefined();
});
