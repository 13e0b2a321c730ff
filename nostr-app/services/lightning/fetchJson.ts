import { toReachableUrl } from "../util/practiceNames.ts";

const REQUEST_TIME_LIMIT_MS = 15_000;

/** What a Lightning server answers, which may be anything. A failure of its own comes as an answer, too. */
export async function fetchJson(url: string | URL): Promise<unknown> {
  const response = await fetch(toReachableUrl(url), { signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS) });
  return response.json().catch((error: unknown) => {
    // Some gateway speaks for a server that is down.
    throw response.status >= 500 ? new Error(`The server answers ${response.status}`) : error;
  });
}
