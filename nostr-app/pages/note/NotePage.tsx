import type { NostrEvent } from "nostr-tools/core";
import { type Ref, useEffect, useState } from "react";
import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { NoteView } from "../../notes/note/NoteView.tsx";
import { NoteStats } from "../../notes/statsBar/NoteStats.tsx";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useFilteredReplies } from "../../providers/hooks/useFilteredReplies.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { threadService } from "../../services/singletons.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import "./NotePage.css";

interface NotePageProps {
  ref: Ref<PageHandle>;
  index: number;
  id: string;
}

/** One note with what people have answered to it. */
export function NotePage({ id, ...props }: NotePageProps) {
  const t = useMessages();
  const { event, isFetching } = useFetchEvent(id);
  return (
    <SecondaryPageLayout {...props} title={t("Note")} displayScrollToTopButton>
      {event ? (
        <>
          <div className="note-page-note">
            <NoteView event={event} />
            <NoteStats stuff={event} fetchIfNotExisting displayTopZapsAndLikes />
          </div>
          <Replies key={event.id} event={event} />
        </>
      ) : isFetching ? (
        <NoteCardSkeleton />
      ) : (
        <p className="note-page-empty">{t("Sorry! The note cannot be found 😔")}</p>
      )}
    </SecondaryPageLayout>
  );
}

function Replies({ event }: { event: NostrEvent }) {
  const t = useMessages();
  const [isLoading, setLoading] = useState(true);
  const { replies } = useFilteredReplies(getEventKey(event));
  useEffect(() => {
    let isShown = true;
    const finish = () => isShown && setLoading(false);
    threadService.subscribe(event).then(finish, finish);
    return () => {
      isShown = false;
      void threadService.unsubscribe(event);
    };
  }, [event]);
  return (
    <section aria-label={t("Replies")}>
      {replies.map((reply) => (
        <FilteredNoteCard key={reply.id} event={reply} />
      ))}
      {isLoading && replies.length === 0 && <NoteCardSkeleton />}
      {!isLoading && <p className="note-page-empty">{t("no more replies")}</p>}
    </section>
  );
}
