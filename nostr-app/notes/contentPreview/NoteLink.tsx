import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { toNote } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { ContentPreview } from "./ContentPreview.tsx";
import "./NoteLink.css";

/** A note within another one, in one line that leads to its page. */
export function NoteLink({ noteId }: { noteId: string }) {
  const { event, isFetching, isSilent } = useFetchEvent(noteId);
  return (
    <SecondaryPageLink to={toNote(noteId)} className="note-link" onClick={(press) => press.stopPropagation()}>
      {isFetching ? "…" : <ContentPreview event={event} isSilent={isSilent} className="preview-line" />}
    </SecondaryPageLink>
  );
}
