import { useEffect, useMemo, useRef, useState } from "react";
import { NoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { generateBech32IdFromATag } from "../../services/events/bech32Ids.ts";
import { tagNameEquals } from "../../services/events/tags.ts";

const SHOW_COUNT = 10;

/** The emoji sets of the user's list; the one added last comes first. */
export function EmojiPackList() {
  const t = useMessages();
  const { userEmojiListEvent } = useNostr();
  const [shownCount, setShownCount] = useState(SHOW_COUNT);
  const codes = useMemo(() => {
    const tags = userEmojiListEvent?.tags.filter(tagNameEquals("a")) ?? [];
    return [...new Set(tags.flatMap((tag) => generateBech32IdFromATag(tag) ?? []))].reverse();
  }, [userEmojiListEvent]);

  if (codes.length === 0) return <p className="emoji-packs-empty">{t("no emoji packs found")}</p>;
  return (
    <>
      {codes.slice(0, shownCount).map((code) => (
        <EmojiPackListItem key={code} naddr={code} />
      ))}
      {/* Made anew each time: sets that aren't found take no room, and it may stay in view. */}
      {shownCount < codes.length && (
        <EndMarker key={shownCount} onReach={() => setShownCount(shownCount + SHOW_COUNT)} />
      )}
    </>
  );
}

function EndMarker({ onReach }: { onReach: () => void }) {
  const marker = useRef<HTMLDivElement>(null);
  const reach = useRef(onReach);
  useEffect(() => {
    if (!marker.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.at(-1)?.isIntersecting && reach.current(),
      { rootMargin: "10px", threshold: 0.1 },
    );
    observer.observe(marker.current);
    return () => observer.disconnect();
  }, []);
  return <div ref={marker} style={{ height: 1 }} />;
}

function EmojiPackListItem({ naddr }: { naddr: string }) {
  const { event, isFetching } = useFetchEvent(naddr);
  if (event) return <NoteCard event={event} originalNoteId={naddr} />;
  return isFetching ? <NoteCardSkeleton /> : null;
}
