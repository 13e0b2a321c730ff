import type { NostrEvent } from "nostr-tools/core";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { getEventTimestamp } from "../../services/events/eventOrder.ts";
import { getParentStuff } from "../../services/events/references.ts";
import { toExternalContent, toNote, toProfile } from "../../services/links.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { EventErrorBoundary } from "../contentPreview/EventErrorBoundary.tsx";
import { NoteReferencePill } from "../contentPreview/NoteReferencePill.tsx";
import { ClientTag } from "../inline/ClientTag.tsx";
import { FollowingBadge } from "../inline/FollowingBadge.tsx";
import { Timestamp } from "../inline/Timestamp.tsx";
import { NoteOptions } from "../options/NoteOptions.tsx";
import { Note } from "./Note.tsx";
import "./NoteView.css";

interface NoteViewProps {
  event: NostrEvent;
  size?: "normal" | "small";
  className?: string;
  hideParentNotePreview?: boolean;
}

/** A whole note as lists and pages show it: who, when, in answer to what, and the text. */
export function NoteView({
  event,
  size = "normal",
  className,
  hideParentNotePreview = false,
}: NoteViewProps) {
  const { push } = useSecondaryPage();
  const { isSmallScreen } = useScreenSize();
  const author = getEventAuthor(event);
  const { parentEventId, parentExternalContent } = getParentStuff(event);

  return (
    <EventErrorBoundary event={event}>
      <article className={joinClasses("note-view", className)} data-size={size}>
        <header className="note-head">
          <UserAvatar userId={author} size={size === "small" ? "medium" : "normal"} />
          <div className="note-author">
            <div className="note-author-line">
              <SecondaryPageLink to={toProfile(author)} className="note-author-name">
                <SimpleUsername userId={author} />
              </SecondaryPageLink>
              <FollowingBadge pubkey={author} />
              <ClientTag event={event} />
            </div>
            <Timestamp className="note-time" timestamp={getEventTimestamp(event)} short={isSmallScreen} />
          </div>
          {size === "normal" && <NoteOptions event={event} />}
        </header>
        {!hideParentNotePreview && (
          <NoteReferencePill
            eventId={parentEventId}
            externalContent={parentExternalContent}
            onClick={(click) => {
              click.stopPropagation();
              if (parentExternalContent) push(toExternalContent(parentExternalContent));
              else if (parentEventId) push(toNote(parentEventId));
            }}
          />
        )}
        <Note event={event} />
      </article>
    </EventErrorBoundary>
  );
}
