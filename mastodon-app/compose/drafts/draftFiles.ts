import { db } from "../../core/storage/databases.ts";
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

/** Deletes the files whose drafts are gone. */
export async function deleteLooseFiles(): Promise<void> {
  const files = await db.draftFiles.keys();
  const drafts = await db.drafts.keys();
  await db.draftFiles.delMany(files.filter((key) => !drafts.some((draft) => key.startsWith(`${draft} `))));
}
