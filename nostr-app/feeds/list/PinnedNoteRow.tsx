import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";

interface PinnedNoteRowProps {
  /** An id or a code. */
  eventId: string;
  className?: string;
  filterMutedNotes?: boolean;
}

/** A note that stands above a list, whatever its date. */
export function PinnedNoteRow({ eventId, ...props }: PinnedNoteRowProps) {
  const { event, isFetching } = useFetchEvent(eventId);
  if (event) return <FilteredNoteCard {...props} event={event} pinned />;
  return isFetching ? <NoteCardSkeleton /> : null;
}
