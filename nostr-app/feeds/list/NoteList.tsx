import { useEffect, useMemo, useSyncExternalStore } from "react";
import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { clientService, threadService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { useInfiniteScroll } from "../../ui/lists/useInfiniteScroll.ts";
import { usePageActive } from "../../ui/navigation/PageActiveContext.ts";
import { createFeedTimeline } from "./feedTimeline.ts";
import { foldReposts } from "./foldReposts.ts";
import "./NoteList.css";

const PAGE_SIZE = 200;

interface NoteListProps {
  subRequests: SubRequest[];
  showKinds: number[];
}

/** The notes of a feed, newest first. What comes while somebody reads waits above. */
export function NoteList({ subRequests, showKinds }: NoteListProps) {
  const t = useMessages();
  const { pubkey, startLogin } = useNostr();
  const isActive = usePageActive();
  const key = JSON.stringify([subRequests, showKinds, pubkey]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key holds what the feed is made of
  const timeline = useMemo(
    () =>
      createFeedTimeline(
        {
          client: clientService,
          addRepliesToThread: (events) => threadService.addRepliesToThread(events),
        },
        { subRequests, showKinds, limit: PAGE_SIZE },
        { startLogin, chooseDirect: () => [] },
      ),
    [key],
  );
  const { events, newEvents, loading, gapCount } = useSyncExternalStore(timeline.listen, timeline.get);
  useEffect(() => (isActive ? timeline.open() : undefined), [timeline, isActive]);

  const items = useMemo(() => foldReposts(events), [events]);
  const list = useInfiniteScroll({ items, initialLoading: loading, onLoadMore: timeline.loadMore });
  const { setHasMore } = list;
  useEffect(() => {
    if (gapCount > 0) setHasMore(true);
  }, [gapCount, setHasMore]);

  return (
    <div className="note-list">
      {newEvents.length > 0 && (
        <div className="new-notes">
          <Button onClick={timeline.showNewEvents}>
            {t("show new notes")} ({newEvents.length > 99 ? "99+" : newEvents.length})
          </Button>
        </div>
      )}
      {list.visibleItems.map(({ event, reposters }) => (
        <ListEntry key={event.id}>
          <FilteredNoteCard event={event} reposters={reposters} />
        </ListEntry>
      ))}
      <div ref={list.bottomRef} />
      {loading || list.shouldShowLoadingIndicator ? (
        <NoteCardSkeleton />
      ) : (
        <p className="note-list-end">{t("no more notes")}</p>
      )}
    </div>
  );
}
