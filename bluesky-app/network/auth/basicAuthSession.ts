import { withTabLock, withTimeout } from "../../core/utils.ts";
import { takeEarlyAnswer } from "../earlyAnswers.ts";
import {
  formatErrorBody,
  getErrorCode,
  readErrorBody,
  refusesTokens,
  type SessionResponse,
} from "../oauth.ts";
import { RefreshTokenError } from "./errors.ts";
import { parseJwt } from "./jwt.ts";
import {
  getAuthorizationHeader,
  getServiceEndpoint,
  readStoredTokens,
  type Tokens,
} from "./passwordTokens.ts";
import type { AuthSession } from "./provider.ts";

const REFRESH_TIMEOUT_MS = 30_000;
/** The first sending, one more for each of two refreshes, and one for tokens that another request has renewed. */
const MAX_SENDS = 4;

async function isExpiredTokenAnswer(response: Response): Promise<boolean> {
  if (response.status !== 400) return false;
  return getErrorCode(await readErrorBody(response.clone())) === "ExpiredToken";
}

/** A session by password: two tokens, kept in the store where the host app may have put them. */
export class BasicAuthSession implements AuthSession {
  accessJwt: string;
  refreshJwt: string;
  #refreshing: Promise<"refreshed" | "taken over"> | null = null;
  #isClosed = false;
  /** Set once the tokens are in the store: when they are gone from there later, the account has signed out. */
  #isStored = false;
  /** As far as this page knows. Infinity leaves it to the server to say when a token has ended. */
  #clockAheadMs = 0;

  constructor(accessJwt: string, refreshJwt: string) {
    this.accessJwt = accessJwt;
    this.refreshJwt = refreshJwt;
  }

  static fromLocalStorage(): BasicAuthSession | null {
    const tokens = readStoredTokens();
    if (!tokens) return null;
    const session = new BasicAuthSession(tokens.accessJwt, tokens.refreshJwt);
    session.#isStored = true;
    return session;
  }

  get did(): string {
    return this.#readClaim("sub");
  }

  get handle(): string | null {
    return readStoredHandle() || this.did || null;
  }

  get serviceEndpoint(): string {
    return getServiceEndpoint(this.#readClaim("aud"));
  }

  save(): void {
    localStorage.setItem("accessJwt", this.accessJwt);
    localStorage.setItem("refreshJwt", this.refreshJwt);
    this.#isStored = true;
  }

  /**
   * Signs out on this device. A refresh that is still under way writes nothing back, and what belongs to somebody
   * else by now stays.
   */
  delete(): void {
    this.#isClosed = true;
    if (this.#hasSomebodyElseSignedIn()) return;
    for (const key of ["accessJwt", "refreshJwt", "handle"]) localStorage.removeItem(key);
  }

  async fetch(url: string, options: RequestInit = {}): Promise<SessionResponse> {
    this.#followOtherTabs();
    if (this.#saysTokenHasEnded()) {
      // It may only look so by a wrong clock: then the token still serves.
      await this.#shareRefresh().catch(() => {
        this.#clockAheadMs = Number.POSITIVE_INFINITY;
      });
    }
    let refreshesLeft = 1;
    let hasTakenOver = false;
    for (let sends = 1; ; sends++) {
      const usedToken = this.accessJwt;
      const headers = new Headers(options.headers);
      headers.set("Authorization", getAuthorizationHeader(usedToken));
      const response = (await takeEarlyAnswer(url, headers)) ?? (await fetch(url, { ...options, headers }));
      if (!(await isExpiredTokenAnswer(response)) || sends === MAX_SENDS) return response;
      // Answers to requests of one moment come in late: the tokens may be new by now.
      if (usedToken !== this.accessJwt) continue;
      if (refreshesLeft === 0) return response;
      refreshesLeft--;
      if ((await this.#shareRefresh()) === "taken over" && !hasTakenOver) {
        hasTakenOver = true;
        refreshesLeft++;
      }
    }
  }

  #saysTokenHasEnded(): boolean {
    return Number(parseJwt(this.accessJwt)?.exp) * 1000 < Date.now() - this.#clockAheadMs;
  }

  /** One tab renews the tokens and the others take them over: not every server takes a token that was used already. */
  #shareRefresh(): Promise<"refreshed" | "taken over"> {
    this.#refreshing ??= withTabLock("password-refresh", async () =>
      this.#takeOverStoredTokens()
        ? "taken over"
        : withTimeout((signal) => this.#refresh(signal), REFRESH_TIMEOUT_MS),
    ).finally(() => {
      this.#refreshing = null;
    });
    return this.#refreshing;
  }

  async #refresh(signal: AbortSignal): Promise<"refreshed" | "taken over"> {
    const response = await fetch(`${this.serviceEndpoint}/xrpc/com.atproto.server.refreshSession`, {
      method: "POST",
      headers: { Authorization: getAuthorizationHeader(this.refreshJwt) },
      signal,
    });
    if (response.ok) {
      const { accessJwt, refreshJwt }: Partial<Tokens> = Object(await response.json());
      // Anything on the way can answer with success.
      if (!accessJwt || !refreshJwt)
        throw new Error("Token refresh failed (server): the answer holds no tokens");
      this.accessJwt = accessJwt;
      this.refreshJwt = refreshJwt;
      this.#clockAheadMs = Date.now() - Number(parseJwt(accessJwt)?.iat) * 1000;
      if (this.#mayStore()) this.save();
      return "refreshed";
    }
    // Trouble at the server, or on the way there, says nothing about the tokens: the next request tries again.
    const body = await readErrorBody(response.clone());
    if (!refusesTokens(response, body)) {
      throw new Error(`Token refresh failed (server): ${formatErrorBody(body)}`);
    }
    if (this.#takeOverStoredTokens()) return "taken over";
    throw new RefreshTokenError(response);
  }

  /** Nothing goes out for somebody who has signed out, or in whose place somebody else has signed in. */
  #followOtherTabs(): void {
    if (!this.#isStored) return;
    if (readStoredTokens() === null || this.#hasSomebodyElseSignedIn()) throw new RefreshTokenError(null);
    // Signed in again, after this tab had closed its session.
    if (this.#isClosed && this.#takeOverStoredTokens()) this.#isClosed = false;
  }

  /** Another tab, or the host app, may have signed out meanwhile. */
  #mayStore(): boolean {
    if (this.#isClosed) return false;
    return !this.#isStored || (readStoredTokens() !== null && !this.#hasSomebodyElseSignedIn());
  }

  #hasSomebodyElseSignedIn(): boolean {
    const stored = readStoredTokens();
    if (!stored || stored.accessJwt === this.accessJwt) return false;
    const did = parseJwt(stored.accessJwt)?.sub;
    return typeof did === "string" && did !== parseJwt(this.accessJwt)?.sub;
  }

  /** Another tab, or the host app, may have renewed the tokens first, which makes ours worthless. */
  #takeOverStoredTokens(): boolean {
    const stored = readStoredTokens();
    if (!stored || stored.refreshJwt === this.refreshJwt) return false;
    if (parseJwt(stored.accessJwt)?.sub !== this.did) return false;
    this.accessJwt = stored.accessJwt;
    this.refreshJwt = stored.refreshJwt;
    return true;
  }

  #readClaim(name: "sub" | "aud"): string {
    const claim = parseJwt(this.accessJwt)?.[name];
    if (typeof claim !== "string") throw new Error(`The access token has no readable "${name}"`);
    return claim;
  }
}

function readStoredHandle(): string | null {
  try {
    return localStorage.getItem("handle");
  } catch {
    return null;
  }
}
