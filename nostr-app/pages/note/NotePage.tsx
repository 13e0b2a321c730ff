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
import { Button } from "../../ui/controls/Button.tsx";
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
            <NoteView event={event} originalNoteId={id} showFull />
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
  const [state, setState] = useState<"loading" | "default" | "error">("loading");
  const [attempt, setAttempt] = useState(0);
  const { replies } = useFilteredReplies(getEventKey(event));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    let isShown = true;
    setState("loading");
    threadService.subscribe(event).then(
      () => isShown && setState("default"),
      (error: unknown) => {
        console.error("[note] could not load the replies:", error);
        if (isShown) setState("error");
      },
    );
    return () => {
      isShown = false;
      void threadService.unsubscribe(event);
    };
  }, [event, attempt]);
  return (
    <section aria-label={t("Replies")}>
      {replies.map((reply) => (
        <FilteredNoteCard key={reply.id} event={reply} />
      ))}
      {state === "loading" && replies.length === 0 && <NoteCardSkeleton />}
      {state === "default" && <p className="note-page-empty">{t("no more replies")}</p>}
      {state === "error" && (
        <div className="note-page-empty" role="alert">
          <p>{t("Try again later or check your connection")}</p>
          <Button variant="secondary" onClick={() => setAttempt(attempt + 1)}>
            {t("Retry")}
          </Button>
        </div>
      )}
    </section>
  );
}
