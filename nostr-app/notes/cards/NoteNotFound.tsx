import { Direction } from "radix-ui";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import "./EmbeddedNote.css";

/** A note that no relay has; perhaps another client finds it. */
export function NoteNotFound({ noteId, className }: { noteId: string; className?: string | undefined }) {
  const t = useMessages();
  return (
    <div
      className={joinClasses("embedded-note note-not-found", className)}
      dir={Direction.useDirection()}
      data-clickable-card
    >
      <span>{t("Sorry! The note cannot be found 😔")}</span>
      <ClientSelect originalNoteId={noteId} size="sm" />
    </div>
  );
}
