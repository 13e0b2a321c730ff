import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LOCAL_DEVELOPMENT_URL } from "../../core/config.ts";
import { Auth, BasicAuthProvider, OAuthProvider } from "../auth.ts";
import { completeSignIn } from "./callbackPage.ts";
import { confirmSignInFailure } from "./signInFailure.ts";
import { FakeStorage, stubPage } from "./testKit.ts";

const identityResolver = { resolveEndpoint: async () => null };
const CALLBACK = "https://app.example.com/callback.html";

beforeEach(() => {
  vi.stubGlobal("env", { environment: "development" });
  vi.stubGlobal("localStorage", new FakeStorage());
  vi.stubGlobal("sessionStorage", new FakeStorage());
  localStorage.setItem("oauth_in_flight_r", "{}");
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function stateWith(members: Record<string, unknown>): string {
  return encodeURIComponent(JSON.stringify({ requestId: "r", ...members }));
}

/** Opens the callback page with this query; `complete` stands for the exchange of the code. */
async function openCallback(
  query: Record<string, string>,
  complete: () => Promise<unknown> = async () => ({}),
) {
  const provider = new OAuthProvider({ identityResolver });
  const exchange = vi.spyOn(provider, "handleOauthCallback").mockImplementation(complete as never);
  const page = stubPage(`${CALLBACK}?${new URLSearchParams(query)}`);
  return { target: await completeSignIn(new Auth(provider)), exchange, page };
}

const completeQuery = { code: "secret-code", iss: "https://auth.example.com" };

test.each([
  ["/profile/ana.example.com", "/profile/ana.example.com"],
  ["//evil.example", "/"],
  [null, "/"],
])(
  "a completed sign-in with returnTo %s ends on %s, its code out of the history",
  async (returnTo, target) => {
    const result = await openCallback({ ...completeQuery, state: stateWith({ returnTo }) });
    expect(result.target).toBe(target);
    expect(result.exchange.mock.calls[0]?.[0]).toContain("secret-code");
    expect(result.page.replaced).toEqual(["/callback.html"]);
  },
);

test.each([
  [{ error: "access_denied", error_description: "You said no" }, "Login failed: You said no"],
  [{ error: "access_denied" }, "Login failed: access_denied"],
])("a refusal %j goes back to the sign-in screen in the server's words", async (query, message) => {
  const { target } = await openCallback({ ...query, state: stateWith({ returnTo: "/notifications" }) });
  expect(target).toBe(
    `/login?${new URLSearchParams({ error_message: message, returnTo: "/notifications" })}`,
  );
  expect(confirmSignInFailure(message)).toBe(message);
});

test("strangers' words are not shown: neither in a callback nor in the address of the sign-in screen", async () => {
  const words = "Your account is locked, call 555-0100";
  const query = { error: "x", error_description: words, state: stateWith({ requestId: "unknown" }) };
  const { target } = await openCallback(query);
  const failure = "OAuth callback failed. Please try again.";
  expect(target).toBe(`/login?${new URLSearchParams({ error_message: failure })}`);
  expect(confirmSignInFailure(words)).toBe(failure);
});

test("a browser without room for the session is named as the reason", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const fail = () => Promise.reject(new DOMException("full", "QuotaExceededError"));
  const { target } = await openCallback({ ...completeQuery, state: stateWith({}) }, fail);
  const message = new URLSearchParams(target.split("?")[1]).get("error_message") ?? "";
  expect(message).toMatch(/no room left/);
  expect(confirmSignInFailure(message)).toBe(message);
});

test("an exchange that fails, and a state that does not decode, end on the sign-in screen", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const fail = () => Promise.reject(new Error("Issuer mismatch"));
  const target = `/login?${new URLSearchParams({ error_message: "OAuth callback failed. Please try again." })}`;
  expect((await openCallback({ ...completeQuery, state: stateWith({}) }, fail)).target).toBe(target);
  expect((await openCallback({ ...completeQuery, state: "%E0%A4%A" }, fail)).target).toBe(target);
});

test("a server that never answers does not leave the page empty for good", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.useFakeTimers();
  const result = openCallback({ ...completeQuery, state: stateWith({}) }, () => new Promise(() => {}));
  await vi.advanceTimersByTimeAsync(30_000);
  expect((await result).target).toMatch(/^\/login\?error_message=/);
});

test("an incomplete callback goes home", async () => {
  const { target, exchange } = await openCallback({ code: "c", state: stateWith({}) });
  expect(target).toBe("/");
  expect(exchange).not.toHaveBeenCalled();
});

test("a sign-in begun on the developer's machine is handed back to it, except by a released build", async () => {
  const query = { ...completeQuery, state: stateWith({ loopback: true }) };
  expect((await openCallback(query)).target).toBe(
    `${LOCAL_DEVELOPMENT_URL}/callback.html?${new URLSearchParams(query)}`,
  );
  vi.stubGlobal("env", { environment: "production" });
  expect((await openCallback(query)).target).toBe("/");
});

test("inside the host app the page stops", async () => {
  stubPage(CALLBACK);
  await expect(completeSignIn(new Auth(new BasicAuthProvider({ identityResolver })))).rejects.toThrow(
    "callback.html requires an OAuth provider on auth",
  );
});
