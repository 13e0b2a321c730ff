import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { decodeBase64Url } from "../../core/utils.ts";
import { FakeStorage, json, type SentRequest, stubNetwork } from "../auth/testKit.ts";
import { getLoginErrorAdvice } from "../auth.ts";
import { OauthClient } from "./client.ts";
import type { DPoPKeypair } from "./dpopKeys.ts";
import { InvalidAuthUrlError } from "./errors.ts";
import { sha256 } from "./signing.ts";

const DID = "did:plc:ana";
const PDS = "https://pds.example.com";
const ISSUER = "https://auth.example.com";
const CLIENT_ID = "https://app.example.com/oauth-client-metadata.json";
const REDIRECT_URI = "https://app.example.com/callback.html";
const NOW = Date.parse("2026-03-01T12:00:00Z");
const metadata = {
  issuer: ISSUER,
  pushed_authorization_request_endpoint: `${ISSUER}/par`,
  authorization_endpoint: `${ISSUER}/authorize?prompt=consent`,
  token_endpoint: `${ISSUER}/token`,
  revocation_endpoint: `${ISSUER}/revoke`,
};

let store: FakeStorage;
let keypair: DPoPKeypair;

beforeEach(async () => {
  vi.useFakeTimers({ now: NOW, toFake: ["Date", "setTimeout", "clearTimeout"] });
  store = new FakeStorage();
  vi.stubGlobal("localStorage", store);
  vi.stubGlobal("sessionStorage", new FakeStorage());
  vi.stubGlobal("env", { useConfidentialOauth: false });
  const { privateKey, publicKey } = await crypto.subtle.generateKey(
    { name: "ECDSA", namedCurve: "P-256" },
    false,
    ["sign", "verify"],
  );
  keypair = { privateKey, publicJwk: await crypto.subtle.exportKey("jwk", publicKey) };
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function createClient(): OauthClient {
  const identityResolver = {
    resolveEndpoint: async (handle: string) =>
      handle === "nobody.example.com" ? null : { did: DID, pds: PDS },
  };
  return new OauthClient({
    clientId: CLIENT_ID,
    redirectUri: REDIRECT_URI,
    dpopKeypair: keypair,
    identityResolver,
  });
}

/** An authorization server that wants a nonce in every proof and gives tokens for the code "good". */
function stubAuthServer({
  document = metadata as Record<string, unknown>,
  authorizationServers = [ISSUER],
  tokens = {} as Record<string, unknown>,
} = {}): SentRequest[] {
  return stubNetwork(({ url, headers, body }) => {
    if (url === `${PDS}/.well-known/oauth-protected-resource`) {
      return json({ authorization_servers: authorizationServers });
    }
    if (url === `${ISSUER}/.well-known/oauth-authorization-server`) return json(document);
    if (readProof(headers).payload.nonce !== "nonce-1") {
      return json({ error: "use_dpop_nonce" }, 400, { "DPoP-Nonce": "nonce-1" });
    }
    if (url === `${ISSUER}/par`) return json({ request_uri: "urn:request:1" }, 201);
    if (url === `${ISSUER}/revoke`) return json({});
    if (new URLSearchParams(body).get("code") !== "good") return json({ error: "invalid_grant" }, 400);
    return json({
      access_token: "access",
      refresh_token: "refresh",
      expires_in: 3600,
      sub: DID,
      scope: "atproto",
      ...tokens,
    });
  });
}

function readProof(headers: Headers) {
  const [header, payload] = (headers.get("DPoP") ?? "").split(".");
  const parse = (part = "") => JSON.parse(new TextDecoder().decode(decodeBase64Url(part)));
  return { header: parse(header), payload: parse(payload) };
}

async function start(client: OauthClient, state = {}): Promise<{ sent: SentRequest[]; state: string }> {
  const sent = stubAuthServer();
  await client.getAuthorizationUrl("Ana.example.com", { state });
  return { sent, state: new URLSearchParams(sent.at(-1)?.body).get("state") ?? "" };
}

test("from a handle to the address at the authorization server", async () => {
  const sent = stubAuthServer();
  const url = await createClient().getAuthorizationUrl("ana.example.com", {
    scope: "atproto blob:*/*",
    state: { returnTo: "/notifications" },
  });
  expect(url).toBe(
    `${ISSUER}/authorize?prompt=consent&client_id=${encodeURIComponent(CLIENT_ID)}&request_uri=urn%3Arequest%3A1`,
  );
  const form = new URLSearchParams(sent.at(-1)?.body);
  const state = JSON.parse(decodeURIComponent(form.get("state") ?? ""));
  expect(Object.keys(state)).toEqual(["requestId", "returnTo"]);
  const record = JSON.parse(store.getItem(`oauth_in_flight_${state.requestId}`) ?? "");
  expect(record).toMatchObject({
    did: DID,
    handle: "ana.example.com",
    authServerUrl: ISSUER,
    createdAt: NOW,
  });
  expect(record.codeVerifier).toHaveLength(86);
  expect(Object.fromEntries(form)).toEqual({
    client_id: CLIENT_ID,
    response_type: "code",
    response_mode: "query",
    redirect_uri: REDIRECT_URI,
    state: form.get("state"),
    code_challenge: await sha256(record.codeVerifier),
    code_challenge_method: "S256",
    scope: "atproto blob:*/*",
    login_hint: "ana.example.com",
  });
  expect(sent.map(({ url }) => url)).not.toContain("https://app.example.com/oauth/assertion");
});

test("a saved account signs in as itself, though somebody else has its name by now", async () => {
  stubAuthServer();
  const resolveEndpoint = vi.fn(async (name: string) => ({
    did: name === DID ? DID : "did:plc:eve",
    pds: PDS,
  }));
  const options = { clientId: CLIENT_ID, redirectUri: REDIRECT_URI, dpopKeypair: keypair };
  const client = new OauthClient({ ...options, identityResolver: { resolveEndpoint } });
  await client.getAuthorizationUrl("ana.example.com", { did: DID });
  const key = store.keys().find((name) => name.startsWith("oauth_in_flight_")) ?? "";
  expect(JSON.parse(store.getItem(key) ?? "")).toMatchObject({ did: DID, handle: "ana.example.com" });
});

test("a sign-in that can't begin says why, and leaves no record behind", async () => {
  const client = createClient();
  const begin = () => client.getAuthorizationUrl("ana.example.com");
  stubAuthServer();
  await expect(client.getAuthorizationUrl("nobody.example.com")).rejects.toThrow(
    "DID not found for handle: nobody.example.com",
  );
  stubAuthServer({ authorizationServers: [ISSUER, "https://other.example.com"] });
  await expect(begin()).rejects.toThrow("Expected exactly one authorization server");
  stubAuthServer({ document: { ...metadata, issuer: `${ISSUER}/` } });
  await expect(begin()).rejects.toThrow("Issuer mismatch");
  expect(store.length).toBe(0);
});

test.each([
  [404, /doesn't offer/],
  [502, /isn't answering/],
])("a server that answers %i to the question how to sign in", async (status, advice) => {
  vi.stubGlobal("navigator", { onLine: true });
  stubNetwork(() => json({}, status));
  const failure = await createClient()
    .getAuthorizationUrl("ana.example.com")
    .catch((error) => error);
  expect(getLoginErrorAdvice(failure)).toMatch(advice);
});

test.each([
  ["http://auth.example.com/authorize", "Authorization URL protocol must be HTTPS"],
  ["nowhere", "Error parsing authorization URL"],
])("the browser is not sent to %s", async (authorization_endpoint, message) => {
  stubAuthServer({ document: { ...metadata, authorization_endpoint } });
  const failure = await createClient()
    .getAuthorizationUrl("ana.example.com")
    .catch((error) => error);
  expect(failure).toBeInstanceOf(InvalidAuthUrlError);
  expect(failure.message).toBe(message);
});

test("the callback turns the code into a session and the current account", async () => {
  const client = createClient();
  const keepRecord = (minutes: number) =>
    store.setItem(`oauth_in_flight_${minutes}`, JSON.stringify({ createdAt: NOW - minutes * 60_000 }));
  keepRecord(9);
  keepRecord(11);
  const { sent, state } = await start(client);
  const session = await client.handleCallback({ code: "good", state, iss: ISSUER });
  expect(Object.fromEntries(new URLSearchParams(sent.at(-1)?.body))).toMatchObject({
    grant_type: "authorization_code",
    redirect_uri: REDIRECT_URI,
    client_id: CLIENT_ID,
  });
  expect([session.did, session.handle, session.serviceEndpoint, session.scope]).toEqual([
    DID,
    "ana.example.com",
    PDS,
    "atproto",
  ]);
  expect(store.getItem("oauth_current_did")).toBe(DID);
  expect(store.keys().filter((key) => key.startsWith("oauth_in_flight_"))).toEqual(["oauth_in_flight_9"]);
  expect(JSON.parse(store.getItem(`oauth_session:${DID}`) ?? "")).toMatchObject({
    accessToken: "access",
    refreshToken: "refresh",
    expiresAt: NOW + 3_600_000,
  });
});

test("a callback that does not fit its sign-in stores nothing", async () => {
  const client = createClient();
  const { state } = await start(client);
  const callBack = (args = {}) => client.handleCallback({ code: "good", state, iss: ISSUER, ...args });
  await expect(callBack({ iss: `${ISSUER}/` })).rejects.toThrow("Issuer mismatch");
  await expect(callBack({ code: "bad" })).rejects.toThrow('Token exchange failed: {"error":"invalid_grant"}');
  await expect(callBack({ state: encodeURIComponent('{"requestId":"x"}') })).rejects.toThrow(
    "No in-flight data",
  );
  stubAuthServer({ tokens: { sub: "did:plc:eve" } });
  await expect(callBack()).rejects.toThrow("DID mismatch in token response");
  expect(await client.listAccounts()).toEqual([]);
  expect(store.keys()).toHaveLength(1);
});

test("an account that signs in by its DID keeps the handle it is listed under", async () => {
  const client = createClient();
  store.setItem("oauth_accounts", JSON.stringify([{ did: DID, handle: "ana.example.com", pdsUrl: null }]));
  const sent = stubAuthServer();
  await client.getAuthorizationUrl(DID);
  const state = new URLSearchParams(sent.at(-1)?.body).get("state") ?? "";
  await client.handleCallback({ code: "good", state, iss: ISSUER });
  expect(await client.listAccounts()).toMatchObject([{ did: DID, handle: "ana.example.com", pdsUrl: PDS }]);
});

test("proofs name the request, the key, the nonce and the token", async () => {
  const client = createClient();
  const { state } = await start(client);
  const session = await client.handleCallback({ code: "good", state, iss: ISSUER });
  const sent = stubNetwork(() => json({ error: "use_dpop_nonce" }, 401, { "DPoP-Nonce": "pds-nonce" }));
  const response = await session.fetch(`${PDS}/xrpc/app.bsky.actor.getProfile?actor=ana#x`);
  // The second refusal goes back to the caller, who can still read it.
  expect(await response.json()).toEqual({ error: "use_dpop_nonce" });
  expect(sent).toHaveLength(2);
  expect(sent[1]?.headers.get("Authorization")).toBe("DPoP access");
  const { header, payload } = readProof(sent[1]!.headers);
  const { kty, crv, x, y } = keypair.publicJwk;
  expect(header).toEqual({ typ: "dpop+jwt", alg: "ES256", jwk: { kty, crv, x, y } });
  expect(payload).toEqual({
    jti: expect.stringMatching(/^[\w-]{43}$/),
    htm: "GET",
    htu: `${PDS}/xrpc/app.bsky.actor.getProfile`,
    iat: NOW / 1000,
    nonce: "pds-nonce",
    ath: await sha256("access"),
  });
  const [head, body, signature = ""] = (sent[1]?.headers.get("DPoP") ?? "").split(".");
  const publicKey = await crypto.subtle.importKey(
    "jwk",
    keypair.publicJwk,
    { name: "ECDSA", namedCurve: "P-256" },
    true,
    ["verify"],
  );
  const isSigned = await crypto.subtle.verify(
    { name: "ECDSA", hash: "SHA-256" },
    publicKey,
    decodeBase64Url(signature),
    new TextEncoder().encode(`${head}.${body}`),
  );
  expect(isSigned).toBe(true);
});

test("a refusal that is no JSON can still be read by the caller", async () => {
  const client = createClient();
  const { state } = await start(client);
  const session = await client.handleCallback({ code: "good", state, iss: ISSUER });
  stubNetwork(() => new Response("<h1>No</h1>", { status: 401 }));
  const response = await session.fetch(`${PDS}/xrpc/x`);
  expect([response.data, await response.text()]).toEqual([undefined, "<h1>No</h1>"]);
});

async function signInTwo(client: OauthClient): Promise<void> {
  const { state } = await start(client);
  await client.handleCallback({ code: "good", state, iss: ISSUER });
  const record = JSON.parse(store.getItem(`oauth_session:${DID}`) ?? "");
  store.setItem("oauth_session:did:plc:bo", JSON.stringify({ ...record, did: "did:plc:bo" }));
  const accounts = await client.listAccounts();
  const bo = { did: "did:plc:bo", handle: "bo.example.com", pdsUrl: PDS };
  store.setItem(
    "oauth_accounts",
    JSON.stringify([...accounts.map(({ did, handle, pdsUrl }) => ({ did, handle, pdsUrl })), bo]),
  );
}

test("signing out happens at once, whatever the server does, and keeps the account listed", async () => {
  const client = createClient();
  await signInTwo(client);
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const sent = stubNetwork(() => new Promise<Response>(() => {}));
  const signedOut = client.revoke();
  expect(await client.getSession()).toBeNull();
  expect(await client.listAccounts()).toMatchObject([
    { did: DID, needsReauth: true, scope: null },
    { did: "did:plc:bo", needsReauth: false, scope: "atproto" },
  ]);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(Object.fromEntries(new URLSearchParams(sent[0]?.body))).toEqual({
    token: "refresh",
    token_type_hint: "refresh_token",
    client_id: CLIENT_ID,
  });
  await vi.advanceTimersByTimeAsync(5000);
  await signedOut;
  expect(warn).toHaveBeenCalled();
});

test("forgetting the current account makes the first that remains current; forgetting all leaves nothing", async () => {
  const client = createClient();
  await signInTwo(client);
  await expect(client.switchToAccount("did:plc:eve")).rejects.toThrow(
    "No stored account for did: did:plc:eve",
  );
  await client.removeAccount();
  expect((await client.getSession())?.did).toBe("did:plc:bo");
  await client.removeAccount();
  expect(store.keys()).toEqual([]);
});

test("a session record that can't be read is dropped, and its account asks to sign in again", async () => {
  store.setItem("oauth_accounts", JSON.stringify([{ did: DID, handle: null, pdsUrl: null }]));
  store.setItem("oauth_current_did", DID);
  store.setItem(`oauth_session:${DID}`, "{not json");
  const client = createClient();
  expect(await client.getSession()).toBeNull();
  expect(await client.listAccounts()).toMatchObject([{ needsReauth: true }]);
});
