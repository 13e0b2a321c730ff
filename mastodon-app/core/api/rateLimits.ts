import { wait } from "../util/wait.ts";

/** Without a word from the server, or with one that its clock or ours has spoilt. */
const USUAL_PAUSE_MS = 60_000;
const LONGEST_PAUSE_MS = 3_600_000;

/** Until when a server wants to be left alone, by its host. */
const pausedUntilMs = new Map<string, number>();

/** For how long a server wants to be left alone after the answer "too many requests" */
export function readPauseMs(headers: Headers): number {
  const seconds = Number(headers.get("Retry-After") ?? Number.NaN) * 1000;
  const reset = Date.parse(headers.get("X-RateLimit-Reset") ?? headers.get("Retry-After") ?? "") - Date.now();
  const asked = [seconds, reset].find((pause) => pause > 0) ?? USUAL_PAUSE_MS;
  return Math.min(asked, LONGEST_PAUSE_MS);
}

/**
 * By how much at least this device's clock is ahead of a server's, whose limits begin anew at a time that is still to come
 * there
 */
export function readLeadMs(headers: Headers): number {
  const reset = headers.get("X-RateLimit-Reset") ?? "";
  return /^\d{4}-/.test(reset) ? Math.max(0, Date.now() - Date.parse(reset)) : 0;
}

export function noteRateLimit(host: string, headers: Headers): void {
  pausedUntilMs.set(host, Date.now() + readPauseMs(headers));
}

/** Whether a server has lately answered "too many requests". */
export function isRateLimited(host: string): boolean {
  return getPauseMs(host) > 0;
}

/** Waits as long as a server has asked for; for requests that nobody is waiting for. */
export async function waitForRateLimit(host: string): Promise<void> {
  while (isRateLimited(host)) await wait(getPauseMs(host));
}

function getPauseMs(host: string): number {
  return Math.max(0, (pausedUntilMs.get(host) ?? 0) - Date.now());
}
