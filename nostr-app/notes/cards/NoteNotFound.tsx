import { Direction } from "radix-ui";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ClientSelect } from "../inline/ClientSelect.tsx";
import "./EmbeddedNote.css";

interface NoteNotFoundProps {
  noteId: string;
  className?: string | undefined;
  /** No relay has answered: it may be there all the same. */
  isSilent: boolean;
}

/** A note that can't be had; perhaps another client finds it. */
export function NoteNotFound({ noteId, className, isSilent }: NoteNotFoundProps) {
  const t = useMessages();
  return (
    <div
      className={joinClasses("embedded-note note-not-found", className)}
      dir={Direction.useDirection()}
      data-clickable-card
    >
      <span>
        {t(isSilent ? "Try again later or check your connection" : "Sorry! The note cannot be found 😔")}
      </span>
      <ClientSelect originalNoteId={noteId} size="sm" />
    </div>
  );
}
