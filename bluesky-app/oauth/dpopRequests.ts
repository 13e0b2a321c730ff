import type { DPoPKeypair } from "./dpopKeys.ts";
import { generateRandomString, sha256, signJWT } from "./signing.ts";

/** An HTTP answer; `data` is the parsed body where the session had to look into it. */
export type SessionResponse = Response & { data?: unknown };

function getErrorCode(body: unknown): unknown {
  return typeof body === "object" && body !== null && "error" in body ? body.error : undefined;
}

/** Sends requests with a proof that this browser holds the key which the tokens are bound to (RFC 9449). */
export class DPoPRequests {
  readonly #keypair: DPoPKeypair;
  /** The last nonce that each origin sent. */
  readonly #nonceByOrigin = new Map<string, string>();

  constructor(dpopKeypair: DPoPKeypair) {
    this.#keypair = dpopKeypair;
  }

  get hasStandInKey(): boolean {
    return this.#keypair.isStandIn === true;
  }

  async createProof(method: string, url: string, nonce?: string, accessToken?: string): Promise<string> {
    const { kty, crv, x, y } = this.#keypair.publicJwk;
    const { origin, pathname } = new URL(url);
    return signJWT(
      { typ: "dpop+jwt", alg: "ES256", jwk: { kty, crv, x, y } },
      {
        jti: generateRandomString(32),
        htm: method,
        htu: origin + pathname,
        iat: Math.floor(Date.now() / 1000),
        ...(nonce ? { nonce } : {}),
        ...(accessToken ? { ath: await sha256(accessToken) } : {}),
      },
      this.#keypair.privateKey,
    );
  }

  async fetch(url: string, options: RequestInit = {}, retryCount = 0): Promise<SessionResponse> {
    const { origin } = new URL(url);
    const headers = new Headers(options.headers);
    const authorization = headers.get("Authorization");
    const accessToken = authorization?.includes("DPoP ") ? authorization.split(" ")[1] : undefined;
    headers.set(
      "DPoP",
      await this.createProof(options.method ?? "GET", url, this.#nonceByOrigin.get(origin), accessToken),
    );

    const response: SessionResponse = await fetch(url, { ...options, headers });
    const nonce = response.headers.get("DPoP-Nonce");
    if (nonce) this.#nonceByOrigin.set(origin, nonce);

    if ((response.status === 400 || response.status === 401) && retryCount === 0) {
      // A copy is read, so that the caller can still read the answer itself when it is no JSON.
      const body: unknown = await response
        .clone()
        .json()
        .catch(() => undefined);
      if (getErrorCode(body) === "use_dpop_nonce") return this.fetch(url, options, retryCount + 1);
      if (body !== undefined) response.data = body;
    }
    return response;
  }
}

/** The body of a refused request: parsed where it is JSON, else its text. */
export async function readErrorBody(response: SessionResponse): Promise<unknown> {
  if (response.data !== undefined) return response.data;
  const text = await response.text();
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function formatErrorBody(body: unknown): string {
  return typeof body === "string" ? body : JSON.stringify(body);
}

export function isInvalidGrant(body: unknown): boolean {
  return getErrorCode(body) === "invalid_grant";
}
