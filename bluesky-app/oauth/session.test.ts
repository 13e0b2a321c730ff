/*
 * Tests how a session renews its tokens and what it leaves in the store, with several `Session`
 * objects over one fake localStorage acting as tabs. `openTab` writes a record and loads a session
 * from it, while `stubServers` answers the requests and lists them. The clock stands at `NOW`
 * until a test or `vi.waitFor` moves it, but signing is real and takes real time, so tests wait
 * for a state instead of counting steps.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defer, FakeStorage, json, type SentRequest, stubNetwork } from "../auth/testKit.ts";
import { migrateLegacySession, readAccounts } from "./accounts.ts";
import type { DPoPKeypair } from "./dpopKeys.ts";
import { DPoPRequests } from "./dpopRequests.ts";
import { Session, type SessionRecord, TokenRefreshError } from "./session.ts";

const NOW = Date.parse("2026-03-01T12:00:00Z");
const DID = "did:plc:ana";
const KEY = `oauth_session:${DID}`;
const TOKEN_URL = "https://auth.example.com/token";
const POSTS = "https://pds.example.com/xrpc/app.bsky.feed.getPosts";

/**
 * With 59 seconds left this token is already due for a refresh, so a plain `fetch` sets one off
 * unless a test changes `expiresAt`.
 */
const record: SessionRecord = {
  accessToken: "access-1",
  refreshToken: "refresh-1",
  expiresAt: NOW + 59_000,
  did: DID,
  scope: "atproto",
  serviceEndpoint: "https://pds.example.com/",
  authServerUrl: "https://auth.example.com",
  authServerMetadata: {
    pushed_authorization_request_endpoint: "https://auth.example.com/par",
    authorization_endpoint: "https://auth.example.com/authorize",
    token_endpoint: TOKEN_URL,
  },
  clientId: "https://app.example.com/oauth-client-metadata.json",
};

let store: FakeStorage;
let keypair: DPoPKeypair;
beforeEach(async () => {
  // Just these three are faked, and the promises of Web Crypto settle in real time.
  vi.useFakeTimers({ now: NOW, toFake: ["Date", "setTimeout", "clearTimeout"] });
  store = new FakeStorage();
  vi.stubGlobal("localStorage", store);
  vi.stubGlobal("env", {});
  // The `false` makes the private key unextractable; the public key can be exported all the same,
  // which the next step needs.
  const pair = await crypto.subtle.generateKey({ name: "ECDSA", namedCurve: "P-256" }, false, [
    "sign",
    "verify",
  ]);
  keypair = { privateKey: pair.privateKey, publicJwk: await crypto.subtle.exportKey("jwk", pair.publicKey) };
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A session of its own memory over the one store, as every tab has. */
function openTab(changes: Partial<SessionRecord> = {}, pair = keypair): Session {
  // This overwrites what is stored, so a second tab has to be opened before the first one
  // refreshes, or the old tokens would come back.
  store.setItem(KEY, JSON.stringify({ ...record, ...changes }));
  const session = Session.load(new DPoPRequests(pair), DID);
  if (!session) throw new Error("No session");
  return session;
}

const newTokens = { access_token: "access-2", refresh_token: "refresh-2", expires_in: 3600 };
function stubServers(refresh: () => Response | Promise<Response> = () => json(newTokens)): SentRequest[] {
  return stubNetwork(({ url }) => (url === TOKEN_URL ? refresh() : json({})));
}
const refreshes = (sent: SentRequest[]) => sent.filter(({ url }) => url === TOKEN_URL);
/**
 * A missing entry reads as null, by way of the text "null".
 */
const readStored = (): SessionRecord => JSON.parse(store.getItem(KEY) ?? "null");

test("ten requests shortly before the expiry share one refresh and go out with the new token", async () => {
  const session = openTab();
  const sent = stubServers();
  await Promise.all(Array.from({ length: 10 }, () => session.fetch(POSTS)));
  expect(refreshes(sent)).toHaveLength(1);
  const tokens = sent.filter(({ url }) => url === POSTS).map(({ headers }) => headers.get("Authorization"));
  expect(tokens).toEqual(Array(10).fill("DPoP access-2"));
  // 3600 seconds from `NOW` are 3,600,000 ms. The answer names no scope, so "atproto" must have
  // come over from the old record.
  expect(readStored()).toMatchObject({
    refreshToken: "refresh-2",
    expiresAt: NOW + 3_600_000,
    scope: "atproto",
  });
});

test("a token with 61 seconds left is used as it is", async () => {
  const sent = stubServers();
  await openTab({ expiresAt: NOW + 61_000 }).fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(0);
});

test("two tabs over one store need one refresh", async () => {
  // Both sessions hold "access-1" in memory. The second can only send "access-2" without a refresh
  // of its own if it looks into the store again.
  const [first, second] = [openTab(), openTab()];
  const sent = stubServers();
  await first.fetch(POSTS);
  await second.fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(1);
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-2");
});

test("two tabs at the same moment take turns where the platform has locks", async () => {
  const queue = new Map<string, Promise<unknown>>();
  const request = (name: string, _options: unknown, work: () => Promise<unknown>) => {
    const turn = (queue.get(name) ?? Promise.resolve()).then(work);
    queue.set(name, turn);
    return turn;
  };
  vi.stubGlobal("navigator", { locks: { request } });
  const tabs = [openTab(), openTab()];
  const sent = stubServers();
  await Promise.all(tabs.map((tab) => tab.fetch(POSTS)));
  expect(refreshes(sent)).toHaveLength(1);
});

test("a server in trouble is asked three times, and the account stays signed in", async () => {
  const session = openTab();
  const askedAt: number[] = [];
  stubServers(() => {
    askedAt.push(Date.now());
    return new Response("down", { status: 503 });
  });
  // The `catch` is attached at once, since the request may fail while the test is still waiting,
  // and that would count as an unhandled rejection.
  const failure = session.fetch(POSTS).catch((error) => error);
  // Waiting moves the clock on, and signing a request takes real time: only the least pause is exact.
  await vi.waitFor(() => expect(askedAt).toHaveLength(3), { timeout: 10_000 });
  const [first = 0, second = 0, third = 0] = askedAt;
  expect(second - first).toBeGreaterThanOrEqual(500);
  expect(third - second).toBeGreaterThanOrEqual(1000);
  const error = await failure;
  // `TokenRefreshError` is kept for refused tokens. A 503 says nothing about them, so the error is
  // a plain one and the stored refresh token stays.
  expect(error).not.toBeInstanceOf(TokenRefreshError);
  expect(error.message).toBe("Token refresh failed (server): down");
  expect(askedAt).toHaveLength(3);
  expect(readStored().refreshToken).toBe("refresh-1");
});

test("a lost connection is a plain error as well", async () => {
  const session = openTab();
  stubNetwork(() => undefined);
  const failure = session.fetch(POSTS).catch((error) => error);
  // The pauses between attempts hang on the faked timers, so the clock is pushed on a second at a
  // time until none is pending.
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(1000);
    expect(vi.getTimerCount()).toBe(0);
  });
  expect((await failure).message).toBe("Token refresh failed (network): Failed to fetch");
});

