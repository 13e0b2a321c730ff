/*
 * Runs PluginDataProvider and PluginRequests together and checks what a plugin gets back and what
 * is really sent. The setup gathers the registered host methods in a map, and its call function
 * invokes one by name as plugin "p". API answers come from a callback and the global fetch is
 * stubbed, so the tests can count requests as well as read results. Each setup has a fresh quota,
 * which keeps the counts of one test out of the next.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { ANA, connect, type SentCall } from "../../network/api/testKit.ts";
import { json } from "../../network/auth/testKit.ts";
import type { AuthSession } from "../../network/auth.ts";
import type { Constellation } from "../../network/constellation.ts";
import type { Slingshot } from "../../network/slingshot.ts";
import { Permissions } from "../permissions/permissions.ts";
import type { PluginPermissionsManager } from "../permissions/pluginPermissionsManager.ts";
import type { HostMethod } from "../sandbox/pluginBridge.ts";
import type { PluginInstance } from "../sandbox/pluginInstance.ts";
import { PluginDataProvider } from "./pluginDataProvider.ts";
import { MAX_RESPONSE_BYTES, sanitizeFetchInit } from "./pluginFetch.ts";
import { PluginRequests } from "./pluginRequests.ts";

const plugin = { pluginId: "p" } as PluginInstance;
const session = { did: ANA, handle: "ana.example.com" } as AuthSession;

// Without this the stubbed fetch, the silenced console and above all the clock moved on by five
// minutes would leak into later tests.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Being signed in decides only which session the two classes receive; the API connection is made
 * the same way in both cases. Tests pass in declarative just the loaders they call.
 */
function setUp({
  isSignedIn = true,
  answer = () => json({}),
  declarative = {},
}: {
  isSignedIn?: boolean;
  answer?: (call: SentCall) => Response;
  declarative?: object;
} = {}) {
  const { api, sent } = connect(answer);
  const requests = { requireLabelers: vi.fn(async () => ["did:plc:l"]) };
  const grants = { requireActionPermission: vi.fn() };
  const derived = { $hydratedProfiles: new Map<string, unknown>() };
  // Holds the parts that the two classes read between them: api and requests for queries,
  // declarative and derived for lookups.
  const dataLayer = { api, requests, declarative, derived } as unknown as DataLayer;
  const account = isSignedIn ? session : null;
  const pluginRequests = new PluginRequests(
    dataLayer,
    account,
    grants as unknown as PluginPermissionsManager,
  );
  const getLinks = vi.fn(async () => []);
  const methods = new Map<string, HostMethod>();
  new PluginDataProvider(
    dataLayer,
    pluginRequests,
    {} as Slingshot,
    { getLinks } as unknown as Constellation,
    account,
  ).registerHostMethods({ addHostMethod: (name, method) => void methods.set(name, method) });
  // Being async, it turns an error thrown on the spot, such as the one for a bad backlinks limit,
  // into a rejection, so tests can treat both kinds of method alike.
  const call = async (name: string, fields?: unknown) => methods.get(name)?.(plugin, fields);
  return { pluginRequests, sent, requests, grants, derived, getLinks, call };
}

