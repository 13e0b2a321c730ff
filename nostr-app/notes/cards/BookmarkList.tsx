import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { StepwiseList } from "../../ui/lists/StepwiseList.tsx";
import { FilteredNoteCard } from "./NoteCard.tsx";
import { NoteCardSkeleton } from "./NoteCardSkeleton.tsx";
import "../../ui/lists/listEnd.css";
import "./BookmarkList.css";

/** The codes of what is bookmarked, the newest bookmark first, each once. */
export function getBookmarkCodes(list: Pick<NostrEvent, "tags"> | null): string[] {
  const codes = (list?.tags ?? []).map((tag) => {
    if (tag[0] === "e") return generateBech32IdFromETag(tag);
    return tag[0] === "a" ? generateBech32IdFromATag(tag) : undefined;
  });
  return [...new Set(codes.filter((code) => code !== undefined).reverse())];
}

/** What the user has kept for later. */
export function BookmarkList() {
  const t = useMessages();
  const { pubkey, bookmarkListEvent, areListsKnown, areOwnRelaysSilent } = useNostr();
  const codes = useMemo(() => getBookmarkCodes(bookmarkListEvent), [bookmarkListEvent]);
  if (pubkey && !bookmarkListEvent && !areListsKnown && !areOwnRelaysSilent)
    return <NoteCardSkeleton className="bookmark-skeleton" />;
  if (!bookmarkListEvent && areOwnRelaysSilent)
    return <p className="list-end">{t("Try again later or check your connection")}</p>;
  if (codes.length === 0) {
    // Other clients keep private ones encrypted beside the others.
    const text = bookmarkListEvent?.content ? "Corvane doesn't show private bookmarks" : "no bookmarks found";
    return <p className="list-end">{t(text)}</p>;
  }
  return (
    <StepwiseList
      items={codes}
      getKey={(code) => code}
      row={(code) => <BookmarkItem eventId={code} />}
      end={<p className="list-end">{t("no more bookmarks")}</p>}
    />
  );
}

function BookmarkItem({ eventId }: { eventId: string }) {
  const t = useMessages();
  const { event, isFetching, isSilent } = useFetchEvent(eventId);
  if (isFetching) return <NoteCardSkeleton className="bookmark-skeleton" />;
  if (isSilent) {
    return <p className="list-end list-unreached">{t("Try again later or check your connection")}</p>;
  }
  return event ? <FilteredNoteCard event={event} /> : null;
}
