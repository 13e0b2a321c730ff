import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { joinClasses } from "../../ui/joinClasses.ts";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./NoteCardSkeleton.css";

/** Stands in the place of a note that is still to come. */
export const NoteCardSkeleton = ({ className }: { className?: string }) => (
  <div className={joinClasses("note-card-skeleton", className)}>
    <UserItemSkeleton hideFollowButton />
    <Skeleton className="note-line-skeleton" />
    <Skeleton className="note-line-skeleton" />
  </div>
);
