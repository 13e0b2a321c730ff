import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { ListEntry } from "../../ui/lists/ListEntry.tsx";
import { useInfiniteScroll } from "../../ui/lists/useInfiniteScroll.ts";
import { FilteredNoteCard } from "./NoteCard.tsx";
import { NoteCardSkeleton } from "./NoteCardSkeleton.tsx";
import "./BookmarkList.css";

/** The codes of what is bookmarked, the newest bookmark first, each once. */
export function getBookmarkCodes(list: Pick<NostrEvent, "tags"> | null): string[] {
  const codes = (list?.tags ?? []).map((tag) => {
    if (tag[0] === "e") return generateBech32IdFromETag(tag);
    return tag[0] === "a" ? generateBech32IdFromATag(tag) : undefined;
  });
  return [...new Set(codes.filter((code) => code !== undefined).reverse())];
}

const loadNothing = async () => false;

/** What the user has kept for later. */
export function BookmarkList() {
  const t = useMessages();
  const { bookmarkListEvent } = useNostr();
  const codes = useMemo(() => getBookmarkCodes(bookmarkListEvent), [bookmarkListEvent]);
  const { visibleItems, bottomRef } = useInfiniteScroll({ items: codes, onLoadMore: loadNothing });
  if (codes.length === 0) return <p className="bookmark-list-end">{t("no bookmarks found")}</p>;
  return (
    <>
      {visibleItems.map((code) => (
        <ListEntry key={code}>
          <BookmarkItem eventId={code} />
        </ListEntry>
      ))}
      <div ref={bottomRef}>
        {visibleItems.length < codes.length ? (
          <NoteCardSkeleton />
        ) : (
          <p className="bookmark-list-end">{t("no more bookmarks")}</p>
        )}
      </div>
    </>
  );
}

function BookmarkItem({ eventId }: { eventId: string }) {
  const { event, isFetching } = useFetchEvent(eventId);
  if (isFetching) return <NoteCardSkeleton className="bookmark-skeleton" />;
  return event ? <FilteredNoteCard event={event} /> : null;
}
