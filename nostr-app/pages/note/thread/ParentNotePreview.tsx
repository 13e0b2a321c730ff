/*
 * Draws a note higher up in a thread as a single line. While the fetch runs the line is a skeleton
 * without a link; afterwards it is a link, with avatar and name if the event came, and otherwise
 * with just what the content preview makes of a missing event.
 */
import { EllipsisVertical } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { AvatarSkeleton } from "../../../accounts/people/AvatarSkeleton.tsx";
import { SimpleUserAvatar } from "../../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../../accounts/people/SimpleUsername.tsx";
import { ContentPreview } from "../../../notes/contentPreview/ContentPreview.tsx";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { toNote } from "../../../services/links.ts";
import { SecondaryPageLink } from "../../../ui/navigation/SecondaryPageLink.tsx";
import { Skeleton } from "../../../ui/Skeleton.tsx";
import "./thread.css";

interface ParentNotePreviewProps {
  /**
   * Undefined while it loads and also when nothing was found; `isFetching` tells the two apart.
   */
  event: NostrEvent | undefined;
  /** Opens it when it can't be found here. */
  code: string;
  /**
   * Outranks `event`: the skeleton shows for as long as this is true, even with an event at hand.
   */
  isFetching: boolean;
  isSilent: boolean;
  /** Other notes stand between this one and the next. */
  hasGap?: boolean;
}

/** A note above the one that is read, in one line. */
export function ParentNotePreview({
  event,
  code,
  isFetching,
  isSilent,
  hasGap = false,
}: ParentNotePreviewProps) {
  // The gap mark waits for the end of the fetch. `|| undefined` drops the data attribute, since
  // React would write a false one out as text and a selector on its mere presence would match.
  return (
    <div className="parent-note" data-gap={(hasGap && !isFetching) || undefined}>
      {isFetching ? (
        <div className="parent-note-line">
          <AvatarSkeleton size="small" />
          <Skeleton className="parent-note-skeleton" />
        </div>
      ) : (
        <SecondaryPageLink to={toNote(event ?? code)} className="parent-note-line">
          {event && (
            <>
              <SimpleUserAvatar userId={getEventAuthor(event)} size="small" />
              <SimpleUsername userId={getEventAuthor(event)} className="parent-note-author" />
            </>
          )}
          <ContentPreview event={event} isSilent={isSilent} className="preview-line" />
        </SecondaryPageLink>
      )}
      {hasGap && !isFetching && <EllipsisVertical className="parent-note-gap" aria-hidden />}
    </div>
  );
}
