import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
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

const fetchPost = (id: string): Promise<Status> => clientApi().masto.v1.statuses.$select(id).fetch();

/**
 * What a composer needs to go on with a draft. What it quoted or answered may be gone, which the user is told. Nothing
 * when the answered post could not be fetched: the draft can wait.
 */
export async function reopenDraft(draft: DraftRecord): Promise<ComposeRequest | null> {
  const { draftStatus, replyTo, quote } = draft;
  const request: ComposeRequest = {
    draftStatus: { ...draftStatus, mediaAttachments: await fetchFiles(draft.key, draftStatus) },
  };
  if (replyTo?.id) {
    try {
      request.replyToStatus = await fetchPost(replyTo.id);
    } catch (error) {
      alert(t("Error fetching reply-to status!"));
      if (!(error instanceof MastoHttpError && error.statusCode === 404)) return null;
    }
  }
  if (quote?.id) {
    try {
      request.quoteStatus = await fetchPost(quote.id);
    } catch {
      alert(t("Error fetching quoted status!"));
    }
  }
  return request;
}
