interface EarlyAnswer {
  response: Promise<Response>;
  atMs: number;
}

declare global {
  /** What the page has asked for before the client's code was there, by `getKey`. */
  var __EARLY_ANSWERS__: Map<string, EarlyAnswer> | undefined;
}

/** Nobody is shown old posts as the newest. */
const FRESH_MS = 15_000;
const TIMEOUT_MS = 120_000;

const getKey = (url: string, token: string) => `${token} ${url}`;

/** Asks for something that the client will want once its code has come. */
export function askEarly(url: string, token: string): void {
  const headers = { Authorization: `Bearer ${token}` };
  const response = fetch(url, { headers, signal: AbortSignal.timeout(TIMEOUT_MS) });
  // The client asks again, and says what is wrong.
  response.catch(() => {});
  globalThis.__EARLY_ANSWERS__ ??= new Map();
  globalThis.__EARLY_ANSWERS__.set(getKey(url, token), { response, atMs: performance.now() });
}

/** Gives the early answer to the first who asks the same; nothing when there is none, or when it fails. */
export function takeEarlyAnswer(url: string, token: string): Promise<Response | undefined> | undefined {
  const answers = globalThis.__EARLY_ANSWERS__;
  const answer = answers?.get(getKey(url, token));
  answers?.delete(getKey(url, token));
  return answer && performance.now() - answer.atMs < FRESH_MS
    ? answer.response.catch(() => undefined)
    : undefined;
}
