import { correctClock, now } from "../utils.ts";
import type { DPoPKeypair } from "./dpopKeys.ts";
import { generateRandomString, sha256, signJWT } from "./signing.ts";

/** An HTTP answer; `data` is the parsed body where the session had to look into it. */
export type SessionResponse = Response & { data?: unknown };

/** The server's name for what is wrong, such as "invalid_grant". */
export function getErrorCode(body: unknown): string | null {
  if (typeof body !== "object" || body === null || !("error" in body)) return null;
  return typeof body.error === "string" ? body.error : null;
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
        iat: Math.floor(now() / 1000),
        ...(nonce ? { nonce } : {}),
        ...(accessToken ? { ath: await sha256(accessToken) } : {}),
      },
      this.#keypair.privateKey,
    );
  }

  /** A proof that was refused for its nonce, or for its time, is made anew, once for each reason. */
  async fetch(url: string, options: RequestInit = {}): Promise<SessionResponse> {
    const { origin } = new URL(url);
    const authorization = new Headers(options.headers).get("Authorization");
    const accessToken = authorization?.includes("DPoP ") ? authorization.split(" ")[1] : undefined;
    const corrected = new Set<string>();
    for (;;) {
      const headers = new Headers(options.headers);
      const nonce = this.#nonceByOrigin.get(origin);
      headers.set("DPoP", await this.createProof(options.method ?? "GET", url, nonce, accessToken));
      const response: SessionResponse = await fetch(url, { ...options, headers });
      const newNonce = response.headers.get("DPoP-Nonce");
      if (newNonce) this.#nonceByOrigin.set(origin, newNonce);
      if (response.status !== 400 && response.status !== 401) return response;

      // A copy is read, so that the caller can still read the answer itself when it is no JSON.
      const body: unknown = await response
        .clone()
        .json()
        .catch(() => undefined);
      if (body !== undefined) response.data = body;
      const code = getErrorCode(body);
      if (code === null || corrected.has(code)) return response;
      corrected.add(code);
      const canBeCorrected =
        code === "use_dpop_nonce" ||
        (code === "invalid_dpop_proof" && (await correctClock().catch(() => false)));
      if (!canBeCorrected) return response;
    }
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

/** Names of errors that say nothing about the tokens: the client's own host was down, or the proof was off. */
const ERRORS_BESIDE_THE_TOKENS = ["invalid_client_metadata", "invalid_dpop_proof", "use_dpop_nonce"];

/** Whether the server itself refuses the tokens; a gateway, or a network that asks for a sign-in, has no say. */
export function refusesTokens({ status }: Response, body: unknown): boolean {
  const code = getErrorCode(body);
  return (status === 400 || status === 401) && code !== null && !ERRORS_BESIDE_THE_TOKENS.includes(code);
}
