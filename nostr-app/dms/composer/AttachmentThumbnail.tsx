import { useSortable } from "@dnd-kit/sortable";
import { File as FileIcon, X } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getFileEnding } from "../content/getFileEnding.ts";
import type { DmAttachment } from "./useAttachments.ts";

const RADIUS = 12;
const CIRCLE = 2 * Math.PI * RADIUS;

function Preview({ attachment: { previewUrl, mimeType } }: { attachment: DmAttachment }) {
  if (mimeType.startsWith("image/")) return <img src={previewUrl} alt="" draggable={false} />;
  if (mimeType.startsWith("video/")) return <video src={previewUrl} muted playsInline preload="metadata" />;
  const label = getFileEnding(mimeType).toUpperCase() || "FILE";
  return (
    <span className="attachment-file">
      <FileIcon aria-hidden />
      <span>{label}</span>
    </span>
  );
}

interface AttachmentThumbnailProps {
  attachment: DmAttachment;
  onRemove: (id: string) => void;
}

/** A file that waits for its message, and how far its upload is. */
export function AttachmentThumbnail({ attachment, onRemove }: AttachmentThumbnailProps) {
  const { id, file, uploaded, progress } = attachment;
  const t = useMessages();
  const { setNodeRef, attributes, listeners, transform, transition, isDragging } = useSortable({ id });
  return (
    <li
      ref={setNodeRef}
      className="attachment"
      title={file.name}
      data-dragged={isDragging || undefined}
      style={{ translate: transform ? `${transform.x}px` : undefined, transition }}
      {...attributes}
      {...listeners}
    >
      <Preview attachment={attachment} />
      {!uploaded && (
        <span
          className="attachment-progress"
          role="progressbar"
          aria-label={t("Uploading...")}
          aria-valuenow={progress}
        >
          <svg viewBox="0 0 28 28" aria-hidden>
            <circle cx="14" cy="14" r={RADIUS} />
            <circle
              cx="14"
              cy="14"
              r={RADIUS}
              strokeDasharray={CIRCLE}
              strokeDashoffset={CIRCLE * (1 - progress / 100)}
            />
          </svg>
        </span>
      )}
      <button
        type="button"
        aria-label={`${t("Remove")} ${file.name}`}
        // None of these begins a drag.
        onMouseDown={(event) => event.stopPropagation()}
        onTouchStart={(event) => event.stopPropagation()}
        onKeyDown={(event) => event.stopPropagation()}
        onClick={() => onRemove(id)}
      >
        <X aria-hidden />
      </button>
    </li>
  );
}
