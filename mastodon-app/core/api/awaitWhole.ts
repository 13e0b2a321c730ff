import { wait } from "../util/wait.ts";
import type { Answer } from "./earlyAnswers.ts";

const PARTIAL_CONTENT = 206;
/** Growing, since servers count requests: an empty timeline also looks for news meanwhile. */
const PAUSES_MS = [2000, 2000, 2000, 3000, 4000, 5000, 6000, 6000];

const isEmpty = ({ text }: Answer) => text === "[]";

/**
 * For somebody who was away for some days a server gathers the home timeline anew, and meanwhile gives what it has: often
 * nothing. Asks again until the answer is whole, or stays as it is although it holds something. What is there already
 * isn't lost when the server then refuses, or falls silent.
 */
export async function awaitWhole(first: Answer, ask: () => Promise<Answer>): Promise<Answer> {
  let answer = first;
  for (const pauseMs of PAUSES_MS) {
    if (answer.response.status !== PARTIAL_CONTENT) break;
    await wait(pauseMs);
    const next = await ask().catch((error: unknown) => {
      if (isEmpty(answer)) throw error;
    });
    if (!next || (!next.response.ok && !isEmpty(answer))) break;
    const isAtRest = next.text === answer.text && !isEmpty(next);
    answer = next;
    if (isAtRest) break;
  }
  return answer;
}
