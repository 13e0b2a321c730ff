/*
 * Checks how a password session sends requests, renews its tokens and copes with a store that
 * changes under it. The tests fill a fake localStorage, often through signIn, put a function that
 * answers by address and token in place of the network, and then look at the answers, the requests
 * sent and the store. Serial numbers tell the tokens apart: signIn stores serial 1, stubServer
 * accepts serial 2 unless told otherwise, and its own refresh hands out the next serial.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { BasicAuthSession } from "./basicAuthSession.ts";
import { RefreshTokenError } from "./errors.ts";
import {
  defer,
  FakeStorage,
  json,
  makeJwt,
  type SentRequest,
  settle,
  stubLocks,
  stubNetwork,
} from "./testKit.ts";

const SERVER = "https://pds.example.com";
const REFRESH = `${SERVER}/xrpc/com.atproto.server.refreshSession`;
const PROFILE = `${SERVER}/xrpc/app.bsky.actor.getProfile`;
/**
 * Carries no iat or exp, so a session learns only from the server's "ExpiredToken" that such a
 * token has ended.
 */
const jwt = (serial: number, sub = "did:plc:ana") => makeJwt({ sub, aud: "did:web:pds.example.com", serial });
const bearer = (token: string) => `Bearer ${token}`;

let store: FakeStorage;
beforeEach(() => {
  store = new FakeStorage();
  vi.stubGlobal("localStorage", store);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Reads the session back from the store as a new page would. Called twice, it gives two separate
 * sessions over one store, which is how a second tab is played.
 */
function signIn(): BasicAuthSession {
  store.setItem("accessJwt", jwt(1));
  store.setItem("refreshJwt", "refresh-1");
  const session = BasicAuthSession.fromLocalStorage();
  if (!session) throw new Error("No session");
  return session;
}

/** A server that takes the access token `valid` only and hands out new ones for "refresh-1", "refresh-2" and so on. */
function stubServer({
  valid = 2,
  refresh,
}: {
  valid?: number;
  refresh?: (request: SentRequest) => Response;
} = {}) {
  return stubNetwork((request) => {
    if (request.url === REFRESH) {
      if (refresh) return refresh(request);
      // "Bearer refresh-1" splits at the hyphen into "Bearer refresh" and "1", so the answer holds
      // serial 2 for both tokens.
      const serial = Number(request.headers.get("Authorization")?.split("-")[1]) + 1;
      return json({ accessJwt: jwt(serial), refreshJwt: `refresh-${serial}` });
    }
    return request.headers.get("Authorization") === bearer(jwt(valid))
      ? json({ ok: true })
      : json({ error: "ExpiredToken" }, 400);
  });
}
const countRefreshes = (sent: SentRequest[]) => sent.filter(({ url }) => url === REFRESH).length;

test("ten requests with an expired token cost one refresh, and the new tokens are stored", async () => {
  const session = signIn();
  const sent = stubServer();
  // All ten go out together with serial 1, so they have to share one refresh instead of each using
  // up "refresh-1".
  const answers = await Promise.all(Array.from({ length: 10 }, () => session.fetch(PROFILE)));
  expect(answers.map(({ status }) => status)).toEqual(Array(10).fill(200));
  expect(countRefreshes(sent)).toBe(1);
  expect([store.getItem("accessJwt"), store.getItem("refreshJwt")]).toEqual([jwt(2), "refresh-2"]);
});

describe("a token that says itself that it has ended", () => {
  const HOUR_MS = 3_600_000;
  /** Made that long ago by the server's clock, for two hours. */
  const makeToken = (ageHours: number, serverMs = Date.now()) => {
    // JWT times are in seconds. With an age of 10 hours, iat lies 10 hours back and exp 8 hours
    // back; with an age of 0, exp is 2 hours ahead.
    const iat = serverMs / 1000 - ageHours * 3600;
    return makeJwt({ sub: "did:plc:ana", aud: "did:web:pds.example.com", iat, exp: iat + 7200 });
  };
  const signInWith = (accessJwt: string) => {
    store.setItem("accessJwt", accessJwt);
    store.setItem("refreshJwt", "refresh-1");
    return BasicAuthSession.fromLocalStorage() ?? expect.fail("No session");
  };

  test("is renewed before anything is asked", async () => {
    const session = signInWith(makeToken(10));
    const renewed = makeToken(0);
    const sent = stubNetwork(({ url }) =>
      json(url === REFRESH ? { accessJwt: renewed, refreshJwt: "refresh-2" } : {}),
    );
    await Promise.all([session.fetch(PROFILE), session.fetch(PROFILE)]);
    // The order matters: no profile request may leave with the old token, and both wait for the
    // same refresh.
    expect(sent.map(({ url }) => url)).toEqual([REFRESH, PROFILE, PROFILE]);
    expect(sent[1]?.headers.get("Authorization")).toBe(bearer(renewed));
  });

  test("is renewed once where only the device's clock says so, and serves when that fails", async () => {
    // The server's clock is a day behind the device. A token made an hour ago by that clock has an
    // hour left for the server, but ended 23 hours ago for the device. Its replacement looks 22
    // hours too old as well, so trusting the device alone would mean a refresh before every
    // request.
    const serverMs = Date.now() - 24 * HOUR_MS;
    const first = signInWith(makeToken(1, serverMs));
    let isInTrouble = false;
    const sent = stubNetwork(({ url }) => {
      if (url !== REFRESH) return json({});
      return isInTrouble
        ? new Response("try later", { status: 503 })
        : json({ accessJwt: makeToken(0, serverMs), refreshJwt: "refresh-2" });
    });
    for (let request = 0; request < 3; request++) await first.fetch(PROFILE);
    expect(countRefreshes(sent)).toBe(1);
    isInTrouble = true;
    const second = signInWith(makeToken(1, serverMs));
    for (let request = 0; request < 3; request++) expect((await second.fetch(PROFILE)).status).toBe(200);
    // The list covers both sessions: one refresh that worked for the first and one that failed for
    // the second. The failed one is not tried again for the two requests that follow.
    expect(countRefreshes(sent)).toBe(2);
  });
});

test("an answer that comes in after the refresh is repeated with the new token, without another refresh", async () => {
  const session = signIn();
  const late = defer<Response>();
  let requests = 0;
  const sent = stubNetwork((request) => {
    if (request.url === REFRESH) return json({ accessJwt: jwt(2), refreshJwt: "refresh-2" });
    if (request.headers.get("Authorization") === bearer(jwt(2))) return json({});
    // Only requests with the old token are counted. The first one's answer is held back until the
    // second has been refused, has refreshed and has been repeated.
    return requests++ === 0 ? late.promise : json({ error: "ExpiredToken" }, 400);
  });
  const slow = session.fetch(PROFILE);
  await session.fetch(PROFILE);
  // By now the session holds serial 2, so this refusal concerns a token already replaced and calls
  // for a repeat only.
  late.resolve(json({ error: "ExpiredToken" }, 400));
  expect((await slow).status).toBe(200);
  expect(countRefreshes(sent)).toBe(1);
});

test("another refusal goes back to the caller, its body unread", async () => {
  const session = signIn();
  const sent = stubNetwork(() => json({ error: "InvalidRequest" }, 400));
  // The status is the same 400 that an expired token gets, so the error name has to decide. A
  // response body can be read only once, so the session must leave the caller's copy readable.
  expect(await (await session.fetch(PROFILE)).json()).toEqual({ error: "InvalidRequest" });
  expect(sent).toHaveLength(1);
});

test("a server that calls every token expired is not asked for ever", async () => {
  const session = signIn();
  const sent = stubServer({ valid: 99 });
  expect((await session.fetch(PROFILE)).status).toBe(400);
  expect(countRefreshes(sent)).toBe(1);
  // The request, one refresh and one repeat. The second refusal is returned as it is instead of
  // starting another round.
  expect(sent).toHaveLength(3);
});

test.each([401, 403, 429, 500, 503])(
  "status %i without the server's own refusal keeps the sign-in, and the next request tries again",
  async (status) => {
    const session = signIn();
    let isInTrouble = true;
    stubServer({
      refresh: () =>
        isInTrouble
          ? new Response("try later", { status })
          : json({ accessJwt: jwt(2), refreshJwt: "refresh-2" }),
    });
    // Turns the rejection into a value, so that both its class and its message can be checked.
    const failure = await session.fetch(PROFILE).catch((error) => error);
    expect(failure).not.toBeInstanceOf(RefreshTokenError);
    expect(failure.message).toBe("Token refresh failed (server): try later");
    expect(store.getItem("refreshJwt")).toBe("refresh-1");
    isInTrouble = false;
    // The failed refresh must not be remembered: this request starts a new one, which now brings
    // serial 2.
    expect((await session.fetch(PROFILE)).status).toBe(200);
  },
);

// Unlike the statuses above, a JSON refusal from the server is final and gives a RefreshTokenError
// with the response in res. The stored tokens stay until something signs the account out.
test("a refused refresh fails with the answer and leaves the store alone", async () => {
  const session = signIn();
  stubServer({ refresh: () => json({ error: "ExpiredToken" }, 400) });
  const failure = await session.fetch(PROFILE).catch((error) => error);
  expect(failure).toBeInstanceOf(RefreshTokenError);
  expect(failure.res.status).toBe(400);
  expect(store.getItem("refreshJwt")).toBe("refresh-1");
});

test("tokens that another tab has renewed are taken over, and renewed once more when they are old too", async () => {
  const session = signIn();
  store.setItem("accessJwt", jwt(2));
  store.setItem("refreshJwt", "refresh-2");
  const refresh = (request: SentRequest) =>
    request.headers.get("Authorization") === "Bearer refresh-2"
      ? json({ accessJwt: jwt(3), refreshJwt: "refresh-3" })
      : json({ error: "ExpiredToken" }, 400);
  // Only serial 2 is accepted here, so a 200 proves that the stored access token was used as it
  // is: "refresh-1" would be refused, and "refresh-2" would bring serial 3.
  stubServer({ valid: 2, refresh });
  expect((await session.fetch(PROFILE)).status).toBe(200);

  store.setItem("accessJwt", jwt(1));
  store.setItem("refreshJwt", "refresh-1");
  const older = BasicAuthSession.fromLocalStorage();
  store.setItem("accessJwt", jwt(2));
  store.setItem("refreshJwt", "refresh-2");
  // The older session holds serial 1, the store serial 2 and the server wants 3. Taking over the
  // stored tokens is not enough, and the one refresh has to use "refresh-2".
  const sent = stubServer({ valid: 3, refresh });
  expect((await older?.fetch(PROFILE))?.status).toBe(200);
  expect(countRefreshes(sent)).toBe(1);
});

test("two tabs at the same moment renew the tokens once: a used one may be refused", async () => {
  stubLocks();
  const tabs = [signIn(), signIn()];
  const sent = stubServer();
  const answers = await Promise.all(tabs.map((tab) => tab.fetch(PROFILE)));
  expect(answers.map(({ status }) => status)).toEqual([200, 200]);
  // This server would renew "refresh-1" a second time without complaint, so the count is what
  // shows a double use.
  expect(countRefreshes(sent)).toBe(1);
});

// Ana's page must neither send under Bo's tokens nor remove them: delete() leaves a store alone
// that belongs to another account.
test("once somebody else has signed in nothing goes out, and their tokens stay", async () => {
  const session = signIn();
  store.setItem("accessJwt", jwt(7, "did:plc:bo"));
  store.setItem("refreshJwt", "refresh-bo");
  const sent = stubServer();
  await expect(session.fetch(PROFILE)).rejects.toThrow(RefreshTokenError);
  expect(sent).toHaveLength(0);
  session.delete();
  expect(store.getItem("refreshJwt")).toBe("refresh-bo");
});

test("a page that was signed out in another tab sends nothing until its account has signed in again", async () => {
  const session = signIn();
  const sent = stubServer({ valid: 2 });
  for (const key of ["accessJwt", "refreshJwt"]) store.removeItem(key);
  await expect(session.fetch(PROFILE)).rejects.toThrow(RefreshTokenError);
  // Deleting does not finish the session object. Once the same account's tokens are back in the
  // store, the last fetch succeeds through it.
  session.delete();
  expect(sent).toHaveLength(0);
  store.setItem("accessJwt", jwt(2));
  store.setItem("refreshJwt", "refresh-2");
  expect((await session.fetch(PROFILE)).status).toBe(200);
});

test.each([
  ["in this tab", (session: BasicAuthSession) => session.delete()],
  ["in another tab", () => ["accessJwt", "refreshJwt"].map((key) => store.removeItem(key))],
])("a refresh that ends after signing out %s does not sign in again", async (_where, signOut) => {
  const session = signIn();
  const answer = defer<Response>();
  stubNetwork((request) => {
    if (request.url === REFRESH) return answer.promise;
    return request.headers.get("Authorization") === bearer(jwt(2))
      ? json({})
      : json({ error: "ExpiredToken" }, 400);
  });
  const request = session.fetch(PROFILE);
  // Lets the request get as far as the unanswered refresh; signing out sooner would test a request
  // that never began one.
  await settle();
  signOut(session);
  answer.resolve(json({ accessJwt: jwt(2), refreshJwt: "refresh-2" }));
  // A rejection would fail the test here, so the request under way has to complete although its
  // new tokens may not be stored.
  await request;
  expect(BasicAuthSession.fromLocalStorage()).toBeNull();
});

test("what a session knows of its account", () => {
  const session = signIn();
  expect([session.did, session.handle, session.serviceEndpoint]).toEqual([
    "did:plc:ana",
    "did:plc:ana",
    SERVER,
  ]);
  store.setItem("handle", "ana.example.com");
  // The same object gives the new handle, so it is looked up on each access, with the did standing
  // in while none is stored.
  expect(session.handle).toBe("ana.example.com");
  const local = new BasicAuthSession(makeJwt({ sub: "did:plc:ana", aud: "did:web:localhost%3A2583" }), "r");
  // For localhost the address gets http, and "%3A" is decoded to the colon before the port; other
  // did:web hosts get https.
  expect(local.serviceEndpoint).toBe("http://localhost:2583");
  const plain = new BasicAuthSession(makeJwt({ sub: "did:plc:ana", aud: "https://pds.example.com/" }), "r");
  expect(plain.serviceEndpoint).toBe(SERVER);

  store.setItem("refreshJwt", "");
  expect(BasicAuthSession.fromLocalStorage()).toBeNull();
});

test("a token that does not decode is named in no log line", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // Two ways to fail: a text without the three parts of a JWT, and one whose middle part decodes
  // from base64 but is not JSON. A parse error may quote its input, so it must not reach the log
  // as it is.
  for (const token of ["secret-token", `a.${btoa("secret-token")}.c`]) {
    expect(() => new BasicAuthSession(token, "r").did).toThrow("no readable");
  }
  expect(log).toHaveBeenCalledTimes(2);
  expect(JSON.stringify(log.mock.calls)).not.toContain("secret");
});

// A success status without tokens counts as trouble on the server, not as a refusal, so the old
// tokens must not be overwritten.
test("an answer that holds no tokens costs nobody the sign-in", async () => {
  const session = signIn();
  stubServer({ refresh: () => json({ status: "ok" }) });
  await expect(session.fetch(PROFILE)).rejects.not.toBeInstanceOf(RefreshTokenError);
  expect([store.getItem("accessJwt"), store.getItem("refreshJwt")]).toEqual([jwt(1), "refresh-1"]);
});

// Looking for the error name in a 400 must not throw when the body is HTML.
test("a refusal without JSON goes back to the caller, too", async () => {
  stubNetwork(() => new Response("<h1>Bad Request</h1>", { status: 400 }));
  expect((await signIn().fetch(PROFILE)).status).toBe(400);
});
