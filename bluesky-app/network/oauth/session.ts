import { now, wait, withTabLock, withTimeout } from "../../core/utils.ts";
import { takeEarlyAnswer } from "../earlyAnswers.ts";
import { getSessionKey, readAccounts } from "./accounts.ts";
import {
  formatErrorBody,
  getErrorCode,
  readErrorBody,
  refusesTokens,
  type SessionResponse,
} from "./answers.ts";
import { AuthServer, readTokenResponse, type TokenResponse } from "./authServer.ts";
import type { DPoPRequests } from "./dpopRequests.ts";
import { TokenRefreshError } from "./errors.ts";
import { parseRecord, type SessionRecord } from "./sessionRecord.ts";

const MAX_REFRESH_RETRIES = 2;
const MIN_TOKEN_LIFE_MS = 60_000;
/** A token that is refused although it is newer than this is no matter of its age. */
const MIN_REFUSED_AGE_MS = 60_000;

/** Sends an account's requests and keeps its tokens fresh. */
export class Session {
  static refreshBackoffMs = 500;
  static concurrentRefreshRecoveryMs = 1000;
  static refreshTimeoutMs = 30_000;

  readonly #dpopRequests: DPoPRequests;
  #record: SessionRecord;
  #refreshing: Promise<void> | null = null;
  #renewedAtMs = -Infinity;
  #isClosed = false;
  /**
   * The record as this tab last saw it in the store; null before it is there. Another text comes from another tab,
   * and when there is none any more the account has signed out.
   */
  #storedText: string | null = null;

  constructor(dpopRequests: DPoPRequests, record: SessionRecord) {
    this.#dpopRequests = dpopRequests;
    this.#record = record;
  }

  static load(dpopRequests: DPoPRequests, did: string | null | undefined): Session | null {
    if (!did) return null;
    const text = localStorage.getItem(getSessionKey(did));
    const record = parseRecord(text);
    if (record) {
      const session = new Session(dpopRequests, record);
      session.#storedText = text;
      return session;
    }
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

  get requestedScope(): string | undefined {
    return this.#record.requestedScope;
  }

  /** From now on no refresh that is still under way writes the tokens back. */
  close(): void {
    this.#isClosed = true;
  }

  save(): void {
    const text = JSON.stringify(this.#record);
    localStorage.setItem(getSessionKey(this.did), text);
    this.#storedText = text;
  }

  async fetch(url: string, options: RequestInit = {}): Promise<SessionResponse> {
    this.#followOtherTabs();
    if (this.#isExpiring()) await this.#shareRefresh();
    const { accessToken } = this.#record;
    const response = await this.#send(url, options);
    if (response.status !== 401 || getErrorCode(response.data) !== "invalid_token") return response;
    if (accessToken === this.#record.accessToken) {
      if (performance.now() - this.#renewedAtMs < MIN_REFUSED_AGE_MS) return response;
      // Ended before its time: what the server says to a refresh tells whether the whole sign-in has.
      await this.#shareRefresh({ isRefused: true });
    }
    return this.#send(url, options);
  }

  async #send(url: string, options: RequestInit): Promise<SessionResponse> {
    const headers = new Headers({ Authorization: `DPoP ${this.#record.accessToken}` });
    new Headers(options.headers).forEach((value, name) => {
      headers.set(name, value);
    });
    return (await takeEarlyAnswer(url, headers)) ?? this.#dpopRequests.fetch(url, { ...options, headers });
  }

  /** Takes over the tokens that another tab has renewed. Where the account has signed out nothing is sent. */
  #followOtherTabs(): void {
    if (this.#storedText === null) return;
    const text = localStorage.getItem(getSessionKey(this.did));
    if (text === this.#storedText) return;
    const record = parseRecord(text);
    if (!record) throw new TokenRefreshError("The account has signed out");
    this.#adopt(record, text);
  }

  #isExpiring(): boolean {
    return now() > (this.#record.expiresAt || 0) - MIN_TOKEN_LIFE_MS;
  }

  #shareRefresh({ isRefused = false } = {}): Promise<void> {
    this.#refreshing ??= this.#renewTokens(isRefused).finally(() => {
      this.#refreshing = null;
    });
    return this.#refreshing;
  }

  /** A used refresh token may cost the account its whole grant, so only one tab refreshes and the others take over. */
  async #renewTokens(isRefused: boolean): Promise<void> {
    await withTabLock(`oauth-refresh:${this.did}`, async () => {
      if (this.adoptRotatedSession(this.#record.refreshToken) && (isRefused || !this.#isExpiring())) return;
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
    let body: unknown;
    try {
      [response, body] = await withTimeout(async (signal) => {
        const answer = await authServer.refresh(
          { grant_type: "refresh_token", refresh_token: usedRefreshToken, client_id: this.#record.clientId },
          { signal },
        );
        return [answer, answer.ok ? null : await readErrorBody(answer)];
      }, Session.refreshTimeoutMs);
    } catch (error) {
      if (retryCount < MAX_REFRESH_RETRIES) return retry();
      throw new Error(`Token refresh failed (network): ${error instanceof Error ? error.message : error}`);
    }

    if (response.ok) {
      this.#takeOver(readTokenResponse(await withTimeout(() => response.json(), Session.refreshTimeoutMs)));
      return;
    }
    if (!refusesTokens(response, body)) {
      if (retryCount < MAX_REFRESH_RETRIES) return retry();
      throw new Error(`Token refresh failed (server): ${formatErrorBody(body)}`);
    }
    if (getErrorCode(body) === "invalid_grant") {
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
    const text = localStorage.getItem(getSessionKey(this.did));
    const stored = text === this.#storedText ? null : parseRecord(text);
    if (!stored?.refreshToken || stored.refreshToken === usedRefreshToken) return false;
    this.#adopt(stored, text);
    return true;
  }

  #adopt(record: SessionRecord, text: string | null): void {
    this.#record = record;
    this.#storedText = text;
    // Where somebody has signed in again, this tab shares the care for the tokens again.
    this.#isClosed = false;
  }

  #takeOver({ access_token, refresh_token, expires_in }: TokenResponse): void {
    this.#renewedAtMs = performance.now();
    this.#record = {
      ...this.#record,
      accessToken: access_token,
      refreshToken: refresh_token || this.#record.refreshToken,
      expiresAt: now() + expires_in * 1000,
    };
    const isSignedOutElsewhere =
      this.#storedText !== null && localStorage.getItem(getSessionKey(this.did)) === null;
    if (this.#isClosed || isSignedOutElsewhere) return;
    try {
      this.save();
    } catch (error) {
      // The tokens are good all the same, for as long as this page lives.
      console.error("oauth: failed to store the new tokens", error);
    }
  }
}
