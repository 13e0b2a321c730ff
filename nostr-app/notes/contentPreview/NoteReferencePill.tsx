import type { MouseEvent, ReactNode } from "react";
import { AvatarSkeleton } from "../../accounts/people/AvatarSkeleton.tsx";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { useFetchEvent } from "../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import { ContentPreview } from "./ContentPreview.tsx";
import "./NoteReferencePill.css";

interface NoteReferencePillProps {
  /** An id or a code. */
  eventId?: string | undefined;
  /** What is referred to when it is no event. */
  externalContent?: string | undefined;
  label?: string;
  className?: string;
  onClick?: (event: MouseEvent) => void;
}

/** Names what a note answers or belongs to, in one line. */
export function NoteReferencePill({ eventId, externalContent, label, ...props }: NoteReferencePillProps) {
  const t = useMessages();
  const shownLabel = label ?? t("reply to");
  if (externalContent)
    return (
      <Pill label={shownLabel} {...props}>
        <span className="preview-line" dir="auto">
          {shortenText(externalContent)}
        </span>
      </Pill>
    );
  return eventId ? <EventPill eventId={eventId} label={shownLabel} {...props} /> : null;
}

interface PillProps extends Pick<NoteReferencePillProps, "className" | "onClick"> {
  label: string;
}

function EventPill({ eventId, onClick, className, label }: PillProps & { eventId: string }) {
  const { event, isFetching, isSilent } = useFetchEvent(eventId);
  if (isFetching)
    return (
      <Pill label={label} className={joinClasses("reference-pill-loading", className)}>
        <AvatarSkeleton size="tiny" />
        <Skeleton className="reference-pill-skeleton" />
      </Pill>
    );
  return (
    <Pill label={label} {...(className && { className })} {...(event && onClick && { onClick })}>
      {event && <UserAvatar userId={getEventAuthor(event)} size="tiny" />}
      <ContentPreview event={event} isSilent={isSilent} className="preview-line" />
    </Pill>
  );
}

function Pill({ label, className, onClick, children }: PillProps & { children: ReactNode }) {
  return (
    <div className={joinClasses("reference-pill", className)}>
      {onClick && (
        <button type="button" className="reference-pill-press" aria-label={label} onClick={onClick} />
      )}
      <span className="reference-pill-label">{label}</span>
      {children}
    </div>
  );
}
