import { fetchWithTimeout, withTimeout } from "../../core/utils.ts";
import { markUnanswered } from "../../network/api.ts";

/** One host that accepts a connection and falls silent must not keep a start or an update check waiting. */
const SILENCE_LIMIT_MS = 30_000;

/** An answer outside 2xx. */
export class FileRequestError extends Error {
  override name = "FileRequestError";
  readonly status: number;
  /** The answer's text; null when it couldn't be read. */
  readonly body: string | null;

  constructor(
    status: number,
    { address = "", body = null }: { address?: string; body?: string | null } = {},
  ) {
    super(`HTTP ${status} ${address}`.trimEnd());
    this.status = status;
    this.body = body;
  }
}

/** The answer with a body that fails once nothing more of it comes; a large file on a slow line still arrives. */
function endWhenSilent(response: Response): Response {
  const reader = response.body?.getReader();
  if (!reader) return response;
  const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
    async pull(controller) {
      try {
        const { done, value } = await withTimeout(() => reader.read(), SILENCE_LIMIT_MS);
        if (done) controller.close();
        else controller.enqueue(value);
      } catch (error) {
        markUnanswered(error);
        controller.error(error);
        await reader.cancel(error);
      }
    },
    cancel: (reason) => reader.cancel(reason),
  });
  const { status, statusText, headers } = response;
  return new Response(body, { status, statusText, headers });
}

export async function requestFile(
  address: string,
  { cache }: { cache?: RequestCache } = {},
): Promise<Response> {
  try {
    const response = await fetchWithTimeout(address, {
      timeoutMs: SILENCE_LIMIT_MS,
      label: address,
      fetchImpl: (url, options) => fetch(url, { ...options, ...(cache ? { cache } : {}) }),
    });
    return endWhenSilent(response);
  } catch (error) {
    markUnanswered(error);
    throw error;
  }
}

/** For an answer outside 2xx: a server in trouble is worth another try, as if it had not answered. */
export function markIfPassing(error: Error, response: Response): Error {
  if (response.status === 429 || response.status >= 500) markUnanswered(error, response);
  return error;
}

/** The newest file, past the browser's own cache. */
export async function fetchOrThrow(address: string): Promise<Response> {
  const response = await requestFile(address, { cache: "no-store" });
  if (!response.ok) throw markIfPassing(new FileRequestError(response.status), response);
  return response;
}
