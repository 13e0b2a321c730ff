import {
  BSKY_APPVIEW_SERVICE_DID,
  BSKY_CHAT_SERVICE_DID,
  BSKY_LABELER_DID,
  PUBLIC_SERVICE_ENDPOINT_URL,
} from "../../core/config.ts";
import { linkToLogin } from "../../core/navigation.ts";
import { redirectAtOnce } from "../../core/pageLife/leavePage.ts";
import { buildQueryString, isPageHeld, watchLeaving, withTimeout } from "../../core/utils.ts";
import { RefreshTokenError } from "../auth/errors.ts";
import { TokenRefreshError } from "../oauth.ts";
import { ApiError, isUnanswered, markUnanswered, SignedOutError } from "./failures.ts";
import { formatLabelers } from "./labelersHeader.ts";
import { dropMalformedItems } from "./wellFormed.ts";

/**
 * A server that accepts a request and never answers would hold up whatever waits its turn behind it, until the
 * browser gives up after minutes. Long enough for any answer over a bad connection.
 */
const ANSWER_PATIENCE_MS = 60_000;

/** A response with its body read as JSON; `data` is null when the call asked for no parsing. */
export type ApiResponse<Data = unknown> = Response & { data: Data };

/** What sends a request with an account's credentials, or with none. */
export interface ApiSession {
  readonly did: string;
  readonly serviceEndpoint: string;
  fetch(url: string, options?: RequestInit): Promise<Response & { data?: unknown }>;
}

/** Reads of somebody who is not signed in. */
export class PublicSession implements ApiSession {
  readonly serviceEndpoint = PUBLIC_SERVICE_ENDPOINT_URL;

  get did(): string {
    throw new Error("Public session does not have a DID");
  }

  fetch(url: string, options?: RequestInit): Promise<Response> {
    return fetch(url, options);
  }
}

export interface ApiOptions {
  /** Runs when the session cannot renew its tokens, before the page leaves for the sign-in screen. */
  onTokenRefreshError?: (did: string | null) => Promise<void> | void;
  bskyAppViewServiceDid?: string;
  chatAppViewServiceDid?: string;
}

export interface RequestOptions extends Omit<RequestInit, "body" | "headers" | "method"> {
  query?: object;
  body?: unknown;
  method?: string;
  headers?: Record<string, string>;
  /** False where success comes without words; a refusal may have some. */
  parseJson?: boolean;
  /** Some servers say nothing more than that it is done. */
  mayBeEmpty?: boolean;
  stringifyBody?: boolean;
  /** Whether it harms nobody when it arrives twice, as whatever only reads. */
  isRepeatable?: boolean;
}

export interface Labelled {
  /** The labelers whose labels the answer should carry. */
  labelers?: readonly string[];
}
export interface Paged {
  limit?: number;
  cursor?: string | null;
}

/** Members whose value is empty are left out. */
export function onlySet(members: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(members).filter(([, value]) => Boolean(value)));
}

export function attachData<Data>(response: Response, data: Data): ApiResponse<Data> {
  return Object.assign(response, { data });
}

export function buildAcceptLabelersHeader(labelers: readonly string[]): string {
  return formatLabelers(labelers, BSKY_LABELER_DID);
}

/** The one road of every request to the network: the account's data server, which forwards to other services. */
export class XrpcClient {
  readonly isAuthenticated: boolean;
  readonly session: ApiSession;
  readonly onTokenRefreshError: ApiOptions["onTokenRefreshError"] | null;
  readonly bskyAppViewServiceDid: string;
  readonly chatAppViewServiceDid: string;

  constructor(session: ApiSession | null, options: ApiOptions = {}) {
    this.isAuthenticated = Boolean(session);
    this.session = session ?? new PublicSession();
    this.onTokenRefreshError = options.onTokenRefreshError ?? null;
    this.bskyAppViewServiceDid = options.bskyAppViewServiceDid ?? BSKY_APPVIEW_SERVICE_DID;
    this.chatAppViewServiceDid = options.chatAppViewServiceDid ?? BSKY_CHAT_SERVICE_DID;
  }

  async request<Data = unknown>(
    nsid: string,
    { isRepeatable, ...options }: RequestOptions = {},
  ): Promise<ApiResponse<Data>> {
    const isAskedAgain = isRepeatable ?? (options.method ?? "GET") === "GET";
    for (;;) {
      const wasPageLeft = watchLeaving();
      try {
        return await this.#requestOnce<Data>(nsid, options);
      } catch (error) {
        // Whoever asks again, or whether a write has arrived, gets an answer only on a page that is back.
        if (!isUnanswered(error) || !(await wasPageLeft()) || !isAskedAgain) throw error;
      }
    }
  }

