import { TimeoutError } from "../core/utils.ts";
import { isUnanswered } from "../network/api.ts";

/** What got no answer may have been done all the same: asked for once more, the server tells. For what can be repeated. */
export async function writeForCertain<Answer>(write: () => Promise<Answer>): Promise<Answer> {
  try {
    return await write();
  } catch (error) {
    // A server that was silent for so long isn't waited for again.
    if (!isUnanswered(error) || error instanceof TimeoutError) throw error;
    return write();
  }
}
