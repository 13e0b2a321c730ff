/*
 * Finds the note behind an id in up to two steps: the event itself, then, if that is a repost, its
 * target. ThreadedNote places the note in its thread, fetches root and parent, and shows either
 * short previews or the whole chain above it, with the interactions below. It is keyed by event
 * id, so another note starts with a collapsed thread. Scrolling goes through the layout's handle,
 * which serves both the outside caller and the collapse of the chain.
 */
import type { NostrEvent } from "nostr-tools/core";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useMemo, useRef, useState } from "react";
import { NoteCardSkeleton } from "../../notes/cards/NoteCardSkeleton.tsx";
import { Reposters } from "../../notes/cards/Reposters.tsx";
import { ClientSelect } from "../../notes/inline/ClientSelect.tsx";
import { NoteView } from "../../notes/note/NoteView.tsx";
import { NoteStats } from "../../notes/statsBar/NoteStats.tsx";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { NoteInteractions } from "./interactions/NoteInteractions.tsx";
import { ExternalContentRoot } from "./thread/ExternalContentRoot.tsx";
import { ParentPreviews, ThreadChain } from "./thread/ThreadContext.tsx";
import { ThreadContextToggle } from "./thread/ThreadContextToggle.tsx";
import { getThreadPlace } from "./thread/threadPlace.ts";
import "./NotePage.css";

interface NotePageProps {
  ref: Ref<PageHandle>;
  index: number;
  id: string;
}

/** One note in its thread, and what others have done with it. An address of a repost shows what was passed on. */
export function NotePage({ ref, id, index }: NotePageProps) {
  const t = useMessages();
  const layout = useRef<PageHandle>(null);
  // The page needs the layout's handle for itself, to scroll after a collapse, so it keeps its own
  // ref and passes calls on to it. The ref is read at the time of the call, not when the handle is
  // made.
  useImperativeHandle(ref, () => ({
    scrollToTop: (behavior) => layout.current?.scrollToTop(behavior),
  }));
  const { event: opened, isFetching, ...lookup } = useFetchEvent(id);
  // Called for every event, since hooks cannot be conditional; its result is used only when the
  // opened event is a repost.
  const { targetEvent, isResolving, ...targetLookup } = useRepostTarget(opened);
  const isRepost = isRepostEvent(opened);
  // For a repost whose target is missing this is undefined although the repost itself was found,
  // so the reader gets the skeleton or the not-found text and never the bare repost.
  const event = isRepost ? targetEvent : opened;
  // Covers both steps, so that "not found" does not flash up between finding a repost and finding
  // its target.
  const isLoading = isFetching || isResolving;
  return (
    <SecondaryPageLayout ref={layout} index={index} title={t("Note")} displayScrollToTopButton={!isLoading}>
      {event ? (
        <ThreadedNote
          key={event.id}
          event={event}
          reposter={isRepost ? opened?.pubkey : undefined}
          originalNoteId={isRepost ? undefined : id}
          onCollapse={() => layout.current?.scrollToTop("instant")}
        />
      ) : isLoading ? (
        <NoteCardSkeleton />
      ) : (
        <NotePageNotFound id={id} isSilent={lookup.isSilent || targetLookup.isSilent} />
      )}
    </SecondaryPageLayout>
  );
}

/** Another client may know relays that have it. While all relays are silent nobody knows whether it is there. */
function NotePageNotFound({ id, isSilent }: { id: string; isSilent: boolean }) {
  const t = useMessages();
  return (
    <div className="note-page-missing">
      {!isSilent && <h2>{t("Note not found")}</h2>}
      <p>{t("Try again later or check your connection")}</p>
      <ClientSelect originalNoteId={id} />
    </div>
  );
}

interface ThreadedNoteProps {
  event: NostrEvent;
  /** Through whose repost the reader has come. */
  reposter: string | undefined;
  /**
   * Undefined when the reader came through a repost, because the id in the address then names the
   * repost and not this note.
   */
  originalNoteId: string | undefined;
  /** The notes above this one were hidden again. */
  onCollapse: () => void;
}

function ThreadedNote({ event, reposter, originalNoteId, onCollapse }: ThreadedNoteProps) {
  const { autoLoadProfilePicture } = useContentPolicy();
  // Memoized by event, so the place keeps its identity when only the expansion or a fetched
  // relative changes.
  const place = useMemo(() => getThreadPlace(event), [event]);
  const root = useFetchEvent(place.rootCode);
  const parent = useFetchEvent(place.parentCode);
  const [isExpanded, setIsExpanded] = useState(false);
  // A note is the root itself when it names neither a root note nor an external one.
  const isThreadRoot = !place.rootCode && !place.externalRoot;
  // The author of the thread's first post: that of the fetched root, or of this note if it is the
  // root. While the root is still missing, or when the thread hangs on external content, it stays
  // undefined, so nobody is marked wrongly.
  const opPubkey = root.event || isThreadRoot ? getEventAuthor(root.event ?? event) : undefined;

  // Lets the effect below call the newest onCollapse without depending on it. The parent passes a
  // new function at each render, and as a dependency it would trigger the cleanup, and so a
  // scroll, while the chain is still open.
  const showTop = useEffectEvent(onCollapse);
  // The scroll sits in the cleanup, which React runs when isExpanded turns from true to false,
  // after the chain has left the page. The first render, with false, registers nothing and so does
  // not scroll. Unmounting an expanded note runs the cleanup too.
  useEffect(() => (isExpanded ? () => showTop() : undefined), [isExpanded]);
  return (
    <>
      <div className="note-page-note" data-plain={!autoLoadProfilePicture || undefined}>
        {place.externalRoot && <ExternalContentRoot id={place.externalRoot} />}
        {place.parentCode && (
          <>
            {isExpanded ? (
              <ThreadChain event={event} place={place} opPubkey={opPubkey} />
            ) : (
              <ParentPreviews place={place} root={root} parent={parent} />
            )}
            <ThreadContextToggle isExpanded={isExpanded} onToggle={() => setIsExpanded(!isExpanded)} />
          </>
        )}
        {reposter && <Reposters reposters={[reposter]} />}
        <NoteView
          event={event}
          originalNoteId={originalNoteId}
          opPubkey={opPubkey}
          hideParentNotePreview
          showFull
        />
        <NoteStats stuff={event} fetchIfNotExisting displayTopZapsAndLikes />
      </div>
      <NoteInteractions event={event} opPubkey={opPubkey} />
    </>
  );
}
