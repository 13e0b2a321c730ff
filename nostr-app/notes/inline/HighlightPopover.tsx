import type { NostrEvent } from "nostr-tools/core";
import type { RefObject } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { SelectionHighlightPopover } from "./SelectionHighlightPopover.tsx";

interface HighlightPopoverProps {
  event: NostrEvent;
  containerRef: RefObject<HTMLElement | null>;
}

/** Lets people select a passage of an event's text and publish it as a highlight. */
export function HighlightPopover({ event, containerRef }: HighlightPopoverProps) {
  const { openPostEditor } = useComposer();
  const isTranslated = useTranslatedEvent(event.id) !== null;
  if (!openPostEditor) return null;
  const handleHighlight = (highlightedText: string) =>
    openPostEditor({ highlightedText, parentStuff: event });
  return (
    <SelectionHighlightPopover
      // What was selected in one of the two is not in the other.
      key={String(isTranslated)}
      containerRef={containerRef}
      // A machine's words would stand there as the author's.
      onHighlight={isTranslated ? undefined : handleHighlight}
    />
  );
}
