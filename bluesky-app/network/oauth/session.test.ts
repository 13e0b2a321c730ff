/*
 * Checks how Session sends an account's requests and renews its tokens, against a fake store, a
 * stubbed network and a fake clock. A new store and key pair are made before each test; openTab
 * writes a record into that store and loads a Session from it, so sessions opened side by side
 * share storage but not memory, as tabs do. The network stubs return the list of sent requests,
 * and tests count or read it to tell whether a refresh took place and which token went out. A stub
 * must be in place before a session fetches, and a failure that comes only after pauses needs
 * waitForFailure to move the clock.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { decodeBase64Url, setClockBy } from "../../core/utils.ts";
import { defer, FakeStorage, json, type SentRequest, stubLocks, stubNetwork } from "../auth/testKit.ts";
import { getRequestKey } from "../earlyAnswers.ts";
import { migrateLegacySession, readAccounts } from "./accounts.ts";
import type { DPoPKeypair } from "./dpopKeys.ts";
import { DPoPRequests } from "./dpopRequests.ts";
import { TokenRefreshError } from "./errors.ts";
import { Session } from "./session.ts";
import type { SessionRecord } from "./sessionRecord.ts";

const NOW = Date.parse("2026-03-01T12:00:00Z");
const DID = "did:plc:ana";
const KEY = `oauth_session:${DID}`;
const TOKEN_URL = "https://auth.example.com/token";
const POSTS = "https://pds.example.com/xrpc/app.bsky.feed.getPosts";

/**
 * With 59 seconds left the token is inside the 60-second margin of #isExpiring: NOW is greater
 * than NOW + 59,000 - 60,000. A session opened without changes therefore refreshes before its
 * first request.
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
  // Only these three are faked. performance.now, by which Session measures how long ago it renewed
  // its tokens, keeps running unless a test fixes it.
  vi.useFakeTimers({ now: NOW, toFake: ["Date", "setTimeout", "clearTimeout"] });
  store = new FakeStorage();
  vi.stubGlobal("localStorage", store);
  vi.stubGlobal("sessionStorage", new FakeStorage());
  vi.stubGlobal("env", {});
  // The pair is not extractable, which binds the private key only: the public one can still be
  // exported as a JWK.
  const pair = await crypto.subtle.generateKey({ name: "ECDSA", namedCurve: "P-256" }, false, [
    "sign",
    "verify",
  ]);
  keypair = { privateKey: pair.privateKey, publicJwk: await crypto.subtle.exportKey("jwk", pair.publicKey) };
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** A session of its own memory over the one store, as every tab has. */
function openTab(changes: Partial<SessionRecord> = {}, pair = keypair): Session {
  // Writing comes first because Session.load remembers the very text it read. Tabs opened with
  // equal changes write equal text, so neither takes the other for a change; different changes
  // look to an open session like a renewal in another tab.
  store.setItem(KEY, JSON.stringify({ ...record, ...changes }));
  const session = Session.load(new DPoPRequests(pair), DID);
  if (!session) throw new Error("No session");
  return session;
}

const newTokens = { access_token: "access-2", refresh_token: "refresh-2", expires_in: 3600 };
/**
 * Whatever isn't the token endpoint gets an empty 200, so a test only has to say how the refresh
 * is answered.
 */
function stubServers(refresh: () => Response | Promise<Response> = () => json(newTokens)): SentRequest[] {
  return stubNetwork(({ url }) => (url === TOKEN_URL ? refresh() : json({})));
}
/** Lets time pass until the request has failed. */
async function waitForFailure(request: Promise<unknown>): Promise<Error> {
  let failure: Error | undefined;
  // The handler is attached before any time passes, so a rejection that comes while the clock is
  // moving is never an unhandled one.
  request.catch((error: Error) => {
    failure = error;
  });
  return vi.waitFor(async () => {
    // Retry pauses and timeouts run on the fake clock and would not end by themselves. Each check
    // moves it on by ten seconds, then looks for the failure.
    await vi.advanceTimersByTimeAsync(10_000);
    if (!failure) throw new Error("The request has not failed");
    return failure;
  });
}
const refreshes = (sent: SentRequest[]) => sent.filter(({ url }) => url === TOKEN_URL);
/**
 * Null when the account's key is gone from the store.
 */
