import { Direction } from "radix-ui";
import type { Ref } from "react";
import { joinClasses } from "../../ui/joinClasses.ts";
import { NoteCardSkeleton } from "./NoteCardSkeleton.tsx";
import "./EmbeddedNote.css";

interface EmbeddedNoteSkeletonProps {
  ref?: Ref<HTMLDivElement>;
  className?: string | undefined;
}

/** Stands in the place of a quoted note that is still to come. */
export const EmbeddedNoteSkeleton = ({ ref, className }: EmbeddedNoteSkeletonProps) => (
  <div
    ref={ref}
    className={joinClasses("embedded-note", className)}
    dir={Direction.useDirection()}
    data-clickable-card
  >
    <NoteCardSkeleton className="embedded-note-skeleton" />
  </div>
);
