import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, Suspense, useRef } from "react";
import { useComposer } from "../../providers/contexts/ComposerContext.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { SelectionHighlightPopover } from "../inline/SelectionHighlightPopover.tsx";
import { isMarkdownContent } from "../markdown/isMarkdownContent.ts";
import { PlainContent } from "./PlainContent.tsx";
import "./Content.css";

const MarkdownContent = lazyPage(
  async () => (await import("../markdown/MarkdownContent.tsx")).MarkdownContent,
);

interface ContentProps {
  event?: NostrEvent | undefined;
  /** For texts that belong to no event. */
  content?: string | undefined;
  className?: string | undefined;
  /** Loads media although the user wants none loaded. */
  mustLoadMedia?: boolean;
  /** Lets people select a passage and publish it as a highlight. */
  enableHighlight?: boolean;
}

/** What somebody wrote, with all that the text holds: pictures, films, quotes, people, links. */
export function Content(props: ContentProps) {
  const { event, content, className, mustLoadMedia = false, enableHighlight = false } = props;
  const translated = useTranslatedEvent(event?.id);
  const text = translated?.content || event?.content || content;
  if (!text?.trim()) return null;

  const body = isMarkdownContent(text) ? (
    <Suspense fallback={<div className="content-pending">{text.slice(0, PENDING_LENGTH)}</div>}>
      <MarkdownContent content={text} event={event} />
    </Suspense>
  ) : (
    <PlainContent text={text} event={event} mustLoadMedia={mustLoadMedia} />
  );
  const classes = joinClasses("content", className);
  if (!enableHighlight || !event)
    return (
      <div className={classes} dir="auto">
        {body}
      </div>
    );
  return (
    <HighlightableText event={event} className={classes}>
      {body}
    </HighlightableText>
  );
}

/** Enough to fill the place until the rest can be drawn. */
const PENDING_LENGTH = 1000;

interface HighlightableTextProps {
  event: NostrEvent;
  className: string;
  children: ReactNode;
}

function HighlightableText({ event, className, children }: HighlightableTextProps) {
  const container = useRef<HTMLDivElement>(null);
  const { openPostEditor } = useComposer();
  return (
    <div ref={container} className={className} dir="auto">
      {children}
      {openPostEditor && (
        <SelectionHighlightPopover
          containerRef={container}
          onHighlight={(highlightedText) => openPostEditor({ highlightedText, parentStuff: event })}
        />
      )}
    </div>
  );
}
