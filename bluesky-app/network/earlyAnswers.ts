import type { SessionResponse } from "./oauth/answers.ts";

declare global {
  /** Answers to what the page's head has asked already, until the client wants them. */
  var earlyAnswers: Map<string, Promise<SessionResponse>> | undefined;
}

/** What decides on an answer besides the address. */
const ANSWER_HEADERS = ["authorization", "atproto-proxy", "atproto-accept-labelers"];

/** Requests with one key get one answer. */
export function getRequestKey(url: string, headers: Headers): string {
  return [url, ...ANSWER_HEADERS.map((name) => headers.get(name))].join(" ");
}

/** Whoever comes back to a page later wants to know what is true then. */
const EARLY_ANSWERS_LAST_MS = 30_000;

/** The answer to a request that was sent before the client's code was there; each counts once. */
export async function takeEarlyAnswer(url: string, headers: Headers): Promise<SessionResponse | undefined> {
  const { earlyAnswers } = globalThis;
  // An element with that id would be a member of the window, too, and plugins choose ids.
  if (!(earlyAnswers instanceof Map)) return undefined;
  if (performance.now() > EARLY_ANSWERS_LAST_MS) earlyAnswers.clear();
  const key = getRequestKey(url, headers);
  const answer = earlyAnswers.get(key);
  earlyAnswers.delete(key);
  // Else the client asks itself, and says so when that fails too.
  const response = await answer?.catch(() => undefined);
  return response?.ok ? response : undefined;
}
