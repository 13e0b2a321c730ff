import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";

/** Asks the relays, whatever is stored. When none answers, what is stored still counts. */
export async function askAnew<T>(fetch: (isDatabaseSkipped: boolean) => Promise<T>): Promise<T> {
  try {
    return await fetch(true);
  } catch (error) {
    if (!(error instanceof NoAnswerError)) throw error;
    return fetch(false);
  }
}