  async #requestOnce<Data>(
    nsid: string,
    {
      query,
      body,
      method = "GET",
      headers = {},
      parseJson = true,
      mayBeEmpty = false,
      stringifyBody = true,
      ...passedOn
    }: RequestOptions,
  ): Promise<ApiResponse<Data>> {
    const search = query ? `?${buildQueryString(query)}` : "";
    // A header list knows names without regard to case, so that a caller's value replaces the default.
    const allHeaders = new Headers({ "Content-Type": "application/json" });
    for (const [name, value] of Object.entries(headers)) allHeaders.set(name, value);
    const options: RequestInit = { ...passedOn, method, headers: Object.fromEntries(allHeaders) };
    if (body) options.body = stringifyBody ? JSON.stringify(body) : (body as BodyInit);
    // A caller with a signal of its own decides how long to wait; a file takes as long as the connection needs.
    const isLimited = !options.signal && stringifyBody;
    const response = await this.#send(
      `${this.session.serviceEndpoint}/xrpc/${nsid}${search}`,
      options,
      isLimited,
    );
    let data: unknown = null;
    if (parseJson) data = response.data ?? (await this.#readBody(response, isLimited, mayBeEmpty));
    else if (!response.ok)
      data = response.data ?? (await this.#readBody(response, isLimited).catch(() => null));
    else if (response.headers.get("Content-Type")?.startsWith("text/html")) {
      // Some servers call an empty answer so, too; a page that came in its place says nothing of what was asked.
      await this.#readBody(response, isLimited, true);
    }
    const answer = attachData(response, data as Data);
    if (!response.ok) throw new ApiError(answer);
    return answer;
  }

  async #send(url: string, options: RequestInit, isLimited: boolean): Promise<Response & { data?: unknown }> {
    try {
      if (!isLimited) return await this.session.fetch(url, options);
      return await withTimeout(
        (signal) => this.session.fetch(url, { ...options, signal }),
        ANSWER_PATIENCE_MS,
      );
    } catch (error) {
      if (error instanceof RefreshTokenError || error instanceof TokenRefreshError) {
        return this.#leaveForSignIn(error);
      }
      if (!options.signal?.aborted) markUnanswered(error);
      throw error;
    }
  }

  async #readBody(response: Response, isLimited: boolean, mayBeEmpty = false): Promise<unknown> {
    const read = async () => (mayBeEmpty ? JSON.parse((await response.text()) || "null") : response.json());
    try {
      return await (isLimited ? withTimeout(read, ANSWER_PATIENCE_MS) : read());
    } catch (error) {
      // The page of a gateway, or of a network that asks for a sign-in of its own.
      markUnanswered(error, response);
      throw error;
    }
  }

  /**
   * The call that met the failure stays unanswered, so that no error shows over the page that is being left.
   * Signing in again in another tab brings the session back to a page that stays.
   */
  async #leaveForSignIn(error: Error): Promise<never> {
    console.error("Token refresh error", error);
    await this.onTokenRefreshError?.(this.isAuthenticated ? (this.session.did ?? null) : null);
    if (isPageHeld()) throw new SignedOutError({ cause: error });
    return redirectAtOnce(linkToLogin());
  }

  /** A read through the app view. */
  async readAppView<Data>(nsid: string, query: object, options: Labelled = {}): Promise<Data> {
    return this.read<Data>(nsid, query, { ...options, proxy: this.bskyAppViewServiceDid });
  }

  async read<Data>(
    nsid: string,
    query: object | undefined,
    { labelers, proxy }: Labelled & { proxy?: string } = {},
  ): Promise<Data> {
    const headers: Record<string, string> = {};
    if (proxy) headers["atproto-proxy"] = proxy;
    if (labelers) headers["atproto-accept-labelers"] = buildAcceptLabelersHeader(labelers);
    const { data } = await this.request<Data>(nsid, { ...(query ? { query } : {}), headers });
    return dropMalformedItems(data);
  }

  post<Data = null>(
    nsid: string,
    body: object,
    {
      proxy,
      headers = {},
      ...options
    }: { proxy?: string } & Pick<RequestOptions, "parseJson" | "mayBeEmpty" | "headers"> = {},
  ): Promise<ApiResponse<Data>> {
    return this.request<Data>(nsid, {
      method: "POST",
      body,
      ...options,
      headers: { ...(proxy ? { "atproto-proxy": proxy } : {}), ...headers },
    });
  }

  /** An action of the app view whose answer carries nothing to read. */
  tellAppView(nsid: string, body: object): Promise<ApiResponse<null>> {
    return this.post<null>(nsid, body, { proxy: this.bskyAppViewServiceDid, parseJson: false });
  }
}
