import { wait } from "../util/wait.ts";
import type { Answer } from "./earlyAnswers.ts";

const PARTIAL_CONTENT = 206;
const PAUSE_MS = 2000;
const MAX_TRIES = 15;

/**
 * For somebody who was away for some days a server gathers the home timeline anew, and meanwhile gives what it has: often
 * nothing. Asks again until the answer is whole, or stays as it is although it holds something.
 */
export async function awaitWhole(first: Answer, ask: () => Promise<Answer>): Promise<Answer> {
  let answer = first;
  for (let tries = 0; answer.response.status === PARTIAL_CONTENT && tries < MAX_TRIES; tries++) {
    await wait(PAUSE_MS);
    const next = await ask();
    const isAtRest = next.text === answer.text && next.text !== "[]";
    answer = next;
    if (isAtRest) break;
  }
  return answer;
}