const readStored = (): SessionRecord => JSON.parse(store.getItem(KEY) ?? "null");

test("ten requests shortly before the expiry share one refresh and go out with the new token", async () => {
  const session = openTab();
  const sent = stubServers();
  // Each call runs without a break as far as #shareRefresh. The first one sets #refreshing and the
  // other nine await that same promise.
  await Promise.all(Array.from({ length: 10 }, () => session.fetch(POSTS)));
  expect(refreshes(sent)).toHaveLength(1);
  const tokens = sent.filter(({ url }) => url === POSTS).map(({ headers }) => headers.get("Authorization"));
  expect(tokens).toEqual(Array(10).fill("DPoP access-2"));
  // The scope isn't in the token answer: it survives because #takeOver spreads the old record
  // under the new tokens. The expiry is 3600 seconds times 1000, added to NOW.
  expect(readStored()).toMatchObject({
    refreshToken: "refresh-2",
    expiresAt: NOW + 3_600_000,
    scope: "atproto",
  });
});

// One second outside the margin: NOW is not greater than NOW + 61,000 - 60,000, so no refresh is
// due.
test("a token with 61 seconds left is used as it is", async () => {
  const sent = stubServers();
  await openTab({ expiresAt: NOW + 61_000 }).fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(0);
});

test("what the page's head has asked isn't asked again, and its nonce serves the client", async () => {
  vi.spyOn(performance, "now").mockReturnValue(1000);
  const headers = new Headers({ Authorization: "DPoP access-1" });
  const early = json({ posts: [] });
  // The key is made from the URL and the headers, so the token here has to be the one the session
  // will send. That is also why the record below has an hour left: a refresh would change the
  // token and miss the entry.
  vi.stubGlobal("earlyAnswers", new Map([[getRequestKey(POSTS, headers), Promise.resolve(early)]]));
  vi.stubGlobal("earlyNonces", new Map([["https://pds.example.com", "nonce-1"]]));
  const session = openTab({ expiresAt: NOW + 3_600_000 });
  const sent = stubServers();
  expect(await session.fetch(POSTS)).toBe(early);
  expect(sent).toHaveLength(0);
  // The early answer serves one request only; the same question now goes to the network.
  await session.fetch(POSTS);
  // A proof is header, claims and signature joined by dots, so the second part holds the nonce.
  const [, claims = ""] = sent[0]?.headers.get("DPoP")?.split(".") ?? [];
  expect(JSON.parse(new TextDecoder().decode(decodeBase64Url(claims)))).toMatchObject({ nonce: "nonce-1" });
});

test("what the page's head was refused is asked again", async () => {
  vi.spyOn(performance, "now").mockReturnValue(1000);
  const key = getRequestKey(POSTS, new Headers({ Authorization: "DPoP access-1" }));
  // If this 401 were handed on, fetch would return it as it is, because its empty body names no
  // invalid_token. The 200 shows that the network was asked instead.
  vi.stubGlobal("earlyAnswers", new Map([[key, Promise.resolve(json({}, 401))]]));
  stubServers();
  expect((await openTab({ expiresAt: NOW + 3_600_000 }).fetch(POSTS)).status).toBe(200);
});

test("two tabs over one store need one refresh", async () => {
  const [first, second] = [openTab(), openTab()];
  const sent = stubServers();
  await first.fetch(POSTS);
  // The second tab finds a text in the store that differs from the one it loaded, adopts access-2
  // with its new expiry, and so has no reason to refresh.
  await second.fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(1);
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-2");
});

// Both tabs find their token expiring before either has renewed it. The one that gets the lock
// second looks in the store again, finds refresh-2 instead of its own refresh-1, and returns
// without asking the server.
test("two tabs at the same moment take turns where the platform has locks", async () => {
  stubLocks();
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
  const error = await waitForFailure(session.fetch(POSTS));
  // Signing a request takes real time: only the least pause is exact.
  const [first = 0, second = 0, third = 0] = askedAt;
  expect(second - first).toBeGreaterThanOrEqual(500);
  expect(third - second).toBeGreaterThanOrEqual(1000);
  expect(error).not.toBeInstanceOf(TokenRefreshError);
  expect(error.message).toBe("Token refresh failed (server): down");
  expect(askedAt).toHaveLength(3);
  expect(readStored().refreshToken).toBe("refresh-1");
});

