/*
 * Draws a row for each upload, with its name, its progress from 0 to 100 and a button that calls
 * that upload's own `cancel`. It holds no state, an empty list draws nothing, and a nameless file
 * is shown as "Uploading...".
 */
import { X } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import type { PostUpload } from "./usePostUploads.ts";
import "./UploadRows.css";

/** The files that are on their way to a media server. */
export function UploadRows({ uploads }: { uploads: PostUpload[] }) {
  const t = useMessages();
  return uploads.map(({ id, file, progress, cancel }) => (
    <div key={id} className="upload-row">
      <span className="upload-row-name">{file.name || t("Uploading...")}</span>
      <progress value={progress} max={100} aria-label={file.name || t("Uploading...")} />
      <Button variant="ghost" size="icon" title={t("Cancel")} aria-label={t("Cancel")} onClick={cancel}>
        <X aria-hidden />
      </Button>
    </div>
  ));
}