describe("a plugin's own requests", () => {
  // Can be taken off its instance because the method doesn't use this.
  const { pluginFetch } = setUp().pluginRequests;
  const granted = Permissions.parse({ fetch: ["https://api.example/*"] });
  const stubFetch = (respond: () => Response) => {
    const sent: Request[] = [];
    vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
      // Building a real Request applies the browser's rules to address and settings, so the checks
      // below see the request as it would go out.
      sent.push(new Request(address, init));
      return respond();
    });
    return sent;
  };

  test("go where they were checked for, without anything of the user, and are not sent on", async () => {
    const headers = { "Content-Type": "text/plain", "Set-Cookie": "a=b", "X-Secret": "s" };
    const sent = stubFetch(() => new Response("no", { status: 404, headers }));
    // From a page under https, the browser would take this text for a path of the client's own site.
    const answer = await pluginFetch(granted, "https:api.example/x", {
      method: "post",
      body: "hi",
      headers: { A: 1 },
    });
    // A 404 is still an answer: the promise resolves with ok set to false.
    expect(answer).toMatchObject({ status: 404, ok: false, headers: { "content-type": "text/plain" } });
    expect(new TextDecoder().decode(answer.body)).toBe("no");
    const [request] = sent;
    // The address is the parsed one, with the slashes that the plugin's text lacked, and the
    // method is in upper case although given as "post".
    expect(request).toMatchObject({
      url: "https://api.example/x",
      method: "POST",
      credentials: "omit",
      redirect: "error",
      mode: "cors",
      referrerPolicy: "no-referrer",
    });
    // The header was given as the number 1 and is sent as text.
    expect(request?.headers.get("A")).toBe("1");
    // The first and the last can be parsed but lie outside the grant. The two in the middle have
    // no scheme, and without a base they can't be parsed at all.
    for (const address of ["https://evil.example/", "/x", "//api.example/x", "file:///etc/passwd"])
      await expect(pluginFetch(granted, address, {})).rejects.toThrow(`fetch to "${address}" not permitted`);
    // Still only the first request: the refused addresses never got as far as fetch.
    expect(sent).toHaveLength(1);
  });

  test("end with an answer that is too large, however much would follow", async () => {
    const chunk = new Uint8Array(10_000_000);
    const cancel = vi.fn();
    // Fills the stream on each pull and never closes it, so only the size limit can end the
    // reading.
    const pull = (controller: ReadableStreamDefaultController) => controller.enqueue(chunk);
    stubFetch(() => new Response(new ReadableStream({ pull, cancel })));
    // Ten chunks make exactly 100,000,000 bytes, which is still allowed. The eleventh brings the
    // sum to 110,000,000, and that is the size in the message.
    await expect(pluginFetch(granted, "https://api.example/", {})).rejects.toThrow(
      `fetch response too large (110000000 bytes, max ${MAX_RESPONSE_BYTES})`,
    );
    expect(cancel).toHaveBeenCalled();
  });

  // The method is put in upper case before it is tested, so "trace" is reported as "TRACE". The
  // header is compared without regard to case but quoted as the plugin wrote it. The last body is
  // one character over the limit.
  test.each([
    [{ method: "trace" }, 'fetch method "TRACE" not permitted'],
    [{ headers: { COOKIE: "a" } }, 'fetch header "COOKIE" not permitted'],
    [{ body: new ArrayBuffer(1) }, "fetch body must be a string"],
    [{ body: "x".repeat(1_000_001) }, "fetch body too large"],
  ])("are refused with an odd setting", (init, message) => {
    expect(() => sanitizeFetchInit(init)).toThrow(message);
  });
  test("may leave everything open", () => {
    expect(sanitizeFetchInit(null)).toEqual({ method: "GET", headers: {} });
    // Credentials are not among the settings taken over, and a null body counts as none.
    expect(sanitizeFetchInit({ credentials: "include", body: null })).toEqual({ method: "GET", headers: {} });
    // Exactly at the limit, so it passes.
    expect(sanitizeFetchInit({ body: "x".repeat(1_000_000) }).body).toHaveLength(1_000_000);
  });
});

