import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useContext, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useDeletedEvent } from "../../providers/contexts/DeletedEventContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { EmbeddedNoteContext } from "../content/EmbeddedNoteContext.ts";
import { NoteLink } from "../contentPreview/NoteLink.tsx";
import { EnclosingNotesContext } from "../note/EnclosingNotesContext.ts";
import { EmbeddedNoteSkeleton } from "./EmbeddedNoteSkeleton.tsx";
import { EmbeddedNoteCard } from "./NoteCard.tsx";
import { NoteNotFound } from "./NoteNotFound.tsx";

const MAX_DEPTH = 10;

interface Quote {
  event: NostrEvent;
  /** Who reposted it, when the text names the repost. */
  reposters?: string[];
}

/** Quotes that were drawn before, so that a list entry that comes back has its height at once. */
const knownQuotes = new BoundedMap<string, Quote>({ maxSize: 500 });

/** Undefined while it is looked for, null when there is none, "silent" when no relay has answered. */
function useQuote(noteId: string): Quote | null | undefined | "silent" {
  const { isEventDeleted } = useDeletedEvent();
  const { event, ...lookup } = useFetchEvent(noteId);
  const { targetEvent, ...targetLookup } = useRepostTarget(event);
  const isLoading = lookup.isFetching || targetLookup.isResolving;
  const isSilent = lookup.isSilent || targetLookup.isSilent;
  const isRepost = isRepostEvent(event);
  const shown = isRepost ? targetEvent : event;
  const reposter = isRepost ? event?.pubkey : undefined;

  useEffect(() => {
    if (shown) knownQuotes.set(noteId, { event: shown, ...(reposter && { reposters: [reposter] }) });
  }, [noteId, shown, reposter]);

  if (shown) return { event: shown, ...(reposter && { reposters: [reposter] }) };
  if (!isLoading && !isSilent) return null;
  const known = knownQuotes.get(noteId);
  if (known && !isEventDeleted(known.event)) return known;
  return isSilent && !isLoading ? "silent" : undefined;
}

/** What loads above the reader's place stays as it is until somebody looks there, or the text would jump away. */
function useIsReached(box: { current: Element | null }, isReady: boolean): boolean {
  const [isReached, setIsReached] = useState(false);
  useLayoutEffect(() => {
    const element = box.current;
    if (!isReady || isReached || !element) return;
    if (element.getBoundingClientRect().bottom > 0) return setIsReached(true);
    const observer = new IntersectionObserver(
      (entries) => entries.at(-1)?.isIntersecting && setIsReached(true),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [box, isReady, isReached]);
  return isReached;
}

/** Whether the note around has a place for one more card; undefined before that is settled, which nobody sees. */
function useCardPlace(): boolean | undefined {
  const { takePlace } = useContext(EnclosingNotesContext);
  const [hasPlace, setHasPlace] = useState<boolean>();
  // After the drawing the places are taken in the order of the text.
  useLayoutEffect(() => {
    const freePlace = takePlace();
    setHasPlace(freePlace !== undefined);
    return freePlace;
  }, [takePlace]);
  return hasPlace;
}

interface EmbeddedNoteProps {
  /** An id or a code. */
  noteId: string;
  className?: string;
}

/** A note that a text refers to: as a card, or in one line where cards would have no end. */
export function EmbeddedNote(props: EmbeddedNoteProps) {
  const { keys } = useContext(EnclosingNotesContext);
  const hasPlace = useCardPlace();
  if (hasPlace === undefined) return null;
  if (!hasPlace || keys.length > MAX_DEPTH) return <NoteLink noteId={props.noteId} />;
  return <QuoteCard key={props.noteId} {...props} />;
}

function QuoteCard({ noteId, className }: EmbeddedNoteProps) {
  const { keys } = useContext(EnclosingNotesContext);
  const placeholder = useRef<HTMLDivElement>(null);
  const [wasKnown] = useState(() => knownQuotes.has(noteId));
  const quote = useQuote(noteId);
  const isReached = useIsReached(placeholder, quote !== undefined);

  if (quote === undefined || !(isReached || wasKnown))
    return <EmbeddedNoteSkeleton ref={placeholder} className={className} />;
  if (quote === null || quote === "silent")
    return <NoteNotFound noteId={noteId} className={className} isSilent={quote === "silent"} />;
  if (keys.includes(getEventKey(quote.event))) return <NoteLink noteId={noteId} />;
  return (
    <EmbeddedNoteCard
      {...quote}
      className={className}
      // A repost leads to what it passes on.
      originalNoteId={quote.reposters ? undefined : noteId}
    />
  );
}

/** Lets texts show the notes that they refer to. */
export const EmbeddedNotesProvider = ({ children }: { children: ReactNode }) => (
  <EmbeddedNoteContext value={EmbeddedNote}>{children}</EmbeddedNoteContext>
);
