import type { NostrEvent } from "nostr-tools/core";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { parseLongFormArticle } from "../../services/events/metadataReaders.ts";
import { KindCard, KindCardSummary } from "./KindCard.tsx";
import { TopicLinks } from "./TopicLinks.tsx";

interface LongFormArticlePreviewProps {
  event: NostrEvent;
  className?: string;
}

/** What an article is about; its own page has the text. */
export function LongFormArticlePreview({ event, className }: LongFormArticlePreviewProps) {
  const translated = useTranslatedEvent(event.id);
  const { title, summary, image, tags } = parseLongFormArticle(translated ?? event);
  return (
    <KindCard
      title={title}
      image={image ? { url: image, pubkey: event.pubkey } : undefined}
      className={className}
    >
      <KindCardSummary text={summary} />
      <TopicLinks topics={tags} />
    </KindCard>
  );
}
