import { toast } from "../../providers/toast.ts";
import { UPLOAD_ABORTED_MESSAGE } from "../../services/util/uploadErrors.ts";

/** Says why a file was refused, until the user has read it. Who has stopped an upload needs no word about it. */
export function toastUploadError(error: unknown): void {
  const message = error instanceof Error ? error.message : String(error);
  if (message === UPLOAD_ABORTED_MESSAGE) return;
  toast.error(message, { duration: Number.POSITIVE_INFINITY, closeButton: true });
}
