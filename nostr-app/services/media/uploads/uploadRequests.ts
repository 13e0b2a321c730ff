import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { NoUploadAnswerError, UPLOAD_ABORTED_MESSAGE } from "../../util/uploadErrors.ts";
import { toHttpUrl } from "../../util/urlTests.ts";
import { TimeLimitError } from "../../util/withTimeLimit.ts";

export interface UploadWatcher {
  /** Gets whole percents. */
  onProgress: (percent: number) => void;
  signal?: AbortSignal | undefined;
}

export interface UploadedFile {
  url: string;
  /** What the server says of the file (NIP-94). */
  tags: string[][];
  /** In hex digits. */
  sha256?: string | undefined;
}

export const createAbortError = () => new Error(UPLOAD_ABORTED_MESSAGE);

export function checkAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw createAbortError();
}

export const isAbort = (error: unknown, signal?: AbortSignal): boolean =>
  signal?.aborted === true || (error instanceof Error && error.message === UPLOAD_ABORTED_MESSAGE);

/** The result of a step, unless the user stops waiting for it first. */
export async function untilAborted<T>(step: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return step;
  const ended = new AbortController();
  const abort = new Promise<never>((_, reject) => {
    const end = () => reject(createAbortError());
    if (signal.aborted) end();
    signal.addEventListener("abort", end, { signal: ended.signal });
  });
  return Promise.race([abort, step]).finally(() => ended.abort());
}

/** An answer without a usable address is a failure: the post would hold it. */
export function checkFileUrl(url: unknown): string {
  if (typeof url !== "string" || !toHttpUrl(url)) throw new Error("No url found");
  return url;
}

/** A server without another to take its place gets so long to answer: lines are slow, and so are some servers. */
export const PATIENT_TIME_LIMIT_MS = 30_000;

/** An answer of a server; without one the failure says so in words. One that comes too late is a `TimeLimitError`. */
export async function ask(
  url: URL | string,
  request: RequestInit,
  { signal, timeLimitMs }: { signal?: AbortSignal | undefined; timeLimitMs?: number } = {},
): Promise<Response> {
  const limits = [signal, timeLimitMs && AbortSignal.timeout(timeLimitMs)].filter((limit) => !!limit);
  try {
    return await fetch(url, { ...request, signal: AbortSignal.any(limits) });
  } catch (error) {
    if (isAbort(error, signal)) throw createAbortError();
    const isLate = error instanceof DOMException && error.name === "TimeoutError";
    throw isLate ? new TimeLimitError("Network error") : new NoUploadAnswerError();
  }
}

/** Films beyond this size are never in memory as a whole. */
const MAX_WHOLE_SIZE = 100_000_000;
const PIECE_SIZE = 4_000_000;

export async function hashFile(file: Blob): Promise<string> {
  // Plain http off the loopback host has no `subtle`.
  const { subtle } = globalThis.crypto;
  if (subtle && file.size <= MAX_WHOLE_SIZE) {
    return bytesToHex(new Uint8Array(await subtle.digest("SHA-256", await file.arrayBuffer())));
  }
  const hash = sha256.create();
  for (let start = 0; start < file.size; start += PIECE_SIZE) {
    hash.update(new Uint8Array(await file.slice(start, start + PIECE_SIZE).arrayBuffer()));
  }
  return bytesToHex(hash.digest());
}
