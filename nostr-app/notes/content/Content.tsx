import type { NostrEvent } from "nostr-tools/core";
import { type ReactNode, useRef } from "react";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { HighlightPopover } from "../inline/HighlightPopover.tsx";
import { isMarkdownContent } from "../markdown/isMarkdownContent.ts";
import { LazyMarkdown } from "./LazyMarkdown.tsx";
import { PlainContent } from "./PlainContent.tsx";
import "./Content.css";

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

  const plain = <PlainContent text={text} event={event} mustLoadMedia={mustLoadMedia} />;
  const body = isMarkdownContent(text) ? (
    <LazyMarkdown content={text} event={event} fallback={plain} />
  ) : (
    plain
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

interface HighlightableTextProps {
  event: NostrEvent;
  className: string;
  children: ReactNode;
}

function HighlightableText({ event, className, children }: HighlightableTextProps) {
  const container = useRef<HTMLDivElement>(null);
  return (
    <div ref={container} className={className} dir="auto">
      {children}
      <HighlightPopover event={event} containerRef={container} />
    </div>
  );
}
