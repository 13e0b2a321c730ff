import { correctClock, getClockOffset, now } from "../../core/utils/serverClock.ts";
import { getErrorCode, type SessionResponse } from "./answers.ts";
import type { DPoPKeypair } from "./dpopKeys.ts";
import { generateRandomString, sha256, signJWT } from "./signing.ts";

declare global {
  /** The last nonce that each origin sent to the page's head, so that the client isn't refused for want of one. */
  var earlyNonces: Map<string, string> | undefined;
}

/**
 * Each proof is used once. So it was the browser that sent the request again, as it does when a kept-alive line closes:
 * the first one has arrived, and only its answer is lost.
 */
const isReplay = (code: string | null, body: unknown): boolean =>
  code === "invalid_dpop_proof" && /replay/i.test(JSON.stringify(body));

/** Sends requests with a proof that this browser holds the key which the tokens are bound to (RFC 9449). */
export class DPoPRequests {
  readonly #keypair: DPoPKeypair;
  /** The last nonce that each origin sent. */
  readonly #nonceByOrigin: Map<string, string>;

  constructor(dpopKeypair: DPoPKeypair) {
    this.#keypair = dpopKeypair;
    const { earlyNonces } = globalThis;
    // An element with that id would be a member of the window, too.
    this.#nonceByOrigin = earlyNonces instanceof Map ? earlyNonces : new Map();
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
      const clockOffset = getClockOffset();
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
      if (isReplay(code, body) && options.method && options.method !== "GET") {
        throw new TypeError("The line closed before the answer came");
      }
      if (code === null || corrected.has(code)) return response;
      corrected.add(code);
      const canBeCorrected =
        code === "use_dpop_nonce" ||
        isReplay(code, body) ||
        // Another request may have corrected the clock since.
        (code === "invalid_dpop_proof" && (await correctClock(clockOffset).catch(() => false)));
      if (!canBeCorrected) return response;
    }
  }
}