// Neither a 400 or 401 status nor an error code is enough to end a sign-in. These answers say
// nothing about the refresh token itself, so they are retried and then end in a plain error that
// leaves the account alone.
test.each([
  ["too many requests", () => json({ error: "slow_down" }, 429)],
  ["a hotel's page", () => new Response("<html>Welcome</html>", { status: 401 })],
  ["the client's own host being down", () => json({ error: "invalid_client_metadata" }, 400)],
  ["a proof that is off", () => json({ error: "invalid_dpop_proof" }, 400)],
])("%s signs nobody out", async (_what, answer) => {
  stubServers(answer);
  const failure = await waitForFailure(openTab().fetch(POSTS));
  expect(failure.message).toMatch(/^Token refresh failed \(server\)/);
  expect(failure).not.toBeInstanceOf(TokenRefreshError);
});

test("a token that the server no longer takes is renewed before its time, and the requests go out once more", async () => {
  const session = openTab({ expiresAt: NOW + 3_600_000 });
  const sent = stubNetwork(({ url, headers }) => {
    if (url === TOKEN_URL) return json(newTokens);
    return headers.get("Authorization") === "DPoP access-2"
      ? json({})
      : json({ error: "invalid_token" }, 401);
  });
  // Both requests are refused with access-1. The one that learns of it later either joins the
  // running refresh or sees that the record's token has changed, and then just sends again.
  // Nothing was renewed before, so the 60-second limit on repeated refusals doesn't apply.
  const answers = await Promise.all([session.fetch(POSTS), session.fetch(POSTS)]);
  expect(answers.map(({ status }) => status)).toEqual([200, 200]);
  expect(refreshes(sent)).toHaveLength(1);
});

test("a sign-in that has ended at the server ends here too", async () => {
  const session = openTab({ expiresAt: NOW + 3_600_000 });
  stubNetwork(({ url }) =>
    url === TOKEN_URL ? json({ error: "invalid_grant" }, 400) : json({ error: "invalid_token" }, 401),
  );
  // After invalid_grant the session waits 1000 ms for another tab's tokens before it gives up,
  // hence the helper that moves the clock.
  expect(await waitForFailure(session.fetch(POSTS))).toBeInstanceOf(TokenRefreshError);
});

test("after signing out in another tab nothing goes out, until the account has signed in again", async () => {
  const session = openTab({ expiresAt: NOW + 3_600_000 });
  const sent = stubServers();
  // Stands for the sign-out in the other tab. The session notices the missing text at the start of
  // fetch, before it sends anything.
  store.removeItem(KEY);
  await expect(session.fetch(POSTS)).rejects.toThrow(TokenRefreshError);
  session.close();
  expect(sent).toHaveLength(0);
  // Opened only for what it writes. The old session adopts this record at its next request, which
  // also undoes the close() above, so it may store renewed tokens again.
  openTab({ accessToken: "access-9", refreshToken: "refresh-9", expiresAt: NOW + 3_600_000 });
  await session.fetch(POSTS);
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-9");
});

