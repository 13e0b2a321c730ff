/*
 * Checks signing in and out, account switching, page guards and the wording of sign-in errors.
 * Most tests give Auth an in-memory provider, so they concern its decisions alone; the password
 * tests use the real BasicAuthProvider over a stubbed network. Pages are stubs as well, and
 * navigation shows in their location or in calls of reload. Operations that leave the page do not
 * complete, which is how run tells the two outcomes apart. Storage, scopes and online state are
 * set anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { askBeforeLeaving, TimeoutError } from "../core/utils.ts";
import { FakeStorage, json, makeJwt, settle, stubNetwork, stubPage } from "./auth/testKit.ts";
import {
  type AccountEntry,
  Auth,
  type AuthProvider,
  type AuthSession,
  BasicAuthProvider,
  createAuth,
  getLoginErrorAdvice,
  getLoginErrorMessage,
  getMissingScopes,
  InvalidUsernameError,
} from "./auth.ts";

/**
 * A session whose requests succeed with an empty answer; without a scope it stands for a password
 * session.
 */
const session = (did: string, scope?: string): AuthSession => ({
  did,
  handle: null,
  serviceEndpoint: "https://pds.example.com",
  scope,
  fetch: async () => new Response(),
});
/**
 * By default an account has a null scope, which the scope checks treat as full access.
 */
const account = (did: string, scope: string | null = null): AccountEntry => ({
  did,
  handle: null,
  pdsUrl: null,
  scope,
  needsReauth: false,
});

/** Several accounts in memory; the first is the current one. */
function createFakeProvider(accounts: AccountEntry[]) {
  // The one piece of changing state: logout clears it and switchToAccount replaces it. Every
  // getSession call reads it anew, so a direct call on the provider acts like a change made in
  // another tab.
  let current = accounts[0]?.did;
  // An account may hold null for its scope, but a session's scope is optional, so null becomes
  // undefined.
  const scopeOf = (did: string) => accounts.find((entry) => entry.did === did)?.scope ?? undefined;
  const requestedBy = (did: string) =>
    accounts.find((entry) => entry.did === did)?.requestedScope ?? undefined;
  // The satisfies check at the end keeps the mock types, so tests can still call mockRejectedValue
  // on a method. The login promise never settles, which the test of the time limit relies on.
  return {
    getSession: vi.fn(async () =>
      current ? { ...session(current, scopeOf(current)), requestedScope: requestedBy(current) } : null,
    ),
    isSignedIn: (did) => did === current,
    isCurrent: (did) => did === current,
    login: vi.fn(() => new Promise<AuthSession>(() => {})),
    logout: vi.fn(async () => {
      current = undefined;
    }),
    // The list stays the same after logout or removal; only the current account changes.
    listAccounts: async () => accounts,
    switchToAccount: vi.fn(async (did: string) => {
      current = did;
    }),
    removeAccount: vi.fn(async () => {}),
  } satisfies AuthProvider;
}

/** Starts what may leave the page, and tells whether it completed. */
async function run(operation: Promise<unknown>): Promise<"completed" | "left the page"> {
  // Leaving is the assumption until the promise fulfils, because an operation that navigates away
  // stays pending.
  let outcome: "completed" | "left the page" = "left the page";
  operation.then(() => {
    outcome = "completed";
  });
  // Gives the pending steps time to finish; a look at the outcome before that would always say
  // that the page was left.
  await settle();
  return outcome;
}

