import { getCurrentAccountKey } from "../storage/accounts.ts";
import { db } from "../storage/databases.ts";
import { attempt } from "../util/attempt.ts";

/** Names the lock that an open composer holds for its draft, in all tabs. */
export const getDraftLockName = (draftKey: string) => `draft ${draftKey}`;

/** Of the drafts that somebody is writing at this moment, in any tab */
export async function getHeldDraftLocks(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  return locks?.held?.flatMap(({ name }) => name ?? []) ?? [];
}

/** The current account's drafts that nobody is writing at this moment, in any tab. */
export async function getUnsentDraftKeys(): Promise<string[]> {
  const account = attempt(getCurrentAccountKey);
  if (!account) return [];
  const keys = (await db.drafts.keys()).map(String).filter((key) => key.startsWith(`${account}#`));
  const held = await getHeldDraftLocks();
  return keys.filter((key) => !held.includes(getDraftLockName(key)));
}