test("tokens that the full store did not take are good for as long as the page lives", async () => {
  const session = openTab();
  const sent = stubServers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Set up after openTab, which has to write to the store itself. From here on save() throws
  // before it updates #storedText, so that still matches the old text in the store and the second
  // request doesn't fall back to the old record.
  vi.spyOn(store, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await session.fetch(POSTS);
  await session.fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(1);
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-2");
});

test("with the device's clock a day off, proofs carry the server's time", async () => {
  const serverMs = NOW - 86_400_000;
  // The clock correction outlives a test, so an answer dated by the device's own clock takes it
  // back for the tests that follow.
  onTestFinished(() => setClockBy(new Response(null, { headers: { Date: new Date().toUTCString() } })));
  const iatOf = (headers: Headers) =>
    JSON.parse(new TextDecoder().decode(decodeBase64Url((headers.get("DPoP") ?? "").split(".")[1] ?? "")))
      .iat;
  const sent = stubNetwork(({ url, headers }) => {
    if (url.endsWith("/version.json")) return json({}, 200, { Date: new Date(serverMs).toUTCString() });
    // iat counts seconds, hence the division. The stub accepts proofs within three minutes of its
    // own time; one made by the uncorrected clock is 86,400 seconds off.
    const isTimely = Math.abs(iatOf(headers) - serverMs / 1000) < 180;
    if (!isTimely) return json({ error: "invalid_dpop_proof" }, 401);
    return url === TOKEN_URL ? json(newTokens) : json({});
  });
  // Long expired by the device's clock, and good for another hour by the server's.
  const session = openTab({ expiresAt: serverMs + 3_600_000 });
  expect((await session.fetch(POSTS)).status).toBe(200);
  const count = sent.length;
  expect((await session.fetch(POSTS)).status).toBe(200);
  // Just one more request: with the clock corrected, the new token isn't taken for expired and the
  // proof is accepted at the first try.
  expect(sent).toHaveLength(count + 1);
});

test("a request that the browser has repeated by itself is asked again when it reads, and has lost its answer when it writes", async () => {
  const session = openTab({ expiresAt: NOW + 3_600_000 });
  const refusal = { error: "invalid_dpop_proof", message: "DPoP proof replayed" };
  // The read uses up the first two answers, a refusal and a success. The write gets the last
  // refusal and must not be sent again, since the server may already have carried it out; three
  // requests in all prove it.
  const answers = [json(refusal, 401), json({}), json(refusal, 401)];
  const sent = stubNetwork(() => answers.shift());
  expect((await session.fetch(POSTS)).status).toBe(200);
  await expect(session.fetch(POSTS, { method: "POST" })).rejects.toThrow(TypeError);
  expect(sent).toHaveLength(3);
});

test("with the device's clock off, all requests of one moment come through, however late some are refused", async () => {
  onTestFinished(() => setClockBy(new Response(null, { headers: { Date: new Date().toUTCString() } })));
  const refuse = () => json({ error: "invalid_dpop_proof" }, 401);
  const late = defer<Response>();
  const LIKES = "https://pds.example.com/xrpc/app.bsky.feed.getLikes";
  const answers: Record<string, (Response | Promise<Response>)[]> = {
    [POSTS]: [refuse()],
    [LIKES]: [late.promise],
  };
  const sent = stubNetwork(({ url }) => {
    if (url.endsWith("/version.json"))
      return json({}, 200, { Date: new Date(NOW + 3_600_000).toUTCString() });
    return answers[url]?.shift() ?? json({});
  });
  // A day is left, so moving the clock an hour ahead doesn't make the token expire and no refresh
  // mixes in.
  const session = openTab({ expiresAt: NOW + 86_400_000 });
  const likes = session.fetch(LIKES);
  // The request for likes must have left with a proof from the uncorrected clock before the other
  // request brings the correction.
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect((await session.fetch(POSTS)).status).toBe(200);
  // This refusal arrives when the clock is already right. The request still has to be repeated,
  // although there is nothing left to correct.
  late.resolve(refuse());
  expect((await likes).status).toBe(200);
});

// An undefined answer makes the stub fail like a broken connection. In the second case the headers
// arrive but the body doesn't, so the time limit has to cover reading the error body too.
test.each([
  ["a lost connection", () => undefined, "Failed to fetch"],
  ["a refusal whose body never ends", () => new Response(new ReadableStream(), { status: 502 }), "Timed out"],
])("%s is a plain error as well", async (_what, answer, reason) => {
  stubNetwork(answer);
  const failure = await waitForFailure(openTab().fetch(POSTS));
  expect(failure.message).toBe(`Token refresh failed (network): ${reason}`);
});

test("a refresh token that another tab has just used is no loss", async () => {
  const session = openTab();
  const answer = defer<Response>();
  const sent = stubServers(() => answer.promise);
  const request = session.fetch(POSTS);
  await vi.waitFor(() => expect(refreshes(sent)).toHaveLength(1));
  // The refusal makes refreshToken look in the store, pause for 1000 ms and look again. Tokens
  // that another tab stores by then are adopted instead of ending the sign-in.
  answer.resolve(json({ error: "invalid_grant" }, 400));
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  store.setItem(KEY, JSON.stringify({ ...record, accessToken: "access-3", refreshToken: "refresh-3" }));
  await vi.advanceTimersByTimeAsync(1000);
  await request;
  expect(sent.at(-1)?.headers.get("Authorization")).toBe("DPoP access-3");
  expect(refreshes(sent)).toHaveLength(1);
});

test("a refused refresh token ends the sign-in, save on a page that has lost the key", async () => {
  const refuse = () => json({ error: "invalid_client" }, 401);
  stubServers(refuse);
  // Needs no help with the clock: invalid_client is neither retried nor given the pause that
  // invalid_grant gets.
  const failure = await openTab()
    .fetch(POSTS)
    .catch((error) => error);
  expect(failure).toBeInstanceOf(TokenRefreshError);
  expect(failure.message).toBe('Token refresh failed: {"error":"invalid_client"}');
  const onStandInKey = openTab({}, { ...keypair, isStandIn: true });
  expect(await onStandInKey.fetch(POSTS).catch((error) => error)).not.toBeInstanceOf(TokenRefreshError);
});

test("a refresh without a new refresh token keeps the old one", async () => {
  stubServers(() => json({ access_token: "access-2", expires_in: 3600 }));
  await openTab().fetch(POSTS);
  expect(readStored()).toMatchObject({ accessToken: "access-2", refreshToken: "refresh-1" });
});

test.each([
  ["in this tab", (session: Session) => session.close()],
  ["in another tab", () => {}],
])("a refresh that ends after signing out %s does not sign in again", async (_where, signOut) => {
  const session = openTab();
  const answer = defer<Response>();
  const sent = stubServers(() => answer.promise);
  const request = session.fetch(POSTS);
  // The sign-out must come while the refresh is under way; any earlier, and fetch would refuse to
  // start.
  await vi.waitFor(() => expect(refreshes(sent)).toHaveLength(1));
  signOut(session);
  store.removeItem(KEY);
  answer.resolve(json(newTokens));
  // The request itself still succeeds with the new token from memory. Only the write is held back,
  // by #isClosed in this tab or by the missing store entry after a sign-out elsewhere.
  await request;
  expect(store.getItem(KEY)).toBeNull();
});

test("the one session of older versions becomes an account", () => {
  store.setItem("oauth_session", JSON.stringify(record));
  migrateLegacySession();
  expect(readStored()).toEqual(record);
  expect(readAccounts()).toEqual([{ did: DID, handle: null, pdsUrl: record.serviceEndpoint }]);
  expect(store.getItem("oauth_current_did")).toBe(DID);

  // With an account already there, an old record for another one leaves no trace: its key goes,
  // and no key for did:plc:old appears.
  store.setItem("oauth_session", JSON.stringify({ ...record, did: "did:plc:old" }));
  migrateLegacySession();
  expect(store.keys()).toEqual([KEY, "oauth_accounts", "oauth_current_did"]);
});

test("an answer that holds no tokens costs nobody the sign-in", async () => {
  const session = openTab();
  let isInTrouble = true;
  stubServers(() => json(isInTrouble ? { status: "ok" } : newTokens));
  // A 200 without tokens throws while it is being read, outside the part that retries, so the old
  // tokens are never replaced. #refreshing is cleared all the same, and the next request starts a
  // new refresh.
  await expect(session.fetch(POSTS)).rejects.not.toBeInstanceOf(TokenRefreshError);
  expect(readStored()).toMatchObject({ accessToken: "access-1", refreshToken: "refresh-1" });
  isInTrouble = false;
  expect((await session.fetch(POSTS)).status).toBe(200);
});

test("a server that doesn't say how long its tokens last isn't asked for new ones at every request", async () => {
  const session = openTab();
  // A missing expires_in needs a default of more than a minute. Left undefined it would make
  // expiresAt NaN, which #isExpiring treats as 0, and each request would refresh.
  const sent = stubServers(() => json({ access_token: "access-2", refresh_token: "refresh-2" }));
  for (let request = 0; request < 3; request++) await session.fetch(POSTS);
  expect(refreshes(sent)).toHaveLength(1);
});
