/*
 * Asks once for three short text notes and draws the options and the stats bar for each that
 * arrives. Until then the list is empty, and only the last stats bar shows, which belongs to a web
 * address instead of an event.
 */
import type { NostrEvent } from "nostr-tools/core";
import { ShortTextNote } from "nostr-tools/kinds";
import { useEffect, useState } from "react";
import { NoteOptions } from "../../notes/options/NoteOptions.tsx";
import { NoteStats } from "../../notes/statsBar/NoteStats.tsx";
import { clientService } from "../../services/singletons.ts";
import { Row, Sample } from "./Sample.tsx";

/** What can be done with notes, tried on the newest ones of the practice relays. */
export function NoteActionSamples() {
  const [notes, setNotes] = useState<NostrEvent[]>([]);
  useEffect(() => {
    // Without the empty dependency list, each setNotes would lead to another drawing and another
    // request.
    clientService.fetchEvents([], { kinds: [ShortTextNote], limit: 3 }).then(setNotes);
  }, []);
  return (
    <Sample title="Note actions">
      {notes.map((event) => (
        <div key={event.id}>
          <Row>
            <span>{event.content.slice(0, 60)}</span>
            <NoteOptions event={event} />
          </Row>
          <NoteStats stuff={event} fetchIfNotExisting displayTopZapsAndLikes />
        </div>
      ))}
      <NoteStats stuff="https://example.com/" />
    </Sample>
  );
}