describe("queries to the network", () => {
  test("read as the account does, and an error answer is an answer", async () => {
    const { call, sent, requests } = setUp({
      answer: ({ query }) => (query.has("bad") ? json({ error: "Bad" }, 400) : json({ posts: [] })),
    });
    const nsid = "app.bsky.feed.getPosts";
    // Of the three parameters only uris reaches the address: none is dropped for being null, and
    // the empty list passes the check but has nothing to write.
    expect(await call("xrpcQuery", { nsid, params: { uris: ["a", "b"], none: null, empty: [] } })).toEqual({
      ok: true,
      status: 200,
      data: { posts: [] },
    });
    expect(sent[0]?.query.toString()).toBe("uris=a&uris=b");
    expect(sent[0]?.headers.get("atproto-accept-labelers")).toBe("did:plc:l");
    expect(sent[0]?.headers.get("atproto-proxy")).toMatch(/#bsky_appview$/);
    // Labelers that can't be loaded don't stop the query: it goes out with an empty list, and the
    // server's 400 comes back as an answer.
    requests.requireLabelers.mockRejectedValueOnce(new Error("away"));
    expect(await call("xrpcQuery", { nsid, params: { bad: 1 } })).toEqual({
      ok: false,
      status: 400,
      data: { error: "Bad" },
    });
  });

  test("never give a plugin what others have stored", async () => {
    const settings = (pluginId: string) => ({
      $type: "app.bsky.actor.defs#tavrelPluginSettingsPref",
      pluginId,
      data: "secret",
    });
    const other = { $type: "app.bsky.actor.defs#adultContentPref", enabled: false };
    // Plugin "p" asks, so the record of "q" is left out, while its own settings and the adult
    // content preference stay in their order.
    const { call, grants } = setUp({
      answer: () => json({ preferences: [settings("q"), other, settings("p")] }),
    });
    const nsid = "app.bsky.actor.getPreferences";
    expect(await call("xrpcQuery", { nsid })).toMatchObject({
      data: { preferences: [other, settings("p")] },
    });
    expect(grants.requireActionPermission).toHaveBeenCalledWith(plugin, "privateData");
    grants.requireActionPermission.mockImplementation(() => {
      throw new Error("no grant");
    });
    await expect(call("xrpcQuery", { nsid })).rejects.toThrow("no grant");
    // The session is tested before the grant, so a visitor gets this error whatever the plugin has
    // been granted.
    await expect(setUp({ isSignedIn: false }).call("xrpcQuery", { nsid })).rejects.toThrow("Not signed in");
  });

  // Makes p0, p1 and so on, null unless told otherwise. Nulls are counted before they are dropped,
  // so 21 of them are too many although none would be sent.
  const params = (count: number, value: unknown = null) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`p${index}`, value]));
  test.each([
    [undefined, {}, "xrpcQuery requires a nsid"],
    [
      "com.atproto.repo.createRecord",
      {},
      'xrpcQuery: "com.atproto.repo.createRecord" is not an allowed query',
    ],
    ["app.bsky.feed.getPosts", ["a"], "xrpcQuery params must be an object"],
    ["app.bsky.feed.getPosts", params(21), "xrpcQuery: too many params"],
    ["app.bsky.feed.getPosts", { a: [["b"]] }, 'xrpcQuery: param "a" has an unsupported type'],
    ["app.bsky.feed.getPosts", { a: ["x".repeat(2001)] }, 'xrpcQuery: param "a" is too long'],
  ])("%s with odd parameters is not sent", async (nsid, given, message) => {
    const { call, sent } = setUp();
    await expect(call("xrpcQuery", { nsid, params: given })).rejects.toThrow(message);
    // A valid query with exactly 20 parameters follows, so the single request counted below is
    // this one and the refused query sent nothing.
    await call("xrpcQuery", { nsid: "app.bsky.feed.getPosts", params: params(20) });
    expect(sent).toHaveLength(1);
  });

  test("a lost request tells no details", async () => {
    // The answer has status 200 but is not JSON. That failure is no error answer from the server,
    // so the plugin learns only which query was lost.
    const { call } = setUp({ answer: () => new Response("<html>") });
    const query = call("xrpcQuery", { nsid: "app.bsky.feed.getPosts" });
    await expect(query).rejects.toThrow('xrpcQuery: request to "app.bsky.feed.getPosts" failed');
  });
});

