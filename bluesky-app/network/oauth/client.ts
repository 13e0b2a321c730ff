import { onceShown } from "../../core/pageLife/drawnAhead.ts";
import { describeTab, isValidDid, now, withTimeout } from "../../core/utils.ts";
import { HandleNotFoundError, type IdentityResolver } from "../atproto.ts";
import {
  forgetAccount,
  getCurrentDid,
  getSessionKey,
  keepCurrentDid,
  migrateLegacySession,
  readAccounts,
  type StoredAccount,
  saveAccount,
  setCurrentDid,
} from "./accounts.ts";
import { AuthServer, fetchAuthServerMetadata, fetchResourceServerMetadata } from "./authServer.ts";
import { type DPoPKeypair, loadOrGenerateDPoPKeypair } from "./dpopKeys.ts";
import { DPoPRequests } from "./dpopRequests.ts";
import { InvalidAuthUrlError, SignInNotOfferedError } from "./errors.ts";
import {
  readInFlightRecord,
  removeInFlightRecord,
  removeStaleInFlightData,
  saveInFlightRecord,
} from "./inFlight.ts";
import { Session } from "./session.ts";
import { readSessionRecord, type SessionRecord } from "./sessionRecord.ts";
import { generateRandomString, sha256 } from "./signing.ts";

const REVOKE_TIMEOUT_MS = 5000;

export interface OauthClientOptions {
  /** The address of the client's metadata document. */
  clientId: string;
  redirectUri: string;
  identityResolver: Pick<IdentityResolver, "resolveEndpoint">;
}

export interface OauthAccount extends StoredAccount {
  scope: string | null;
  requestedScope: string | null;
  needsReauth: boolean;
}

function parseAuthorizationUrl(text: string): URL {
  let url: URL;
  try {
    url = new URL(text);
  } catch {
    throw new InvalidAuthUrlError("Error parsing authorization URL");
  }
  if (url.protocol !== "https:") throw new InvalidAuthUrlError("Authorization URL protocol must be HTTPS");
  return url;
}

/** The OAuth accounts of this origin: signing in with PAR, PKCE and DPoP, the current account, signing out. */
export class OauthClient {
  readonly #clientId: string;
  readonly #redirectUri: string;
  readonly #identityResolver: Pick<IdentityResolver, "resolveEndpoint">;
  readonly #dpopRequests: DPoPRequests;
  readonly #sessionsByDid = new Map<string, Session>();

  constructor({
    clientId,
    redirectUri,
    dpopKeypair,
    identityResolver,
  }: OauthClientOptions & { dpopKeypair: DPoPKeypair }) {
    this.#clientId = clientId;
    this.#redirectUri = redirectUri;
    this.#identityResolver = identityResolver;
    this.#dpopRequests = new DPoPRequests(dpopKeypair);
  }

  static async load(options: OauthClientOptions): Promise<OauthClient> {
    const dpopKeypair = await loadOrGenerateDPoPKeypair();
    migrateLegacySession();
    keepCurrentDid();
    // A page that was drawn before anybody asked for it has lost that by then.
    onceShown(keepCurrentDid);
    return new OauthClient({ ...options, dpopKeypair });
  }

  /** Prepares a sign-in and gives the address at the authorization server to send the browser to. */
  async getAuthorizationUrl(
    handle: string,
    {
      did,
      scope = "atproto",
      state = {},
    }: { did?: string | undefined; scope?: string; state?: Record<string, unknown> } = {},
  ): Promise<string> {
    const identity = await this.#identityResolver.resolveEndpoint(did ?? handle, { forSignIn: true });
    if (!identity) throw new HandleNotFoundError(handle);

    const { authorization_servers: authServers } = await fetchResourceServerMetadata(identity.pds);
    const authServerUrl: unknown =
      Array.isArray(authServers) && authServers.length === 1 ? authServers[0] : null;
    if (typeof authServerUrl !== "string")
      throw new SignInNotOfferedError("Expected exactly one authorization server");
    const authServerMetadata = await fetchAuthServerMetadata(authServerUrl);
    // Else a server could have client assertions made out to another one (RFC 8414 section 3.3).
    if (authServerMetadata.issuer !== undefined && authServerMetadata.issuer !== authServerUrl) {
      throw new Error("Issuer mismatch");
    }

    const codeVerifier = generateRandomString(64);
    const requestId = generateRandomString(32);
    saveInFlightRecord(requestId, {
      codeVerifier,
      did: identity.did,
      handle,
      serviceEndpoint: identity.pds,
      authServerUrl,
      authServerMetadata,
      redirectUri: this.#redirectUri,
      scope,
      tab: describeTab(),
      createdAt: Date.now(),
    });
    const { request_uri } = await new AuthServer(authServerMetadata, this.#dpopRequests).sendPAR({
      client_id: this.#clientId,
      response_type: "code",
      response_mode: "query",
      redirect_uri: this.#redirectUri,
      state: encodeURIComponent(JSON.stringify({ requestId, ...state })),
      code_challenge: await sha256(codeVerifier),
      code_challenge_method: "S256",
      scope,
      login_hint: handle,
    });

