import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import type { Status } from "../form/fields.ts";
import type { DraftRecord } from "./DraftKeeper.ts";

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

/** Servers forget uploads that belong to no post after a day, so files that are still here go there once more. */
function forgetUploads(draft: DraftRecord["draftStatus"]): DraftRecord["draftStatus"] {
  const mediaAttachments = draft.mediaAttachments?.map((attachment) =>
    "fileData" in attachment || "file" in attachment
      ? { ...attachment, id: null, isProcessing: false }
      : attachment,
  );
  return mediaAttachments ? { ...draft, mediaAttachments } : draft;
}

const fetchPost = (id: string): Promise<Status> => clientApi().masto.v1.statuses.$select(id).fetch();

/**
 * What a composer needs to go on with a draft. What it quoted or answered may be gone, which the user is told. Nothing
 * when the answered post could not be fetched: the draft can wait.
 */
export async function reopenDraft({
  draftStatus,
  replyTo,
  quote,
}: DraftRecord): Promise<ComposeRequest | null> {
  const request: ComposeRequest = { draftStatus: forgetUploads(draftStatus) };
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
