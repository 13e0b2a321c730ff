import type { ComponentChildren } from "preact";
import { DeckHead, type DeckHeadProps } from "../timeline/DeckHead.tsx";
import "../timeline/Timeline.css";
import "./PlainPage.css";

export interface PlainPageProps {
  id: string;
  title: ComponentChildren;
  headerStart?: DeckHeadProps["start"];
  /** What stands at the end of the header */
  headerEnd?: ComponentChildren;
  isLoading?: boolean;
  children: ComponentChildren;
}

/** A page with a header and no timeline: lists, filters, scheduled posts. */
export const PlainPage = ({ id, title, headerStart, headerEnd, isLoading, children }: PlainPageProps) => (
  <div id={id} class="deck-container" tabIndex={-1}>
    <div class="timeline-deck deck">
      <DeckHead
        title={<h1 dir="auto">{title}</h1>}
        start={headerStart}
        end={headerEnd}
        isLoading={isLoading}
      />
      {children}
    </div>
  </div>
);
