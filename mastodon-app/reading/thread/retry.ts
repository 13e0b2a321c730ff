import { MastoTimeoutError } from "masto";
import { wait } from "../../core/util/wait.ts";

const PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 3000;
const TRANSIENT = new Set([408, 425, 429]);

/** What the server has said no to won't come by asking again, and whoever has waited for nothing has waited enough. */
function isFinal(error: unknown): boolean {
  if (error instanceof MastoTimeoutError) return true;
  // Without an end the next answer would be as long.
  if (error instanceof RangeError) return true;
  if (typeof error !== "object" || error === null || !("statusCode" in error)) return false;
  const status = Number(error.statusCode);
  return status >= 400 && status < 500 && !TRANSIENT.has(status);
}

/** Asks again after short pauses, for as long as the answer is wanted and there is a network. */
export async function retry<Result>(
  work: () => PromiseLike<Result>,
  retries: number,
  isWanted: () => boolean,
): Promise<Result> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await work();
    } catch (error) {
      if (attempt >= retries || isFinal(error) || !navigator.onLine) throw error;
      await wait(Math.min(PAUSE_MS * 2 ** attempt, LONGEST_PAUSE_MS));
      if (!isWanted()) throw error;
    }
  }
}
