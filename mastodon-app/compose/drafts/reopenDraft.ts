import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import type { ComposeRequest } from "../../core/state/sheetRequests.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import type { Status } from "../form/fields.ts";
import type { DraftRecord } from "./DraftKeeper.ts";

/** Reads what lies in the database; damaged records give nothing. */
export function isDraftRecord(value: unknown): value is DraftRecord {
  return (
    isRecord(value) &&
    typeof value.key === "string" &&
    typeof value.updatedAt === "number" &&
    isRecord(value.draftStatus)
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
