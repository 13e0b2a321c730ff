import { getCurrentAccountKey } from "../storage/accounts.ts";
import { db } from "../storage/databases.ts";
import { listUnsentTexts, unsentTexts } from "../storage/unsentTexts.ts";
import { attempt } from "../util/attempt.ts";
import { isRecord } from "../util/isRecord.ts";
import { states } from "./states.ts";

/** Names the lock that an open composer holds for its draft, in all tabs. */
export const getDraftLockName = (draftKey: string) => `draft ${draftKey}`;

/** Of the drafts that somebody is writing at this moment, in any tab */
export async function getHeldDraftLocks(): Promise<string[]> {
  const locks = await globalThis.navigator?.locks?.query().catch(() => undefined);
  return locks?.held?.flatMap(({ name }) => name ?? []) ?? [];
}

const getEditPrefix = () => `edit ${getCurrentAccountKey()}#`;

/** Under this key a tab keeps what somebody has made of a post. */
export const getEditKey = (postID: string) => getEditPrefix() + postID;

/**
 * The posts that were being edited when this tab was loaded again. What a copy of the tab goes on with is forgotten here: an
 * old text would come back once that one is done.
 */
export async function takeInterruptedEdits(): Promise<string[]> {
  const prefix = attempt(getEditPrefix);
  if (!prefix) return [];
  const held = await getHeldDraftLocks();
  const isHeld = (key: string) => {
    const uid = unsentTexts.getJSON(key, isRecord)?.uid;
    return held.includes(getDraftLockName(`${getCurrentAccountKey()}#${uid}`));
  };
  for (const key of listUnsentTexts(prefix).filter(isHeld)) unsentTexts.del(key);
  return listUnsentTexts(prefix).map((key) => key.slice(prefix.length));
}

/** The current account's drafts that nobody is writing at this moment, in any tab. */
export async function getUnsentDraftKeys(): Promise<string[]> {
  const account = attempt(getCurrentAccountKey);
  if (!account) return [];
  const keys = (await db.drafts.keys()).map(String).filter((key) => key.startsWith(`${account}#`));
  const held = await getHeldDraftLocks();
  return keys.filter((key) => !held.includes(getDraftLockName(key)));
}

/** An interrupted edit whose post is gone becomes a draft of its own, without the files that went with the post. */
export async function keepLostEdit(postID: string): Promise<void> {
  const kept = unsentTexts.getJSON(getEditKey(postID), isRecord);
  if (!kept) return;
  const { seen, mediaAttachments, ...draft } = kept;
  const files = Array.isArray(mediaAttachments) ? mediaAttachments : [];
  const key = `${getCurrentAccountKey()}#${draft.uid}`;
  await db.drafts.set(key, {
    key,
    replyTo: null,
    draftStatus: { ...draft, mediaAttachments: files.filter((file) => isRecord(file) && file.size) },
    quote: null,
    state: "unsaved",
    updatedAt: Date.now(),
  });
  unsentTexts.del(getEditKey(postID));
  states.reloadDrafts++;
}
