import { ExternalLink as LinkIcon } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { type ComponentProps, useMemo, useRef } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { parseLongFormArticle } from "../../services/events/metadataReaders.ts";
import { shortenText } from "../../services/util/shortenText.ts";
import { toHttpUrl } from "../../services/util/urlTests.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { HighlightPopover } from "../inline/HighlightPopover.tsx";
import { Timestamp } from "../inline/Timestamp.tsx";
import { EmbeddedNostrReference } from "../markdown/EmbeddedNostrReference.tsx";
import { estimateReadingMinutes } from "../markdown/estimateReadingMinutes.ts";
import { getCodePath } from "../markdown/getCodePath.ts";
import { MarkdownDocument } from "../markdown/MarkdownDocument.tsx";
import { ImageWithLightbox } from "../media/pictures/ImageWithLightbox.tsx";
import { TopicLinks } from "./TopicLinks.tsx";
import "./LongFormArticle.css";

function ArticleLink({ href, children }: ComponentProps<"a">) {
  if (!href) return children;
  const path = getCodePath(href);
  if (path)
    return (
      <SecondaryPageLink to={path} className="inline-link">
        {children}
      </SecondaryPageLink>
    );
  const url = toHttpUrl(href);
  if (!url) return children;
  return (
    <a href={url} target="_blank" rel="noreferrer noopener" className="inline-link article-link">
      {children}
      <LinkIcon aria-hidden />
    </a>
  );
}

const createComponents = (pubkey: string) => ({
  nostr: EmbeddedNostrReference,
  a: ArticleLink,
  img: ({ src = "", alt = "" }: ComponentProps<"img">) => (
    <ImageWithLightbox image={{ url: String(src), alt, pubkey }} />
  ),
});

/** To which the picture is cut, whatever its own is. */
const COVER_SHAPE = { width: 3, height: 1 };

/** Characters. Only what is no title, or no summary, is longer. */
const MAX_TITLE_LENGTH = 1000;
const MAX_SUMMARY_LENGTH = 5000;

interface LongFormArticleProps {
  event: NostrEvent;
  className?: string;
}

/** An article from its title to its end. */
export function LongFormArticle({ event, className }: LongFormArticleProps) {
  const t = useMessages();
  const container = useRef<HTMLDivElement>(null);
  const shown = useTranslatedEvent(event.id) ?? event;
  const { title, summary, image, tags } = useMemo(() => parseLongFormArticle(shown), [shown]);
  const minutes = useMemo(() => estimateReadingMinutes(shown.content), [shown]);
  const components = useMemo(() => createComponents(event.pubkey), [event.pubkey]);
  return (
    <div ref={container} className={joinClasses("long-article", className)}>
      <h1 dir="auto">{shortenText(title, MAX_TITLE_LENGTH)}</h1>
      <p className="article-facts">
        {t("{{count}} min read", { count: minutes })} · {t("Last edited")}:{" "}
        <Timestamp timestamp={event.created_at} />
      </p>
      {summary && (
        <blockquote className="article-summary" dir="auto">
          {shortenText(summary, MAX_SUMMARY_LENGTH)}
        </blockquote>
      )}
      {image && (
        <ImageWithLightbox
          image={{ url: image, pubkey: event.pubkey, dim: COVER_SHAPE }}
          className="article-cover"
        />
      )}
      <div dir="auto">
        <MarkdownDocument text={shown.content} components={components} />
      </div>
      <TopicLinks topics={tags} />
      <HighlightPopover event={event} containerRef={container} />
    </div>
  );
}
