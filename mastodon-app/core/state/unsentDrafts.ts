import { getCurrentAccountKey } from "../storage/accounts.ts";
import { db } from "../storage/databases.ts";
import { session } from "../storage/keyValueStorage.ts";
import { attempt } from "../util/attempt.ts";
import { isRecord } from "../util/isRecord.ts";

/** Names the lock that an open composer holds for its draft, in all tabs. */
export const getDraftLockName = (draftKey: string) => `draft ${draftKey}`;

/** Of the drafts that somebody is writing at this moment, in any tab */
export async function getHeldDraftLocks(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  return locks?.held?.flatMap(({ name }) => name ?? []) ?? [];
}

const getEditPrefix = () => `edit ${getCurrentAccountKey()}#`;

/** Under this key of its own storage a tab keeps what somebody has made of a post. */
export const getEditKey = (postID: string) => getEditPrefix() + postID;

/** The post that was being edited when this tab was loaded again, unless a copy of the tab goes on with it */
export async function findInterruptedEdit(): Promise<string | undefined> {
  const prefix = attempt(getEditPrefix);
  const keys = attempt(() => Object.keys(sessionStorage)) ?? [];
  const key = prefix && keys.find((each) => each.startsWith(prefix));
  const draft = key && session.getJSON(key, isRecord);
  if (!prefix || !draft) return undefined;
  const held = await getHeldDraftLocks();
  const isHeld = held.includes(getDraftLockName(`${getCurrentAccountKey()}#${draft.uid}`));
  return isHeld ? undefined : key.slice(prefix.length);
}

/** The current account's drafts that nobody is writing at this moment, in any tab. */
export async function getUnsentDraftKeys(): Promise<string[]> {
  const account = attempt(getCurrentAccountKey);
  if (!account) return [];
  const keys = (await db.drafts.keys()).map(String).filter((key) => key.startsWith(`${account}#`));
  const held = await getHeldDraftLocks();
  return keys.filter((key) => !held.includes(getDraftLockName(key)));
}
