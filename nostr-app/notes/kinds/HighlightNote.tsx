import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { Content } from "../content/Content.tsx";
import { useShownSlices } from "../content/useShownSlices.ts";
import { sliceForDrawing } from "../tokens/sliceNodes.ts";
import { HighlightSource } from "./HighlightSource.tsx";
import "./HighlightNote.css";

/** A passage that somebody has marked, with what they say about it and where it stands. */
export function HighlightNote({ event, className }: { event: NostrEvent; className?: string }) {
  const translated = useTranslatedEvent(event.id);
  const comment = getFirstTagValue(translated ?? event, "comment");
  const commentEvent = useMemo(
    () =>
      comment ? createFakeEvent({ content: comment, tags: event.tags, pubkey: event.pubkey }) : undefined,
    [comment, event],
  );
  const passage = translated?.content || event.content;
  const slices = useMemo(() => sliceForDrawing([{ type: "text", data: passage }]), [passage]);
  const { shownCount, endsInDots } = useShownSlices(slices.length);
  return (
    <div className={className}>
      {commentEvent && <Content event={commentEvent} className="highlight-comment" />}
      <blockquote className="highlight-passage" dir="auto">
        {slices
          .slice(0, shownCount)
          .flatMap((nodes) => nodes.map(({ data }) => data))
          .join("")}
        {endsInDots && "..."}
      </blockquote>
      <HighlightSource event={event} />
    </div>
  );
}
