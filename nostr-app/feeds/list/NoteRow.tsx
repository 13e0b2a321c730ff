import type { NostrEvent } from "nostr-tools/core";
import { memo } from "react";
import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";

interface NoteRowProps {
  event: NostrEvent;
  reposters: string[];
  filterMutedNotes: boolean;
}

/** Reposters are gathered anew with every change of the list, and mostly are the same. */
function isSameRow(a: NoteRowProps, b: NoteRowProps): boolean {
  return (
    a.event === b.event &&
    a.filterMutedNotes === b.filterMutedNotes &&
    a.reposters.length === b.reposters.length &&
    a.reposters.every((pubkey, index) => pubkey === b.reposters[index])
  );
}

/** One note of a long list; drawn anew only when something about it has changed. */
export const NoteRow = memo(function NoteRow(props: NoteRowProps) {
  return (
    <ListEntry name={props.event.id}>
      <FilteredNoteCard {...props} />
    </ListEntry>
  );
}, isSameRow);
