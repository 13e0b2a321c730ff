import type { mastodon } from "masto";
import { clientApi } from "./clients.ts";
import { isMissing } from "./isMissing.ts";

type RestClient = mastodon.rest.Client;

const answers = new WeakMap<RestClient, Promise<boolean>>();
const lacking = new WeakSet<RestClient>();

async function ask(masto: RestClient): Promise<boolean> {
  try {
    await masto.v1.scheduledStatuses.list({ limit: 1 });
    return true;
  } catch (error) {
    if (!isMissing(error)) throw error;
    lacking.add(masto);
    return false;
  }
}

/**
 * Whether a server can keep posts for later. One that can't publishes them at once, without a word. Asked once a page; a
 * failure is no answer.
 */
export function canSchedule(masto: RestClient): Promise<boolean> {
  const answer = answers.get(masto) ?? ask(masto);
  answers.set(masto, answer);
  answer.catch(() => answers.delete(masto));
  return answer;
}

/** Whether the current server has already said that it can't. */
export const lacksScheduling = (): boolean => lacking.has(clientApi().masto);
