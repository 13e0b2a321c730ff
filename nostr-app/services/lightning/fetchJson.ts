import { toReachableUrl } from "../util/practiceNames.ts";
import { readJson } from "../util/readJson.ts";

const REQUEST_TIME_LIMIT_MS = 15_000;
const TOO_MANY_REQUESTS = 429;

/**
 * What a Lightning server answers, which may be anything. One that is down or busy counts as not reached, unless the
 * caller takes its reason for an answer.
 */
export async function fetchJson(url: string | URL, { takesFailures = false } = {}): Promise<unknown> {
  const response = await fetch(toReachableUrl(url), { signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS) });
  const { status } = response;
  const isUnavailable = status >= 500 || status === TOO_MANY_REQUESTS;
  if (isUnavailable && !takesFailures) throw new Error(`The server answers ${status}`);
  return readJson(response);
}
