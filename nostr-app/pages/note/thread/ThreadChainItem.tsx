/*
 * Fetches one note by its id or code and shows it as a clickable card with its stats. A skeleton
 * stands in until the fetch ends, and a note that did not come becomes a link to the same id.
 */
import { NoteCardSkeleton } from "../../../notes/cards/NoteCardSkeleton.tsx";
import { ClickableCard } from "../../../notes/inline/ClickableCard.tsx";
import { NoteView } from "../../../notes/note/NoteView.tsx";
import { NoteStats } from "../../../notes/statsBar/NoteStats.tsx";
import { useFetchEvent } from "../../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toNote } from "../../../services/links.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import "./thread.css";

interface ThreadChainItemProps {
  /** An id or code. */
  id: string;
  opPubkey: string | undefined;
}

/** One of the notes above the one that is read, in full. */
export function ThreadChainItem({ id, opPubkey }: ThreadChainItemProps) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { event, isFetching, isSilent } = useFetchEvent(id);
  // Has to come before the check for a missing event, or a note that is still loading would read
  // as not found.
  if (isFetching) return <NoteCardSkeleton className="chain-note" />;
  if (!event) {
    return (
      <SecondaryPageLink to={toNote(id)} className="chain-note chain-note-missing">
        [{t(isSilent ? "Try again later or check your connection" : "Note not found")}]
      </SecondaryPageLink>
    );
  }
  // The notes above have cards of their own in the chain, so the note view leaves out its preview
  // of the parent.
  return (
    <ClickableCard className="chain-note" onClick={() => push(toNote(event))}>
      <div className="chain-note-body">
        <NoteView event={event} opPubkey={opPubkey} hideParentNotePreview />
        <NoteStats stuff={event} />
      </div>
    </ClickableCard>
  );
}
