export interface Answer {
  response: Response;
  text: string;
}

interface EarlyAnswer {
  answer: Promise<Answer>;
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

/** Reads the whole answer as soon as it comes: later the page is busy with the client's code. */
async function fetchAnswer(url: string, token: string): Promise<Answer> {
  const headers = { Authorization: `Bearer ${token}` };
  const response = await fetch(url, { headers, signal: AbortSignal.timeout(TIMEOUT_MS) });
  return { response, text: await response.text() };
}

/** Asks for something that the client will want once its code has come. */
export function askEarly(url: string, token: string): void {
  const answer = fetchAnswer(url, token);
  // The client asks again, and says what is wrong.
  answer.catch(() => {});
  globalThis.__EARLY_ANSWERS__ ??= new Map();
  globalThis.__EARLY_ANSWERS__.set(getKey(url, token), { answer, atMs: performance.now() });
}

/** Gives the early answer to the first who asks the same; nothing when there is none, or when it fails. */
export function takeEarlyAnswer(url: string, token: string): Promise<Answer | undefined> | undefined {
  const answers = globalThis.__EARLY_ANSWERS__;
  const early = answers?.get(getKey(url, token));
  answers?.delete(getKey(url, token));
  return early && performance.now() - early.atMs < FRESH_MS ? early.answer.catch(() => undefined) : undefined;
}
