import { clientApi } from "../../core/api/clients.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { t } from "../../core/i18n/t.ts";
import type { ComposeDraft, ComposeRequest } from "../../core/state/sheetRequests.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { type ComposeAttachment, readAttachments, type Status } from "../form/fields.ts";
import type { DraftRecord } from "./DraftKeeper.ts";
import { readKeptFile } from "./draftFiles.ts";

const LATEST_MS = 8.64e15;
const isText = (value: unknown) => value == null || typeof value === "string";

/** Reads what lies in the database; damaged records give nothing, and hide no others. */
export function isDraftRecord(value: unknown): value is DraftRecord {
  if (!isRecord(value) || !isRecord(value.draftStatus)) return false;
  const { key, updatedAt, draftStatus } = value;
  const { status, spoilerText, mediaAttachments } = draftStatus;
  return (
    typeof key === "string" &&
    typeof updatedAt === "number" &&
    updatedAt <= LATEST_MS &&
    [status, spoilerText].every(isText) &&
    (mediaAttachments == null || Array.isArray(mediaAttachments))
  );
}

/**
 * The files of a draft, and in words which of them are lost. Servers forget uploads that belong to no post after a day, so
 * those that are still here go there once more.
 */
export async function fetchFiles(
  key: string,
  { mediaAttachments }: ComposeDraft,
): Promise<ComposeAttachment[]> {
  const kept = readAttachments(mediaAttachments).map((each) => readKeptFile(key, each));
  return (await Promise.all(kept)).flatMap((attachment, place) => {
    if (attachment.fileData || attachment.file) return { ...attachment, id: null, isProcessing: false };
    if (attachment.id) return attachment;
    alert(t("Attachment #{i} failed", { i: place + 1 }));
    return [];
  });
}

/** Nothing for a post that is gone. The user is told of each failure. */
async function fetchPost(id: string | undefined, failure: string): Promise<Status | undefined> {
  if (!id) return undefined;
  try {
    return await clientApi().masto.v1.statuses.$select(id).fetch();
  } catch (error) {
    alert(failure);
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/**
 * What a composer needs to go on with a draft, without the post that it quoted or answered if that is gone. Nothing when
 * it could not be fetched for another reason: the draft can wait, and would lose it.
 */
export async function reopenDraft(draft: DraftRecord): Promise<ComposeRequest | null> {
  const { draftStatus, replyTo, quote } = draft;
  const request: ComposeRequest = {
    draftStatus: { ...draftStatus, mediaAttachments: await fetchFiles(draft.key, draftStatus) },
  };
  try {
    request.replyToStatus = await fetchPost(replyTo?.id, t("Error fetching reply-to status!"));
    request.quoteStatus = await fetchPost(quote?.id, t("Error fetching quoted status!"));
  } catch {
    return null;
  }
  return request;
}
