import { isOneWindow, now, TimeoutError, wait } from "../../core/utils.ts";
import type { ApiResponse } from "./core.ts";

export interface ErrorBody {
  error?: string;
  message?: string;
  [member: string]: unknown;
}

/** An answer outside 2xx. */
export class ApiError extends Error {
  readonly status: number;
  readonly statusText: string;
  readonly data: ErrorBody | null;
  readonly headers: Headers;
  readonly url: string;

  constructor(response: ApiResponse) {
    super(`${response.status} ${response.statusText}`);
    this.status = response.status;
    this.statusText = response.statusText;
    this.data = typeof response.data === "object" ? (response.data as ErrorBody | null) : null;
    this.headers = response.headers;
    this.url = response.url;
  }
}

/** The account has to sign in again, and the page stays for what is being written on it. */
export class SignedOutError extends Error {
  override name = "SignedOutError";

  constructor(options?: ErrorOptions) {
    const where = isOneWindow() ? "" : " in another tab";
    super(`You have been signed out. Sign in again${where}, then try again here.`, options);
  }
}

/** The server says so in words; the status alone doesn't tell a missing record from a bad request. */
export function isRecordNotFound(error: unknown): boolean {
  return error instanceof ApiError && error.data?.error === "RecordNotFound";
}

/** Such as "Invalid app.bsky.feed.post record: string too big (maximum 3000, got 3500) at $.writes[0].record.text" */
const FOR_DEVELOPERS = /^(?:Error: )?(?:Input|Params|Query)\b|^Invalid \w+(?:\.\w+)+ record\b|\bat \$\./;

/** As long as the server asks for, in seconds or as a time; nothing where the page can't read it. */
function readWishedDelayMs(headers: Headers): number | undefined {
  const retryAfter = headers.get("Retry-After") ?? "";
  const resetSeconds = Number(headers.get("RateLimit-Reset"));
  const wishes = [Number(retryAfter || Number.NaN) * 1000, Date.parse(retryAfter) - now()];
  if (resetSeconds > 0) wishes.push(resetSeconds * 1000 - now());
  return wishes.find((delayMs) => delayMs > 0);
}

/** Servers count in words that tell nobody what to do. */
function explainLimit({ headers }: ApiError): string {
  const minutes = Math.ceil((readWishedDelayMs(headers) ?? 0) / 60_000);
  const hours = Math.ceil(minutes / 60);
  const time = minutes === 1 ? "a minute" : hours > 2 ? `${hours} hours` : `${minutes || "a few"} minutes`;
  return `That was a lot in a short time, and the server asks for a break. Try again in ${time}.`;
}

/** What the server said of its refusal; anything else that an error says is not meant for readers. */
export function getServerMessage(error: unknown): string | null {
  if (error instanceof ApiError && error.status === 429) return explainLimit(error);
  const { error: code, message } = (error instanceof ApiError && error.data) || {};
  if (typeof message !== "string" || !message || FOR_DEVELOPERS.test(message)) return null;
  // "Internal Server Error" only spells out its code.
  return message.replace(/\W/g, "") === code ? null : message;
}

/** Servers of other makers have only some of the network's features; so have those of feeds and labelers. */
export const isNotOffered = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 501 || error.data?.error === "XRPCNotSupported");

/** For a failure that tells the user nothing by itself: what to do before the next try, where that is known. */
export function explainWayOut(error: unknown): string | null {
  if (error instanceof SignedOutError) return error.message;
  if (isNotOffered(error)) return "The server doesn't offer this.";
  return error instanceof ApiError && error.status === 429 ? explainLimit(error) : null;
}

const SUSPENSIONS = {
  suspended: "Your account has been suspended. Nobody sees it, or what you post.",
  deactivated: "Your account is deactivated. Nobody sees it until you activate it again.",
};

/** What it means for the signed-in account when this was the answer to a question about it. */
export function explainSuspension(error: unknown): string | null {
  const name = error instanceof ApiError ? String(error.data?.error) : "";
  if (/^(Account|Repo)Deactivated$/.test(name)) return SUSPENSIONS.deactivated;
  return /^(Account|Repo)(Takedown|Takendown|Suspended)$/.test(name) ? SUSPENSIONS.suspended : null;
}

/** What the platform throws; its words are for developers. */
const PLATFORM_ERRORS = [TypeError, SyntaxError, RangeError, ReferenceError, DOMException, TimeoutError];

/** Why something failed, in the server's words or our own; `fallback` where neither has any for readers. */
export function explainFailure(error: unknown, fallback: string): string {
  if (error instanceof ApiError) return getServerMessage(error) ?? fallback;
  const isOurs =
    error instanceof Error && !isUnanswered(error) && !PLATFORM_ERRORS.some((type) => error instanceof type);
  return (isOurs && error.message) || fallback;
}

/** How long to wait before something that failed in passing is asked for again. */
export const RETRY_AFTER_MS = 10_000;
/** For a busy server that doesn't say how long. */
const BUSY_RETRY_AFTER_MS = 60_000;

/** Failures of requests that got no answer of the server at all, with the time after which to ask again. */
const unanswered = new WeakMap<object, number>();

/** `answer` is what came in place of the server's own, such as the page of a gateway. */
export function markUnanswered(error: unknown, answer?: Response): void {
  if (typeof error !== "object" || error === null) return;
  unanswered.set(
    error,
    answer?.status === 429 ? (readWishedDelayMs(answer.headers) ?? BUSY_RETRY_AFTER_MS) : RETRY_AFTER_MS,
  );
}

/** Nobody who could answer was reached. */
export function isUnanswered(error: unknown): boolean {
  return typeof error === "object" && error !== null && unanswered.has(error);
}

/** When to ask again; null for a refusal, and for faults of our own, which another try does not mend. */
export function getRetryDelayMs(error: unknown): number | null {
  if (typeof error !== "object" || error === null) return null;
  const delayMs = unanswered.get(error);
  if (delayMs !== undefined) return delayMs;
  if (!(error instanceof ApiError) || isNotOffered(error)) return null;
  if (error.status === 429) return readWishedDelayMs(error.headers) ?? BUSY_RETRY_AFTER_MS;
  return error.status >= 500 ? RETRY_AFTER_MS : null;
}

/** Another try may succeed, and the failed one may have arrived after all. */
export const isPassing = (error: unknown): boolean => getRetryDelayMs(error) !== null;

/** Waits until the failed request is worth another try: for a while, but no longer than until the network is back. */
export async function waitToAskAgain(
  error: unknown,
  { signal }: { signal?: AbortSignal } = {},
): Promise<void> {
  const end = new AbortController();
  const stop = () => end.abort();
  // A busy server stays busy, however the network is.
  if (isUnanswered(error)) globalThis.addEventListener?.("online", stop, { once: true });
  signal?.addEventListener("abort", stop, { once: true });
  try {
    await wait(getRetryDelayMs(error) ?? RETRY_AFTER_MS, { signal: end.signal });
  } catch {
    // Sooner than that.
  } finally {
    globalThis.removeEventListener?.("online", stop);
    signal?.removeEventListener("abort", stop);
  }
  signal?.throwIfAborted();
}

/** For what the client can't do without: asks until there is an answer, be it a refusal. */
export async function askUntilAnswered<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!isPassing(error)) throw error;
      await waitToAskAgain(error);
    }
  }
}
