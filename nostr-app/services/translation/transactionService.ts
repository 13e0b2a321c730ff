/*
 * Orders an invoice for translation characters and asks how its payment stands. Both methods send
 * their request through `post`, which turns whatever goes wrong into an error with a message. The
 * id from `createTransaction` is what `checkTransaction` takes. Nothing is remembered here and
 * each check asks once, so the caller keeps the id and repeats the question.
 */
import { MAKER_API_URL } from "../constants/urls.ts";
import { readText } from "../util/readText.ts";

const REQUEST_TIME_LIMIT_MS = 15_000;

/** An invoice for characters of translation. */
export interface TopUpTransaction {
  transactionId: string;
  invoice: string;
}

async function post(path: string, options: RequestInit, failure: string): Promise<unknown> {
  const url = new URL(path, MAKER_API_URL);
  // The time limit also covers reading the body, not just the wait for the first response.
  const request = { ...options, method: "POST", signal: AbortSignal.timeout(REQUEST_TIME_LIMIT_MS) };
  let isOk: boolean;
  let answer: unknown;
  try {
    const response = await fetch(url, request);
    isOk = response.ok;
    answer = await response.json();
  } catch (error) {
    throw new Error(failure, { cause: error });
  }
  // Stands outside the `try`, as the `catch` would replace the service's own words with `failure`.
  if (!isOk) throw new Error(readText(answer, "error") || failure);
  return answer;
}

/** Sells what the makers' services cost. */
export const transactionService = {
  async createTransaction(pubkey: string, sats: number): Promise<TopUpTransaction> {
    const failure = "Failed to create transaction";
    const body = JSON.stringify({ pubkey, amount: sats, purpose: "translation" });
    const options = { headers: { "Content-Type": "application/json" }, body };
    const answer = await post("/v1/transactions", options, failure);
    const transactionId = readText(answer, "transactionId");
    // The service calls the invoice itself its id.
    const invoice = readText(answer, "invoiceId");
    if (!transactionId || !invoice) throw new Error(failure);
    return { transactionId, invoice };
  },

  /** Gives "pending", "settled", or anything else for what will never be paid. */
  async checkTransaction(transactionId: string): Promise<string> {
    const failure = "Failed to complete transaction";
    // Encoded so that an id stays one part of the path: "a/b" becomes "a%2Fb".
    const path = `/v1/transactions/${encodeURIComponent(transactionId)}/check`;
    const state = readText(await post(path, {}, failure), "state");
    if (!state) throw new Error(failure);
    return state;
  },
};

export type TransactionService = typeof transactionService;