    const url = parseAuthorizationUrl(authServerMetadata.authorization_endpoint);
    url.searchParams.set("client_id", this.#clientId);
    url.searchParams.set("request_uri", request_uri);
    return url.href;
  }

  /** Turns the authorization server's answer into a session and makes its account the current one. */
  async handleCallback({ code, state, iss }: { code: string; state: string; iss: string }): Promise<Session> {
    if (!code || !state) throw new Error("Missing code or state in callback");
    const { requestId }: { requestId: string } = JSON.parse(decodeURIComponent(state));
    const inFlight = readInFlightRecord(requestId);
    if (!inFlight) throw new Error("No in-flight data found for requestId");
    if (iss !== inFlight.authServerUrl) throw new Error("Issuer mismatch");

    const { serviceEndpoint, authServerUrl, authServerMetadata } = inFlight;
    const tokens = await new AuthServer(authServerMetadata, this.#dpopRequests).exchangeCodeForToken(
      this.#clientId,
      code,
      inFlight.codeVerifier,
      inFlight.redirectUri,
    );
    if (tokens.sub !== inFlight.did) throw new Error("DID mismatch in token response");

    const did = tokens.sub;
    const record: SessionRecord = {
      accessToken: tokens.access_token,
      refreshToken: tokens.refresh_token ?? "",
      expiresAt: now() + tokens.expires_in * 1000,
      did,
      ...(tokens.scope === undefined ? {} : { scope: tokens.scope }),
      ...(inFlight.scope === undefined ? {} : { requestedScope: inFlight.scope }),
      serviceEndpoint,
      authServerUrl,
      authServerMetadata,
      clientId: this.#clientId,
    };
    const session = new Session(this.#dpopRequests, record);
    session.save();
    this.#sessionsByDid.set(did, session);
    // People type handles as they like, and the network writes them small. An account without a known handle signs in
    // by its DID, which is no handle to list it under.
    const handle = inFlight.handle?.toLowerCase();
    saveAccount({ did, pdsUrl: serviceEndpoint, ...(handle && !isValidDid(handle) ? { handle } : {}) });
    setCurrentDid(did);

    removeInFlightRecord(requestId);
    removeStaleInFlightData();
    return session;
  }

  async getSession(did: string | null = getCurrentDid()): Promise<Session | null> {
    if (!did) return null;
    const session = this.#sessionsByDid.get(did) ?? Session.load(this.#dpopRequests, did);
    if (session) this.#sessionsByDid.set(did, session);
    return session;
  }

  async listAccounts(): Promise<OauthAccount[]> {
    return readAccounts().map((account) => {
      const record = readSessionRecord(account.did);
      return {
        ...account,
        scope: record?.scope ?? null,
        requestedScope: record?.requestedScope ?? null,
        needsReauth: localStorage.getItem(getSessionKey(account.did)) === null,
      };
    });
  }

  async switchToAccount(did: string): Promise<void> {
    if (!readAccounts().some((account) => account.did === did)) {
      throw new Error(`No stored account for did: ${did}`);
    }
    setCurrentDid(did);
  }

  /** Signs the account out. It stays listed, and signing in again brings it back. */
  async revoke(did: string | null = getCurrentDid()): Promise<void> {
    if (!did) return;
    const record = readSessionRecord(did);
    localStorage.removeItem(getSessionKey(did));
    this.#sessionsByDid.get(did)?.close();
    this.#sessionsByDid.delete(did);
    if (record) await this.#revokeAtServer(record);
  }

  async removeAccount(did: string | null = getCurrentDid()): Promise<void> {
    if (!did || !readAccounts().some((account) => account.did === did)) return;
    const revoked = this.revoke(did);
    forgetAccount(did);
    await revoked;
  }

  /** The user is signed out already; a server that is silent or refuses must not hold them up. */
  async #revokeAtServer({ refreshToken, clientId, authServerMetadata }: SessionRecord): Promise<void> {
    if (!refreshToken || !authServerMetadata?.revocation_endpoint) return;
    try {
      await withTimeout(
        (signal) =>
          new AuthServer(authServerMetadata, this.#dpopRequests).revoke(
            { token: refreshToken, token_type_hint: "refresh_token", client_id: clientId || this.#clientId },
            { signal },
          ),
        REVOKE_TIMEOUT_MS,
      );
    } catch (error) {
      console.warn("oauth: revoke on sign-out failed", error);
    }
  }
}
