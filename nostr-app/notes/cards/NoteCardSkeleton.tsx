import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./NoteCardSkeleton.css";

/** Stands in the place of a note that is still to come. */
export const NoteCardSkeleton = () => (
  <div className="note-card-skeleton">
    <UserItemSkeleton />
    <Skeleton className="note-line-skeleton" />
    <Skeleton className="note-line-skeleton" />
  </div>
);