test("a refresh token that another tab has just used is no loss", async () => {
  const session = openTab();
  // Holding the answer back lets the test fix the order: the refresh goes out, is refused, and
  // only then do the other tab's tokens turn up in the store.
  const answer = defer<Response>();
  const sent = stubServers(() => answer.promise);
  const request = session.fetch(POSTS);
  await vi.waitFor(() => expect(refreshes(sent)).toHaveLength(1));
  answer.resolve(json({ error: "invalid_grant" }, 400));
  // The one pending timer shows that the session has taken in the refusal and is waiting before it
  // judges. The new record must be written during this pause.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  store.setItem(KEY, JSON.stringify({ ...record, accessToken: "access-3", refreshToken: "refresh-3" }));
  await vi.advanceTimersByTimeAsync(1000);
  await request;
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-3");
  // The record with "access-3" has the same early expiry as the first, yet it is used without
  // another refresh.
  expect(refreshes(sent)).toHaveLength(1);
});

test("a refused refresh token ends the sign-in, save on a page that has lost the key", async () => {
  // "invalid_client" is not among the codes that `refusesTokens` excuses, so with status 401 it
  // counts as a refusal of the tokens.
  const refuse = () => json({ error: "invalid_client" }, 401);
  stubServers(refuse);
  const failure = await openTab()
    .fetch(POSTS)
    .catch((error) => error);
  expect(failure).toBeInstanceOf(TokenRefreshError);
  expect(failure.message).toBe('Token refresh failed: {"error":"invalid_client"}');
  // The key pair is the same and only the mark differs, which the session can see through
  // `hasStandInKey`. `openTab` also writes the record anew, so this half does not depend on what
  // the first failure left behind.
  const onStandInKey = openTab({}, { ...keypair, isStandIn: true });
  expect(await onStandInKey.fetch(POSTS).catch((error) => error)).not.toBeInstanceOf(TokenRefreshError);
});

test("a refresh without a new refresh token keeps the old one", async () => {
  stubServers(() => json({ access_token: "access-2", expires_in: 3600 }));
  await openTab().fetch(POSTS);
  expect(readStored()).toMatchObject({ accessToken: "access-2", refreshToken: "refresh-1" });
});

// The entry is removed from the store in both cases. The second changes nothing else, so the
// session has to notice the sign-out from the store alone.
test.each([
  ["in this tab", (session: Session) => session.close()],
  ["in another tab", () => {}],
])("a refresh that ends after signing out %s does not sign in again", async (_where, signOut) => {
  const session = openTab();
  const answer = defer<Response>();
  const sent = stubServers(() => answer.promise);
  const request = session.fetch(POSTS);
  // The sign-out has to fall between the sending of the refresh and its answer; earlier, there
  // would be no late tokens to store.
  await vi.waitFor(() => expect(refreshes(sent)).toHaveLength(1));
  signOut(session);
  store.removeItem(KEY);
  answer.resolve(json(newTokens));
  await request;
  expect(store.getItem(KEY)).toBeNull();
});

test("the one session of older versions becomes an account", () => {
  store.setItem("oauth_session", JSON.stringify(record));
  migrateLegacySession();
  expect(readStored()).toEqual(record);
  expect(readAccounts()).toEqual([{ did: DID, handle: null, pdsUrl: record.serviceEndpoint }]);
  expect(store.getItem("oauth_current_did")).toBe(DID);

  // Now an account exists already. The keys below show that the old entry is removed and that no
  // session is stored for "did:plc:old".
  store.setItem("oauth_session", JSON.stringify({ ...record, did: "did:plc:old" }));
  migrateLegacySession();
  expect(store.keys()).toEqual([KEY, "oauth_accounts", "oauth_current_did"]);
});