describe("what the client knows", () => {
  test("is null when there is none, and an error only for a call without a subject", async () => {
    const ensurePost = async (uri: string) => {
      if (uri === "at://gone") throw new Error("Post not found");
      return { uri };
    };
    const { call } = setUp({ declarative: { ensurePost } });
    expect(await call("getPost", { uri: "at://a" })).toEqual({ uri: "at://a" });
    expect(await call("getPost", { uri: "at://gone" })).toBeNull();
    // A call without any fields at all ends in the same error as one with the field missing.
    await expect(call("getPost")).rejects.toThrow("getPost requires a uri");
    await expect(call("getRecord", { repo: ANA, collection: "x" })).rejects.toThrow(
      "getRecord requires a rkey",
    );
  });

  test("a profile that isn't there yet is loaded", async () => {
    const ensureDetailedProfile = vi.fn(async (did: string) => {
      if (did === "did:gone") throw new Error("Profile not found");
      // The provider reads the profile from this map after loading, so the mock has to put it
      // there. The map is declared only below, which works because the mock first runs later.
      derived.$hydratedProfiles.set(did, { did });
    });
    const { call, derived } = setUp({ declarative: { ensureDetailedProfile } });
    expect(await call("getProfile", { did: ANA })).toEqual({ did: ANA });
    expect(await call("getProfile", { did: ANA })).toEqual({ did: ANA });
    // The second call found the profile in the map and loaded nothing.
    expect(ensureDetailedProfile).toHaveBeenCalledOnce();
    expect(await call("getProfile", { did: "did:gone" })).toBeNull();
  });

  test("a plugin that never stops asking leaves the user half of what the server answers", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    // A known post is there at once, and its count is given back. A far one never settles, so it
    // stays counted for the whole window.
    const ensurePost = vi.fn(async (uri: string) => (uri === "at://known" ? { uri } : new Promise(() => {})));
    const { call, sent } = setUp({ declarative: { ensurePost } });
    // What is known costs nothing.
    for (let count = 0; count < 2000; count++) await call("getPost", { uri: "at://known" });
    expect(ensurePost).toHaveBeenCalledTimes(2000);
    // Not awaited, since these never settle. Each call reaches the loader before it returns, so
    // the count below is already complete.
    for (let count = 0; count < 2000; count++) void call("getPost", { uri: "at://far" });
    // The 2000 known ones and 1500 far ones. The other 500 far calls got null without reaching the
    // loader.
    expect(ensurePost).toHaveBeenCalledTimes(3500);
    const query = { nsid: "app.bsky.feed.getPosts" };
    // The lookups have used up the quota that queries share, so this is refused before anything is
    // sent.
    expect(await call("xrpcQuery", query)).toMatchObject({ ok: false, status: 429 });
    expect(sent).toHaveLength(0);
    // The window lasts 300,000 ms from its first call, which lies a little before now, so this is
    // past its end and counting starts anew at zero.
    vi.spyOn(performance, "now").mockReturnValue(performance.now() + 300_000);
    expect(await call("xrpcQuery", query)).toMatchObject({ ok: true });
  });

  test("the signed-in account, or nobody", async () => {
    expect(await setUp().call("getCurrentUser")).toEqual({ did: ANA, handle: "ana.example.com" });
    const visitor = setUp({ isSignedIn: false });
    expect([await visitor.call("getCurrentUser"), await visitor.call("getCurrentUserProfile")]).toEqual([
      null,
      null,
    ]);
  });

  test("links are counted out", async () => {
    const { call, getLinks } = setUp();
    const query = { subject: "at://a", source: "b:c" };
    for (const limit of [0, 1001, 2.5, "5"])
      await expect(call("getBacklinks", { ...query, limit })).rejects.toThrow("getBacklinks");
    await call("getBacklinks", { ...query, limit: 1000 });
    // The refused limits never reached Constellation; 1000, the highest allowed, is passed on
    // unchanged.
    expect(getLinks.mock.calls).toEqual([[{ ...query, limit: 1000 }]]);
  });
});
