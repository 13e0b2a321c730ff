/*
 * Puts a whole note together: the head, pills that lead to its parent or to what it reacts to, and
 * the body from Note. The keys of the notes being drawn travel down a context, to which each view
 * adds its own, so that whatever is drawn inside can tell what it is inside of. The exported
 * component holds just an error boundary, so a failure in the head or in reading the references
 * also stays within this one note.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Reaction } from "nostr-tools/kinds";
import { useContext, useMemo } from "react";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { getEventTimestamp } from "../../services/events/eventOrder.ts";
import { getParentStuff } from "../../services/events/references.ts";
import { findLikelyAuthor, tagNameEquals } from "../../services/events/tags.ts";
import { toExternalContent, toNote } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { EventErrorBoundary } from "../contentPreview/EventErrorBoundary.tsx";
import { NoteReferencePill } from "../contentPreview/NoteReferencePill.tsx";
import { ClientTag } from "../inline/ClientTag.tsx";
import { FollowingBadge } from "../inline/FollowingBadge.tsx";
import { Timestamp } from "../inline/Timestamp.tsx";
import { NoteOptions } from "../options/NoteOptions.tsx";
import { Nip05 } from "../people/Nip05.tsx";
import { TrustScoreBadge } from "../people/TrustScoreBadge.tsx";
import { TranslateButton } from "../translation/TranslateButton.tsx";
import { createEnclosingNotes, EnclosingNotesContext } from "./EnclosingNotesContext.ts";
import { Note } from "./Note.tsx";
import { OriginalPosterBadge, ProofOfWorkBadge, ProtectedBadge } from "./NoteBadges.tsx";
import "./NoteView.css";

interface NoteViewProps {
  event: NostrEvent;
  /** The code under which the note was opened. */
  originalNoteId?: string | undefined;
  /**
   * "small" gives a smaller avatar and no options button, and is passed on to the body.
   */
  size?: "normal" | "small";
  className?: string;
  /**
   * Drops only the pill of the parent; that of a reaction's target stays.
   */
  hideParentNotePreview?: boolean;
  /**
   * The buttons for translation and options are in the head, so they go with it.
   */
  hideHeader?: boolean;
  /** An article in full. */
  showFull?: boolean;
  /** Who began the thread. */
  opPubkey?: string | undefined;
}

/** The code of what a reaction reacts to. */
function getReactionTarget(reaction: NostrEvent): string | undefined {
  const { kind, tags } = reaction;
  // For other kinds there is no target, and so no second pill.
  if (kind !== Reaction && kind !== AdditionalKind.EXTERNAL_CONTENT_REACTION) return undefined;
  // The last tag of each name counts, since a reaction can also carry the tags of the thread, with
  // its target at the end.
  const aTag = tags.findLast(tagNameEquals("a"));
  const eTag = tags.findLast(tagNameEquals("e"));
  // An address is preferred to an id: it still leads to an article after an edit, while an id
  // names one version. With neither tag the result is undefined.
  return aTag
    ? generateBech32IdFromATag(aTag)
    : eTag && generateBech32IdFromETag(eTag, findLikelyAuthor(reaction));
}

/** A whole note as lists and pages show it: who, when, in answer to what, and the text. */
export function NoteView(props: NoteViewProps) {
  return (
    <EventErrorBoundary event={props.event}>
      <WholeNote {...props} />
    </EventErrorBoundary>
  );
}

function WholeNote({
  event,
  originalNoteId,
  size = "normal",
  className,
  hideParentNotePreview = false,
  hideHeader = false,
  showFull = false,
  opPubkey,
}: NoteViewProps) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const { keys } = useContext(EnclosingNotesContext);
  // Inside a view of A, a view of B provides the keys A, B. Only the body gets the new value; the
  // pills and the head still see the outer one. It is memoised because a new object at each
  // drawing would make every reader of the context draw again.
  const enclosing = useMemo(() => createEnclosingNotes([...keys, getEventKey(event)]), [keys, event]);
  const { parentEventId, parentExternalContent } = useMemo(() => getParentStuff(event), [event]);
  const reactionTarget = useMemo(() => getReactionTarget(event), [event]);

  return (
    <article className={joinClasses("note-view", className)} data-size={size}>
      {!hideHeader && <NoteHeader event={event} size={size} showFull={showFull} opPubkey={opPubkey} />}
      {!hideParentNotePreview && (
        <NoteReferencePill
          eventId={parentEventId}
          externalContent={parentExternalContent}
          onClick={(click) => {
            // Keeps the press from also reaching a click handler on an element around the note,
            // which could then open something else.
            click.stopPropagation();
            // External content wins if there are both. The pill is rendered without a check for a
            // parent, so the handler has to allow for neither, and then does nothing.
            if (parentExternalContent) push(toExternalContent(parentExternalContent));
            else if (parentEventId) push(toNote(parentEventId));
          }}
        />
      )}
      {reactionTarget && (
        <NoteReferencePill
          eventId={reactionTarget}
          label={t("reacted to")}
          onClick={(click) => {
            click.stopPropagation();
            // No check is needed here, as this pill exists only when there is a target.
            push(toNote(reactionTarget));
          }}
        />
      )}
      <EnclosingNotesContext value={enclosing}>
        <Note event={event} originalNoteId={originalNoteId} showFull={showFull} size={size} />
      </EnclosingNotesContext>
    </article>
  );
}

/**
 * Nothing is optional here: WholeNote has filled in the defaults, and `opPubkey` has to be passed
 * even when it is undefined.
 */
interface NoteHeaderProps {
  event: NostrEvent;
  size: "normal" | "small";
  showFull: boolean;
  opPubkey: string | undefined;
}

/**
 * Everything about the person goes by getEventAuthor and not by `event.pubkey`, so the avatar, the
 * name and the badges agree with each other. With no `opPubkey` the comparison below fails and the
 * badge for the original poster is left out.
 */
function NoteHeader({ event, size, showFull, opPubkey }: NoteHeaderProps) {
  // The width of the screen only shortens the time; how large the head is depends on `size`.
  const { isSmallScreen } = useScreenSize();
  const author = getEventAuthor(event);
  return (
    <header className="note-head">
      <UserAvatar userId={author} size={size === "small" ? "medium" : "normal"} />
      <div className="note-author">
        <div className="note-author-line">
          <Username userId={author} className="note-author-name" />
          <FollowingBadge pubkey={author} />
          {opPubkey === author && <OriginalPosterBadge />}
          <TrustScoreBadge pubkey={author} />
          <ProtectedBadge event={event} />
          <ClientTag event={event} />
        </div>
        <div className="note-meta">
          <Nip05 pubkey={author} append="·" />
          <Timestamp timestamp={getEventTimestamp(event)} short={isSmallScreen} />
          <ProofOfWorkBadge event={event} />
        </div>
      </div>
      <TranslateButton event={event} showFull={showFull} />
      {size === "normal" && <NoteOptions event={event} />}
    </header>
  );
}
