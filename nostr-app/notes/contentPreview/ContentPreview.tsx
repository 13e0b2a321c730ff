import { Repeat2 } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import {
  CommunityDefinition,
  EncryptedDirectMessage,
  GenericRepost,
  Highlights,
  LiveEvent,
  LongFormArticle,
  Reaction,
  Repost,
  ShortTextNote,
  Zap,
} from "nostr-tools/kinds";
import type { ComponentType } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useRepostTarget } from "../../providers/hooks/useRepostTarget.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isMentioningMutedUsers } from "../../services/events/tags.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { EventErrorBoundary } from "./EventErrorBoundary.tsx";
import {
  ArticlePreview,
  CommunityPreview,
  EmojiPackPreview,
  type EventPreviewProps,
  FavoriteRelaysPreview,
  FollowPackPreview,
  GroupPreview,
  HighlightPreview,
  LiveEventPreview,
  NormalContentPreview,
  PicturePreview,
  PollPreview,
  VideoPreview,
} from "./kindPreviews.tsx";
import { ReactionPreview } from "./ReactionPreview.tsx";
import { ZapPreview } from "./ZapPreview.tsx";
import "./ContentPreview.css";

const EMOJI_PACK_KIND = 30030;

const PREVIEWS: Record<number, ComponentType<EventPreviewProps>> = {
  [ShortTextNote]: NormalContentPreview,
  [AdditionalKind.COMMENT]: NormalContentPreview,
  [AdditionalKind.VOICE]: NormalContentPreview,
  [AdditionalKind.VOICE_COMMENT]: NormalContentPreview,
  [AdditionalKind.RELAY_REVIEW]: NormalContentPreview,
  [Highlights]: HighlightPreview,
  [AdditionalKind.POLL]: PollPreview,
  [LongFormArticle]: ArticlePreview,
  [AdditionalKind.VIDEO]: VideoPreview,
  [AdditionalKind.SHORT_VIDEO]: VideoPreview,
  [AdditionalKind.ADDRESSABLE_NORMAL_VIDEO]: VideoPreview,
  [AdditionalKind.ADDRESSABLE_SHORT_VIDEO]: VideoPreview,
  [AdditionalKind.PICTURE]: PicturePreview,
  [AdditionalKind.GROUP_METADATA]: GroupPreview,
  [CommunityDefinition]: CommunityPreview,
  [LiveEvent]: LiveEventPreview,
  [EMOJI_PACK_KIND]: EmojiPackPreview,
  [AdditionalKind.FOLLOW_PACK]: FollowPackPreview,
  [AdditionalKind.FAVORITE_RELAYS]: FavoriteRelaysPreview,
  [Reaction]: ReactionPreview,
  [AdditionalKind.EXTERNAL_CONTENT_REACTION]: ReactionPreview,
  [Repost]: RepostPreview,
  [GenericRepost]: RepostPreview,
  [Zap]: ZapPreview,
};

interface ContentPreviewProps {
  event?: NostrEvent | undefined;
  className?: string | undefined;
  /** There is no event because no relay has answered. */
  isSilent?: boolean;
}

/** Any event in a line or two, without anything to press. */
export function ContentPreview(props: ContentPreviewProps) {
  return (
    <EventErrorBoundary event={props.event}>
      <VisiblePreview {...props} />
    </EventErrorBoundary>
  );
}

function VisiblePreview({ event, className, isSilent = false }: ContentPreviewProps) {
  const t = useMessages();
  const { mutePubkeySet, listPubkey } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const notice = (text: string) => <span className={className}>[{text}]</span>;

  if (!event) return notice(t(isSilent ? "Try again later or check your connection" : "Note not found"));
  if (mutePubkeySet.has(getEventAuthor(event))) return notice(t("This user has been muted"));
  const isOwn = event.pubkey === listPubkey;
  if (hideContentMentioningMutedUsers && !isOwn && isMentioningMutedUsers(event, mutePubkeySet))
    return notice(t("This note mentions a user you muted"));
  const Preview = PREVIEWS[event.kind];
  if (Preview) return <Preview event={event} className={className} />;
  return notice(
    event.kind === EncryptedDirectMessage
      ? t("Encrypted direct messages not supported")
      : t("Cannot handle event of kind k", { k: event.kind }),
  );
}

export function RepostPreview({ event, className }: EventPreviewProps) {
  const t = useMessages();
  const { targetEvent, isResolving, isSilent } = useRepostTarget(event);
  return (
    <span className={joinClasses("preview-row", className)}>
      <Repeat2 aria-hidden />
      <span>[{t("Repost")}]</span>
      {targetEvent ? (
        <ContentPreview event={targetEvent} className="preview-line" />
      ) : (
        <span>
          {isResolving ? "…" : t(isSilent ? "Try again later or check your connection" : "Note not found")}
        </span>
      )}
    </span>
  );
}
