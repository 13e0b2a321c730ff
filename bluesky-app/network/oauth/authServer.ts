import { readEnv } from "../../core/env.ts";
import { formatErrorBody, readErrorBody, type SessionResponse } from "./answers.ts";
import type { DPoPRequests } from "./dpopRequests.ts";
import { fetchFromServer, ServerUnreachableError, SignInNotOfferedError } from "./errors.ts";

export const CLIENT_ASSERTION_TYPE = "urn:ietf:params:oauth:client-assertion-type:jwt-bearer";

/** The members of an authorization server's metadata document that this client reads; it keeps the whole document. */
export interface AuthServerMetadata {
  issuer?: string;
  pushed_authorization_request_endpoint: string;
  authorization_endpoint: string;
  token_endpoint: string;
  revocation_endpoint?: string;
}

export interface TokenResponse {
  access_token: string;
  refresh_token?: string;
  /** Seconds. */
  expires_in: number;
  sub?: string;
  scope?: string;
}

/** For servers that don't say it, which they need not. One that ends a token earlier says so when it is used. */
const USUAL_TOKEN_LIFE_SECONDS = 1800;

/** Anything on the way can answer with success; without a token in it there is none to keep. */
export function readTokenResponse(body: unknown): TokenResponse {
  const tokens: Partial<TokenResponse> = Object(body);
  const { access_token, expires_in } = tokens;
  if (typeof access_token !== "string" || !access_token) throw new Error("The answer holds no tokens");
  return { ...tokens, access_token, expires_in: Number(expires_in) || USUAL_TOKEN_LIFE_SECONDS };
}

/** Older servers, and some of other makes, have no such document. */
const describeRefusal = ({ status }: Response, message: string): Error =>
  status === 404 ? new SignInNotOfferedError(message) : new ServerUnreachableError(message);

export async function fetchResourceServerMetadata(
  pdsUrl: string,
): Promise<{ authorization_servers?: unknown }> {
  const response = await fetchFromServer(new URL("/.well-known/oauth-protected-resource", pdsUrl));
  if (!response.ok) throw describeRefusal(response, "Failed to fetch resource server metadata");
  return response.json();
}

export async function fetchAuthServerMetadata(authServerUrl: string): Promise<AuthServerMetadata> {
  const response = await fetchFromServer(new URL("/.well-known/oauth-authorization-server", authServerUrl));
  if (!response.ok) throw describeRefusal(response, "Failed to fetch auth server metadata");
  return response.json();
}

/** A confidential build proves who it is with an assertion that its own host signs; a public one sends nothing. */
export async function clientAuthParams(
  authServerMetadata: Pick<AuthServerMetadata, "issuer">,
): Promise<Record<string, string>> {
  if (readEnv().useConfidentialOauth !== true) return {};
  const response = await fetch("/oauth/assertion", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ aud: authServerMetadata.issuer }),
  });
  if (!response.ok) throw new Error(`Client assertion request failed: ${response.status}`);
  const { assertion }: { assertion: string } = await response.json();
  return { client_assertion_type: CLIENT_ASSERTION_TYPE, client_assertion: assertion };
}

export class AuthServer {
  readonly #metadata: AuthServerMetadata;
  readonly #dpopRequests: DPoPRequests;

  constructor(authServerMetadata: AuthServerMetadata, dpopRequests: DPoPRequests) {
    this.#metadata = authServerMetadata;
    this.#dpopRequests = dpopRequests;
  }

  /** Hands the authorization request over ahead of the browser's visit. */
  async sendPAR(params: Record<string, string>): Promise<{ request_uri: string }> {
    const response = await this.#post(this.#metadata.pushed_authorization_request_endpoint, params);
    if (!response.ok) {
      console.error("PAR request failed", response);
      throw new Error("PAR request failed");
    }
    return response.json();
  }

  async exchangeCodeForToken(
    clientId: string,
    code: string,
    codeVerifier: string,
    redirectUri: string,
  ): Promise<TokenResponse> {
    const response = await this.#post(this.#metadata.token_endpoint, {
      grant_type: "authorization_code",
      code,
      redirect_uri: redirectUri,
      code_verifier: codeVerifier,
      client_id: clientId,
    });
    if (!response.ok) {
      throw new Error(`Token exchange failed: ${formatErrorBody(await readErrorBody(response))}`);
    }
    return readTokenResponse(await response.json());
  }

  refresh(
    params: Record<string, string>,
    { signal }: { signal?: AbortSignal } = {},
  ): Promise<SessionResponse> {
    return this.#post(this.#metadata.token_endpoint, params, signal);
  }

  /** Withdraws a refresh token; a server without an endpoint for that is left alone. */
  async revoke(params: Record<string, string>, { signal }: { signal?: AbortSignal } = {}): Promise<void> {
    if (this.#metadata.revocation_endpoint)
      await this.#post(this.#metadata.revocation_endpoint, params, signal);
  }

  async #post(url: string, params: Record<string, string>, signal?: AbortSignal): Promise<SessionResponse> {
    const body = new URLSearchParams({ ...params, ...(await clientAuthParams(this.#metadata)) });
    return this.#dpopRequests.fetch(url, {
      method: "POST",
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
      // As text: a request that is sent once more for a nonce needs its body again.
      body: body.toString(),
      ...(signal ? { signal } : {}),
    });
  }
}
