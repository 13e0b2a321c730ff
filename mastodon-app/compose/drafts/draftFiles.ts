import { getDraftLockName, getHeldDraftLocks } from "../../core/state/unsentDrafts.ts";
import { db } from "../../core/storage/databases.ts";
import { isInCopies } from "../../core/storage/tabCopy.ts";
import { listUnsentTexts, unsentTexts } from "../../core/storage/unsentTexts.ts";
import type { ComposeAttachment } from "../form/fields.ts";

const getFileKey = (draftKey: string, uid: string) => `${draftKey} ${uid}`;

/** Keeps the bytes of a draft's file beside its record, so that no text has to wait for a film. */
export async function keepFile(draftKey: string, { uid, fileData }: ComposeAttachment): Promise<void> {
  await db.draftFiles.set(getFileKey(draftKey, uid), fileData);
}

/** A file of a draft, with its bytes where they could be kept. */
export async function readKeptFile(
  draftKey: string,
  attachment: ComposeAttachment,
): Promise<ComposeAttachment> {
  if (attachment.fileData || attachment.file || attachment.url) return attachment;
  const fileData = await db.draftFiles.get(getFileKey(draftKey, attachment.uid)).catch(() => undefined);
  return fileData instanceof ArrayBuffer ? { ...attachment, fileData } : attachment;
}

/** An installed client on a phone has no copies: there the edits themselves lie where they last. */
const isInEdits = (uid: string) =>
  isInCopies(uid) || listUnsentTexts("edit ").some((key) => unsentTexts.get(key)?.includes(uid));

/**
 * Deletes the files of drafts that are gone, and of the one whose composer is just done with it. An edit has no draft in
 * the database, but somebody may be writing it, or go on with it once its tab opens again.
 */
export async function deleteLooseFiles(doneKey?: string): Promise<void> {
  const [files, drafts, locks] = await Promise.all([
    db.draftFiles.keys(),
    db.drafts.keys(),
    getHeldDraftLocks(),
  ]);
  const isWanted = (file: string) =>
    !file.startsWith(`${doneKey} `) &&
    (drafts.some((draft) => file.startsWith(`${draft} `)) ||
      locks.some((lock) => getDraftLockName(file).startsWith(`${lock} `)) ||
      isInEdits(file.slice(file.lastIndexOf(" ") + 1)));
  await db.draftFiles.delMany(files.filter((file) => !isWanted(file)));
}
