import { wait, withTimeout } from "../utils.ts";
import { getSessionKey, readAccounts } from "./accounts.ts";
import { AuthServer, type AuthServerMetadata, type TokenResponse } from "./authServer.ts";
import {
  type DPoPRequests,
  formatErrorBody,
  isInvalidGrant,
  readErrorBody,
  type SessionResponse,
} from "./dpopRequests.ts";
import { withTabLock } from "./tabLock.ts";

const MAX_REFRESH_RETRIES = 2;
const MIN_TOKEN_LIFE_MS = 60_000;

/** One account's tokens, as stored. */
export interface SessionRecord {
  accessToken: string;
  refreshToken: string;
  /** Milliseconds since the epoch. */
  expiresAt: number;
  did: string;
  scope?: string;
  serviceEndpoint: string;
  authServerUrl: string;
  authServerMetadata: AuthServerMetadata;
  clientId: string;
}

/** The refresh token is refused: the account has to sign in again. */
export class TokenRefreshError extends Error {
  override name = "TokenRefreshError";
}

/** The stored tokens of an account, or null when there are none that can be used. */
export function readSessionRecord(did: string): SessionRecord | null {
  const stored = localStorage.getItem(getSessionKey(did));
  if (!stored) return null;
  try {
    const record: Partial<SessionRecord> | null = JSON.parse(stored);
    return record?.accessToken && record.did && record.serviceEndpoint ? (record as SessionRecord) : null;
  } catch {
    return null;
  }
}

/** Sends an account's requests and keeps its tokens fresh. */
export class Session {
  static refreshBackoffMs = 500;
  static concurrentRefreshRecoveryMs = 1000;
  static refreshTimeoutMs = 30_000;

  readonly #dpopRequests: DPoPRequests;
  #record: SessionRecord;
  #refreshing: Promise<void> | null = null;
  #isClosed = false;
  /** Set once the record is in the store: when it is gone from there later, the account has signed out. */
  #isStored: boolean;

  constructor(dpopRequests: DPoPRequests, record: SessionRecord, { isStored = false } = {}) {
    this.#dpopRequests = dpopRequests;
    this.#record = record;
    this.#isStored = isStored;
  }

  static load(dpopRequests: DPoPRequests, did: string | null | undefined): Session | null {
    if (!did) return null;
    const record = readSessionRecord(did);
    if (record) return new Session(dpopRequests, record, { isStored: true });
    localStorage.removeItem(getSessionKey(did));
    return null;
  }

  get did(): string {
    return this.#record.did;
  }

  get handle(): string | null {
    return readAccounts().find(({ did }) => did === this.did)?.handle ?? null;
  }

  get serviceEndpoint(): string {
    return this.#record.serviceEndpoint.replace(/\/$/, "");
  }

  get scope(): string | undefined {
    return this.#record.scope;
  }

  /** From now on no refresh that is still under way writes the tokens back. */
  close(): void {
    this.#isClosed = true;
  }

  save(): void {
    localStorage.setItem(getSessionKey(this.did), JSON.stringify(this.#record));
    this.#isStored = true;
  }

  async fetch(url: string, options: RequestInit = {}): Promise<SessionResponse> {
    if (this.#isExpiring()) {
      this.#refreshing ??= this.#renewTokens().finally(() => {
        this.#refreshing = null;
      });
      await this.#refreshing;
    }
    const headers = new Headers({ Authorization: `DPoP ${this.#record.accessToken}` });
    new Headers(options.headers).forEach((value, name) => {
      headers.set(name, value);
    });
    return this.#dpopRequests.fetch(url, { ...options, headers });
  }

  #isExpiring(): boolean {
    return Date.now() > (this.#record.expiresAt || 0) - MIN_TOKEN_LIFE_MS;
  }

  /** A used refresh token may cost the account its whole grant, so only one tab refreshes and the others take over. */
  async #renewTokens(): Promise<void> {
    await withTabLock(`oauth-refresh:${this.did}`, async () => {
      if (this.adoptRotatedSession(this.#record.refreshToken) && !this.#isExpiring()) return;
      await this.refreshToken();
    });
  }

  async refreshToken({ retryCount = 0 }: { retryCount?: number } = {}): Promise<void> {
    const usedRefreshToken = this.#record.refreshToken;
    const authServer = new AuthServer(this.#record.authServerMetadata, this.#dpopRequests);
    const retry = async (): Promise<void> => {
      await wait(Session.refreshBackoffMs * 2 ** retryCount);
      await this.refreshToken({ retryCount: retryCount + 1 });
    };

    let response: SessionResponse;
    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), Session.refreshTimeoutMs);
    try {
      response = await authServer.refresh(
        { grant_type: "refresh_token", refresh_token: usedRefreshToken, client_id: this.#record.clientId },
        { signal: abort.signal },
      );
    } catch (error) {
      if (retryCount < MAX_REFRESH_RETRIES) return retry();
      throw new Error(`Token refresh failed (network): ${error instanceof Error ? error.message : error}`);
    } finally {
      clearTimeout(timer);
    }

    if (response.ok) {
      this.#takeOver(await withTimeout(() => response.json(), Session.refreshTimeoutMs));
      return;
    }
    if (response.status >= 500 && retryCount < MAX_REFRESH_RETRIES) return retry();

    const body = await readErrorBody(response);
    if (response.status >= 500) throw new Error(`Token refresh failed (server): ${formatErrorBody(body)}`);
    if (response.status === 400 && isInvalidGrant(body)) {
      // Another tab may have used the token first, and may be about to store what it got for it.
      if (this.adoptRotatedSession(usedRefreshToken)) return;
      await wait(Session.concurrentRefreshRecoveryMs);
      if (this.adoptRotatedSession(usedRefreshToken)) return;
    }
    const message = `Token refresh failed: ${formatErrorBody(body)}`;
    // Refused for the page's own key, not for the account: the next page may find the right key again.
    throw this.#dpopRequests.hasStandInKey ? new Error(message) : new TokenRefreshError(message);
  }

  /** Takes over the tokens that another tab has stored since, if any. */
  adoptRotatedSession(usedRefreshToken: string): boolean {
    const stored = readSessionRecord(this.did);
    if (!stored?.refreshToken || stored.refreshToken === usedRefreshToken) return false;
    this.#record = stored;
    return true;
  }

  #takeOver({ access_token, refresh_token, expires_in }: TokenResponse): void {
    this.#record = {
      ...this.#record,
      accessToken: access_token,
      refreshToken: refresh_token || this.#record.refreshToken,
      expiresAt: Date.now() + expires_in * 1000,
    };
    const isSignedOutElsewhere = this.#isStored && localStorage.getItem(getSessionKey(this.did)) === null;
    if (!this.#isClosed && !isSignedOutElsewhere) this.save();
  }
}