beforeEach(() => {
  // rpc:new is configured but optional, so a grant of "atproto rpc:a rpc:b" is complete.
  vi.stubGlobal("env", { oauthScopes: "atproto rpc:a rpc:b rpc:new", oauthOptionalScopes: "rpc:new" });
  vi.stubGlobal("localStorage", new FakeStorage());
  vi.stubGlobal("sessionStorage", new FakeStorage());
  // The advice on errors depends on this flag, so tests start online unless they say otherwise.
  vi.stubGlobal("navigator", { onLine: true });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("scopes that a grant lacks", () => {
  // The double space must not count as a scope of its own. Of the missing "c" and "d" only "c" is
  // reported, since "d" is optional.
  expect(getMissingScopes("a  b", "a b c d", "d")).toEqual(["c"]);
});

test("a scope counts as granted with parameters, and a password session may do everything", async () => {
  const withScope = (scope?: string) => new Auth(createFakeProvider([account("did:plc:ana", scope ?? null)]));
  // Whatever follows the question mark is ignored, but the name before it must match in full:
  // rpc:xy does not grant rpc:x.
  expect(await withScope("atproto rpc:x?aud=*").hasScope("rpc:x")).toBe(true);
  expect(await withScope("atproto rpc:xy?aud=*").hasScope("rpc:x")).toBe(false);
  expect(await withScope().hasScope("rpc:x")).toBe(true);
  // Without a session nothing is granted, unlike a session without a scope.
  expect(await new Auth(createFakeProvider([])).hasScope("rpc:x")).toBe(false);
});

test("accounts that lack a required scope have to sign in again", async () => {
  const auth = new Auth(
    createFakeProvider([account("did:1", "atproto rpc:a rpc:b"), account("did:2", "atproto")]),
  );
  // Both accounts lack rpc:new, which is optional. Only the second also lacks rpc:a and rpc:b.
  expect((await auth.listAccounts()).map(({ needsReauth }) => needsReauth)).toEqual([false, true]);
});

test("a session with outdated scopes is signed out, even when the server is of no help", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  stubPage("https://app.example.com/notifications");
  // The counterpart comes first: a grant that lacks only the optional scope leaves the session
  // alone.
  expect(
    await run(new Auth(createFakeProvider([account("did:1", "atproto rpc:a rpc:b")])).ensureCurrentScopes()),
  ).toBe("completed");
  const provider = createFakeProvider([account("did:1", "atproto rpc:a")]);
  // Signing out fails at the server, and the page must still go to the sign-in screen.
  provider.logout.mockRejectedValue(new Error("no answer"));
  const auth = new Auth(provider);
  // This hook is meant for work that needs the session, so it comes before logout. Its own failure
  // must not stop the sign-out either.
  auth.beforeEarlySignOut = vi.fn(async () => {
    expect(provider.logout).not.toHaveBeenCalled();
    throw new Error("no answer either");
  });
  expect(await run(auth.ensureCurrentScopes())).toBe("left the page");
  expect(auth.beforeEarlySignOut).toHaveBeenCalledOnce();
  expect(provider.logout).toHaveBeenCalledOnce();
  // The way back is kept as an encoded path without the host.
  expect(window.location.href).toBe("/login?returnTo=%2Fnotifications");
});

test("whom the server gave less than was asked for need not sign in again", async () => {
  // rpc:b was asked for and not granted. Another sign-in would ask for the same again, so only
  // scopes that were never requested count as outdated.
  const granted = { ...account("did:1", "atproto rpc:a"), requestedScope: "atproto rpc:a rpc:b" };
  const auth = new Auth(createFakeProvider([granted]));
  expect(await run(auth.ensureCurrentScopes())).toBe("completed");
  expect(await auth.listAccounts()).toMatchObject([{ needsReauth: false }]);
});

test("a tab leaves when its account signs out in another one, unless something unsent stands on it", async () => {
  stubPage("https://app.example.com/messages");
  const provider = createFakeProvider([account("did:1"), account("did:2")]);
  new Auth(provider).leaveWhenSignedOut("did:1");
  // The account is still signed in, so a storage event alone changes nothing.
  window.dispatchEvent(new Event("storage"));
  expect(window.location.href).toBe("https://app.example.com/messages");
  // This changes only the provider; the tab notices at the next storage event.
  await provider.logout();
  // Stands for something unsent. The returned function withdraws the question, after which the
  // same event makes the tab leave.
  const letGo = askBeforeLeaving(() => true);
  window.dispatchEvent(new Event("storage"));
  expect(window.location.href).toBe("https://app.example.com/messages");
  letGo();
  window.dispatchEvent(new Event("storage"));
  expect(window.location.href).toBe("/login?returnTo=%2Fmessages");
});

test.each([true, false])("an address signs out when the user says so: %s", async (answer) => {
  // Another parameter and a fragment surround force-logout, to show that only this one is removed.
  const page = stubPage("https://app.example.com/search?force-logout&q=cats#top");
  window.confirm = () => answer;
  const provider = createFakeProvider([account("did:1")]);
  const outcome = await run(new Auth(provider).handleForceLogoutParam());
  expect(outcome).toBe(answer ? "left the page" : "completed");
  expect(provider.logout).toHaveBeenCalledTimes(answer ? 1 : 0);
  // The address is cleaned whatever the answer was, so a reload does not ask again.
  expect(page.replaced).toEqual(["https://app.example.com/search?q=cats#top"]);
});

// A signed-in user is sent on, but only within this site. A target starting with two slashes names
// another host, and URL parsing drops a tab between them, so both forms fall back to "/". Adding
// an account or showing an error keeps the page open even with a session.
test.each([
  ["/login", [account("did:1")], "/"],
  ["/login?returnTo=%2Fnotifications", [account("did:1")], "/notifications"],
  ["/login?returnTo=%2F%2Fevil.example", [account("did:1")], "/"],
  ["/login?returnTo=%2F%09%2Fevil.example", [account("did:1")], "/"],
  ["/login?addAccount=1", [account("did:1")], null],
  ["/login?error_message=No&returnTo=%2Fsettings", [account("did:1")], null],
  ["/login", [], null],
])("%s with %j goes on to %s", async (path, accounts, target) => {
  stubPage(`https://app.example.com${path}`);
  const outcome = await run(new Auth(createFakeProvider(accounts)).requireNoAuth());
  // The address is compared only if the page was left; a completed check means that the sign-in
  // page stays.
  expect(outcome === "completed" ? null : window.location.href).toBe(target);
});

test("a visitor's page is left for a new one when somebody has signed in in another tab", async () => {
  stubPage("https://app.example.com/hashtag/cats");
  const provider = createFakeProvider([]);
  const auth = new Auth(provider);
  // From here on this Auth belongs to a page that was loaded for a visitor.
  await auth.getSession();
  // Called on the provider and not through Auth, as if another tab had signed in.
  await provider.switchToAccount("did:1");
  expect(await run(auth.requireAuth())).toBe("left the page");
  expect(window.location.reload).toHaveBeenCalledOnce();
  // A new Auth over the same provider has no visitor's past, so the same session lets it through.
  expect(await run(new Auth(provider).requireAuth())).toBe("completed");
});

test("whoever switches and then stays for something unsent is not the other account later on", async () => {
  vi.useFakeTimers();
  stubPage("https://app.example.com/");
  const provider = createFakeProvider([account("did:1"), account("did:2")]);
  // The promise is not awaited, because a switch ends in a reload and need not settle.
  void new Auth(provider).switchAccount("did:2");
  // Lets the switch reach the point where it reloads, without any time passing.
  await vi.advanceTimersByTimeAsync(0);
  const question = new Event("beforeunload", { cancelable: true });
  // Cancelling the event is how a page asks the browser to hold the user back; here it stands for
  // unsent work.
  window.addEventListener("beforeunload", (event) => event.preventDefault());
  window.dispatchEvent(question);
  await vi.advanceTimersByTimeAsync(10_000);
  // The page is still there after ten seconds, so the stored account must again be the one the
  // page was loaded for.
  expect((await provider.getSession())?.did).toBe("did:1");
});

test("removing the current account moves on to the next one, or to the sign-in screen", async () => {
  stubPage("https://app.example.com/");
  const three = createFakeProvider([account("did:1"), account("did:2"), account("did:3")]);
  // did:3 is not the current account, so its removal needs no navigation.
  expect(await run(new Auth(three).removeAccount("did:3"))).toBe("completed");
  expect(await run(new Auth(three).removeAccount("did:1"))).toBe("left the page");
  // The first remaining account takes over, and one reload starts the page for it.
  expect(three.switchToAccount).toHaveBeenCalledWith("did:2");
  expect(window.location.reload).toHaveBeenCalledOnce();
  expect(await run(new Auth(createFakeProvider([account("did:1")])).removeAccount("did:1"))).toBe(
    "left the page",
  );
  expect(window.location.href).toBe("/login");
});

test("a sign-in that takes too long says so", async () => {
  vi.useFakeTimers();
  // The catch is attached before time moves on, so the rejection has a handler when the limit
  // strikes.
  const login = new Auth(createFakeProvider([])).login({ handle: "ana.example.com" }).catch((error) => error);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(getLoginErrorMessage(await login)).toBe("Request timed out");
});

test("a new sign-in ends the one before, whose late answer then counts for nothing", async () => {
  // Holds back each answer under its username, so the test can let the later sign-in finish first.
  const answers = new Map<string, (response: Response) => void>();
  stubNetwork(({ body }) => {
    const { identifier } = JSON.parse(body);
    return new Promise((resolve) => answers.set(identifier, resolve));
  });
  const auth = createPasswordAuth();
  const late = auth.login({ handle: "ana.example.com", password: "p" }).catch((error) => error);
  const wanted = auth.login({ handle: "bo.example.com", password: "p" });
  // Both requests must have been sent by now, or the map would have no entry to answer.
  await settle();
  const tokensOf = (did: string) =>
    json({ accessJwt: makeJwt({ sub: did, aud: "did:web:pds.example.com" }), refreshJwt: did });
  // The refresh token equals the DID, so the storage shows whose sign-in was kept.
  answers.get("bo.example.com")?.(tokensOf("did:plc:bo"));
  await wanted;
  // This answer is valid in itself but comes after its sign-in was ended, so it must not overwrite
  // the stored tokens.
  answers.get("ana.example.com")?.(tokensOf("did:plc:ana"));
  expect((await late).name).toBe("AbortError");
  expect(localStorage.getItem("refreshJwt")).toBe("did:plc:bo");
});

test("inside the host app there is a password session, even beside a stored OAuth account", () => {
  // A stored OAuth account is there in both cases, so only the page's protocol can make the
  // difference below.
  localStorage.setItem("oauth_current_did", "did:1");
  const identityResolver = { resolveEndpoint: async () => null } as never;
  stubPage("https://app.example.com/");
  expect(createAuth({ identityResolver }).provider).not.toBeInstanceOf(BasicAuthProvider);
  vi.stubGlobal("window", { location: { protocol: "bluesky:", hostname: "" } });
  expect(createAuth({ identityResolver }).provider).toBeInstanceOf(BasicAuthProvider);
});

const PDS = "https://pds.example.com";
/**
 * The default address ends in a slash, which must not appear twice in request addresses. Null
 * stands for a username that the resolver does not know.
 */
const createPasswordAuth = (pds: string | null = `${PDS}/`) =>
  new Auth(
    new BasicAuthProvider({
      identityResolver: { resolveEndpoint: async () => (pds ? { did: "did:plc:ana", pds } : null) },
    }),
  );
const credentials = { handle: "ana.example.com", password: "secret-password" };

test("signing in with a password, and out again", async () => {
  const accessJwt = makeJwt({ sub: "did:plc:ana", aud: "did:web:pds.example.com" });
  const sent = stubNetwork(() => json({ accessJwt, refreshJwt: "refresh" }));
  const auth = createPasswordAuth();
  await auth.login(credentials);
  // One request and a single slash before "xrpc".
  expect(sent.map(({ url }) => url)).toEqual([`${PDS}/xrpc/com.atproto.server.createSession`]);
  expect(JSON.parse(sent[0]?.body ?? "")).toEqual({
    identifier: "ana.example.com",
    password: "secret-password",
  });
  expect(localStorage.getItem("accessJwt")).toBe(accessJwt);
  // Asking for another account's session gives null, not the session that happens to exist.
  expect(await auth.getSession("did:plc:bo")).toBeNull();
  expect(await auth.listAccounts()).toMatchObject([{ did: "did:plc:ana", needsReauth: false }]);
  // A page that is asked to sign out at its start has not looked for a session yet.
  await createPasswordAuth().logout();
  // The sign-out came from a second Auth, which had to find the stored tokens by itself.
  expect(localStorage.length).toBe(0);
});

// A wrong password and a second factor share status 401, so the error name in the body has to
// decide. The 502 has a body that is not JSON, and undefined stands for a server that gives no
// response.
test.each([
  ["a wrong password", () => json({ error: "AuthenticationRequired" }, 401), /don't match/],
  ["too many attempts", () => json({ error: "RateLimitExceeded" }, 429), /Too many attempts/],
  ["a second factor", () => json({ error: "AuthFactorTokenRequired" }, 401), /app password/],
  ["a server in trouble", () => new Response("<h1>", { status: 502 }), /has a problem/],
  ["a dead server", () => undefined, /isn't answering/],
])("%s gets its own words", async (_what, answer, advice) => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  stubNetwork(answer);
  // The catch turns the failure into a value; an unexpected success would fail the checks of the
  // message.
  const failure = await createPasswordAuth()
    .login(credentials)
    .catch((error) => error);
  expect(getLoginErrorMessage(failure)).toBe("Failed to sign in");
  expect(getLoginErrorAdvice(failure)).toMatch(advice);
  // Errors may be logged, but the password must not turn up in the text of a logged argument.
  expect(log.mock.calls.flat().map(String).join()).not.toContain("secret-password");
});

test("a browser without room for the sign-in is named as the reason", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const accessJwt = makeJwt({ sub: "did:plc:ana", aud: "did:web:pds.example.com" });
  stubNetwork(() => json({ accessJwt, refreshJwt: "refresh" }));
  // The server has accepted the password by then; it is storing the tokens that fails.
  vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  const failure = await createPasswordAuth()
    .login(credentials)
    .catch((error) => error);
  expect(getLoginErrorAdvice(failure)).toMatch(/no room left/);
});

test("an unknown username, a lost connection and a slow answer get theirs too", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // The resolver finds no data server, so there is nowhere to send the password.
  const unknown = await createPasswordAuth(null)
    .login(credentials)
    .catch((error) => error);
  expect(getLoginErrorMessage(unknown)).toBe("Failed to sign in");
  expect(getLoginErrorAdvice(unknown)).toMatch(/no account/);
  expect(getLoginErrorMessage(new InvalidUsernameError())).toBe("Invalid username");
  // The second argument is the name as typed. The error is the same in these cases, and only the
  // text decides which advice fits.
  expect(getLoginErrorAdvice(new InvalidUsernameError(), "@ana")).toMatch(/no account/);
  expect(getLoginErrorAdvice(new InvalidUsernameError(), "ana@example.com")).toMatch(/email/);
  expect(getLoginErrorAdvice(new InvalidUsernameError(), "ana.example.com ")).toMatch(/space/);
  // U+202A is an invisible direction mark that can come along when a name is pasted; the user
  // cannot see it, so the advice has to mention it.
  expect(getLoginErrorAdvice(new InvalidUsernameError(), "\u202a@ana.example.com")).toMatch(/hidden/);
  expect(getLoginErrorAdvice(new TypeError("Failed to fetch"))).toMatch(/Check your connection/);
  expect(getLoginErrorAdvice(new TimeoutError())).toMatch(/too long/);
  vi.stubGlobal("navigator", { onLine: false });
  // The same error gave "too long" while online: being offline comes first, as it explains the
  // timeout.
  expect(getLoginErrorAdvice(new TimeoutError())).toMatch(/offline/);
});
