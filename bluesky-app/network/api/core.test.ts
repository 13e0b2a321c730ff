/*
 * Checks the client beneath the API with a stubbed network: how a request is put together, which
 * answers count as success, refusal or no answer at all, and when waiting ends. The later tests
 * cover sessions: none at all, and one whose tokens can't be renewed. In that last case the
 * cleanup callback runs first; then the page either leaves while the call stays pending, or stays
 * and the caller gets an error.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { BSKY_LABELER_DID, PUBLIC_SERVICE_ENDPOINT_URL } from "../../core/config.ts";
import { askBeforeLeaving, withTabLock } from "../../core/utils.ts";
import { Api, ApiError, isUnanswered, SignedOutError } from "../api.ts";
import { RefreshTokenError } from "../auth/errors.ts";
import { json, settle, stubNetwork, stubPage } from "../auth/testKit.ts";
import { TokenRefreshError } from "../oauth.ts";
import { ANA, connect, DATA_SERVER } from "./testKit.ts";

// Leaving for the sign-in screen logs the token error; this keeps it out of the test output.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("a request carries its query, headers, body and the platform's own options", async () => {
  const { api, sent } = connect(() => json({ ok: 1 }));
  const { signal } = new AbortController();
  // The empty array adds no parameter, while false and the empty string do: isOld=false and
  // cursor= stand in the query.
  const query = { uris: ["a/1", "b", "c"], none: [], limit: 5, isOld: false, q: "two words", cursor: "" };
  const answer = await api.request("com.example.read", { query, headers: { "X-Extra": "1" }, signal });
  await api.request("com.example.write", { method: "POST", body: { kept: null, gone: undefined } });
  const blob = new Blob(["x"]);
  // Written in lower case, it still has to replace the default Content-Type, since header names
  // ignore case.
  const headers = { "content-type": "image/png" };
  await api.request("com.example.upload", { method: "POST", body: blob, stringifyBody: false, headers });

  expect(answer.data).toEqual({ ok: 1 });
  const search = "uris=a%2F1&uris=b&uris=c&limit=5&isOld=false&q=two+words&cursor=";
  expect(sent.map(({ url, method, body }) => [method, url, body])).toEqual([
    ["GET", `${DATA_SERVER}/xrpc/com.example.read?${search}`, null],
    ["POST", `${DATA_SERVER}/xrpc/com.example.write`, '{"kept":null}'],
    ["POST", `${DATA_SERVER}/xrpc/com.example.upload`, blob],
  ]);
  expect(sent[0]?.options.signal).toBe(signal);
  expect(sent[0]?.headers.get("x-extra")).toBe("1");
  expect(sent.map((call) => call.headers.get("content-type"))).toEqual([
    "application/json",
    "application/json",
    "image/png",
  ]);
});

test("an answer outside 2xx is an error with what the server said", async () => {
  const refusal = { error: "NotFound", message: "No such post" };
  const { api } = connect(() => Response.json(refusal, { status: 400, statusText: "Bad Request" }));
  // With parseJson false the body is read only because the status is a refusal, so both ways have
  // to end in the same error.
  for (const parseJson of [true, false]) {
    const error = await api.request("com.example.read", { parseJson }).catch((reason: unknown) => reason);
    expect(error).toBeInstanceOf(ApiError);
    expect(error).toMatchObject({ message: "400 Bad Request", status: 400, data: refusal });
  }
});

test("the session's reading of an error body is taken over", async () => {
  const response = new Response("already read", { status: 401 });
  // A body can be read once. With it used up, the client must take the data attached to the
  // response; reading again would throw.
  await response.text();
  const { api } = connect(() => Object.assign(response, { data: { error: "InvalidToken" } }));
  await expect(api.request("com.example.read")).rejects.toMatchObject({ data: { error: "InvalidToken" } });
});

test("a gateway's error page and a lost connection are no answers of the server", async () => {
  const { api } = connect(() => new Response("<html>Bad gateway</html>", { status: 502 }));
  // The status is 502, yet parsing the page fails before an ApiError can be made, so the error is
  // the parser's own.
  await expect(api.request("com.example.read")).rejects.toBeInstanceOf(SyntaxError);
  const lost = new TypeError("Failed to fetch");
  const offline = connect(() => Promise.reject(lost));
  await expect(offline.api.request("com.example.read")).rejects.toBe(lost);
});

test("a page in place of an answer without words is no success; an empty answer is", async () => {
  const headers = { "Content-Type": "text/html; charset=utf-8" };
  const connectTo = (body: string) => connect(() => new Response(body, { headers })).api;
  const write = { method: "POST", body: {}, parseJson: false };
  await expect(connectTo("<h1>Welcome</h1>").request("com.example.write", write)).rejects.toSatisfy(
    isUnanswered,
  );
  // Both answers are called HTML. Read as text, the empty one becomes null and passes, while the
  // heading fails to parse as JSON.
  expect((await connectTo("").request("com.example.write", write)).data).toBeNull();
});

test("a server that never answers is given up; files and callers with a signal of their own may take longer", async () => {
  vi.useFakeTimers();
  try {
    const { api, sent } = connect(() => new Promise(() => {}));
    const ended: string[] = [];
    // A request that fails is noted with its error's name; those still waiting leave no trace in
    // the list.
    const send = (name: string, options: Parameters<typeof api.request>[1]) =>
      api.request(name, options).catch((error: Error) => ended.push(`${name}: ${error.name}`));
    void send("com.example.write", { method: "POST", body: {} });
    void send("com.example.upload", { method: "POST", body: new Blob(["x"]), stringifyBody: false });
    void send("com.example.read", { signal: new AbortController().signal });
    // One second short of the limit of 60 nothing has ended. By 659 seconds the JSON write is
    // over, but the upload and the read with its own signal, for which the client sets no limit,
    // still wait.
    await vi.advanceTimersByTimeAsync(59_000);
    expect(ended).toEqual([]);
    await vi.advanceTimersByTimeAsync(600_000);
    expect(ended).toEqual(["com.example.write: TimeoutError"]);
    expect(sent[0]?.options.signal?.aborted).toBe(true);
  } finally {
    // The hook above restores mocks and globals, not the clock.
    vi.useRealTimers();
  }
});

test("only the network's own labeler may take content out", () => {
  expect(Api.buildAcceptLabelersHeader(["did:plc:other", BSKY_LABELER_DID])).toBe(
    `did:plc:other, ${BSKY_LABELER_DID};redact`,
  );
  expect(Api.buildAcceptLabelersHeader([])).toBe("");
});

test("signed out, reads go to the public app view and writes go nowhere", async () => {
  const sent = stubNetwork(() => json({ thread: {} }));
  const api = new Api(null);
  expect(api.isAuthenticated).toBe(false);
  await api.getPostThread("at://post");
  // This call and getListItems below need the account's did, whose getter throws in a public
  // session, so neither shows up among the sent requests.
  await expect(api.createLikeRecord({ uri: "u", cid: "c" })).rejects.toThrow(
    "Public session does not have a DID",
  );
  await expect(api.getListItems()).rejects.toThrow("Public session does not have a DID");
  expect(sent.map(({ url }) => url)).toEqual([
    `${PUBLIC_SERVICE_ENDPOINT_URL}/xrpc/app.bsky.feed.getPostThread`,
  ]);
  expect(sent[0]?.headers.has("authorization")).toBe(false);
});

// The start page gives a plain /login; a deeper path goes along with its query, encoded into
// returnTo.
test.each([
  [new RefreshTokenError(new Response()), "/", "/login"],
  [
    new TokenRefreshError("gone"),
    "/profile/a/post/b?x=1",
    "/login?returnTo=%2Fprofile%2Fa%2Fpost%2Fb%3Fx%3D1",
  ],
])(
  "%s signs the account out and leaves for the sign-in screen without a word to the caller",
  async (failure, path, target) => {
    stubPage(`https://app.example.com${path}`);
    const onTokenRefreshError = vi.fn(async () => {});
    const { api } = connect(() => Promise.reject(failure), { onTokenRefreshError });
    const ended = vi.fn();
    const read = () => api.request("com.example.read");
    withTabLock("test", read).then(ended, ended);
    await vi.waitFor(() => expect(window.location.href).toBe(target));
    // Gives a promise that wrongly settles the time to do so before the check that it hasn't.
    await settle();
    expect(onTokenRefreshError).toHaveBeenCalledExactlyOnceWith(ANA);
    expect(ended).not.toHaveBeenCalled();
  },
);

test("a page with something unsaved on it stays, and the caller is told", async () => {
  stubPage("https://app.example.com/");
  vi.stubGlobal("navigator", {});
  // askBeforeLeaving returns a function, which runs when the test is over so that the guard
  // doesn't outlive it.
  onTestFinished(askBeforeLeaving(() => true));
  const { api } = connect(() => Promise.reject(new TokenRefreshError("gone")));
  await expect(api.request("com.example.write")).rejects.toThrow(SignedOutError);
  expect(window.location.href).toBe("https://app.example.com/");
});

test("a sign-out that fails is told to the caller, and the page stays", async () => {
  stubPage("https://app.example.com/settings");
  // The redirect comes after this callback has been awaited, so its rejection reaches the caller
  // and the page never gets to leave.
  const onTokenRefreshError = () => Promise.reject(new Error("storage is full"));
  const { api } = connect(() => Promise.reject(new TokenRefreshError("gone")), { onTokenRefreshError });
  await expect(api.request("com.example.read")).rejects.toThrow("storage is full");
  expect(window.location.href).toBe("https://app.example.com/settings");
});
