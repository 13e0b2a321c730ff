import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useTranslatedEvent } from "../../providers/hooks/useTranslatedEvent.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import {
  parseCommunityDefinition,
  parseFollowPack,
  parseGroupMetadata,
  parseLiveEvent,
  parseLongFormArticle,
  parseVideoEventMetadata,
} from "../../services/events/metadataReaders.ts";
import { getFirstTagValue, getTagValues } from "../../services/events/tags.ts";
import { getRelayUrlsFromTags } from "../../services/relays/relayUrls.ts";
import { simplifyUrl } from "../../services/util/urlTests.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { ContentPreviewText } from "./ContentPreviewText.tsx";

export interface EventPreviewProps {
  event: NostrEvent;
  className?: string | undefined;
}

interface LabelledPreviewProps {
  label: string;
  className: string | undefined;
  children?: ReactNode;
}

/** What kind of thing it is, and then the thing in its own words. */
function LabelledPreview({ label, className, children }: LabelledPreviewProps) {
  const t = useMessages();
  return (
    <span className={className} dir="auto">
      [{t(label)}] <i>{children}</i>
    </span>
  );
}

/** The text as it is read now, translated or not. */
function EventText({ event, className }: EventPreviewProps) {
  const translated = useTranslatedEvent(event.id);
  return (
    <ContentPreviewText
      content={translated?.content || event.content}
      emojiInfos={getEmojiInfosFromEmojiTags(event.tags)}
      className={className}
    />
  );
}

export const NormalContentPreview = EventText;

export const HighlightPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Highlight" className={className}>
    <EventText event={event} />
  </LabelledPreview>
);

export const PollPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Poll" className={className}>
    <EventText event={event} />
  </LabelledPreview>
);

export const ArticlePreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Article" className={className}>
    {parseLongFormArticle(event).title}
  </LabelledPreview>
);

export function VideoPreview({ event, className }: EventPreviewProps) {
  const { ADDRESSABLE_NORMAL_VIDEO, ADDRESSABLE_SHORT_VIDEO } = AdditionalKind;
  const isAddressable = event.kind === ADDRESSABLE_NORMAL_VIDEO || event.kind === ADDRESSABLE_SHORT_VIDEO;
  return (
    <LabelledPreview label="Media" className={className}>
      {(isAddressable && parseVideoEventMetadata(event).title) || event.content}
    </LabelledPreview>
  );
}

export const PicturePreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Image" className={className}>
    {event.content}
  </LabelledPreview>
);

export const GroupPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Group" className={className}>
    {parseGroupMetadata(event).name}
  </LabelledPreview>
);

export const CommunityPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Community" className={className}>
    {parseCommunityDefinition(event).name}
  </LabelledPreview>
);

export const LiveEventPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Live event" className={className}>
    {parseLiveEvent(event).title}
  </LabelledPreview>
);

export function EmojiPackPreview({ event, className }: EventPreviewProps) {
  const count = getTagValues(event, "emoji").length;
  return (
    <LabelledPreview label="Emoji Pack" className={className}>
      {getFirstTagValue(event, "title")}
      {count > 0 && ` (${count})`}
    </LabelledPreview>
  );
}

export const FollowPackPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Follow Pack" className={joinClasses("preview-line", className)}>
    {parseFollowPack(event).title}
  </LabelledPreview>
);

export const FavoriteRelaysPreview = ({ event, className }: EventPreviewProps) => (
  <LabelledPreview label="Favorite Relays" className={joinClasses("preview-line", className)}>
    {getRelayUrlsFromTags(event).map(simplifyUrl).join(", ")}
  </LabelledPreview>
);
