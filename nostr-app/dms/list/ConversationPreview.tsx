import { CircleAlert, TriangleAlert } from "lucide-react";
import { useSyncExternalStore } from "react";
import { SimpleUserAvatar } from "../../accounts/people/SimpleUserAvatar.tsx";
import { SimpleUsername } from "../../accounts/people/SimpleUsername.tsx";
import { UserAvatar } from "../../accounts/people/UserAvatar.tsx";
import { Username } from "../../accounts/people/Username.tsx";
import { ContentPreviewText } from "../../notes/contentPreview/ContentPreviewText.tsx";
import { EventErrorBoundary } from "../../notes/contentPreview/EventErrorBoundary.tsx";
import { Timestamp } from "../../notes/inline/Timestamp.tsx";
import { useFetchProfile } from "../../providers/hooks/useFetchProfile.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmConversation } from "../../services/database/records.ts";
import { getEmojiInfosFromEmojiTags } from "../../services/events/emojis.ts";
import { supportsHover } from "../../services/util/device.ts";
import { getFilePreviewContent } from "../engine/messageRecords.ts";
import { dmService } from "../services.ts";
import "./ConversationPreview.css";

const MAX_COUNT = 99;

interface ConversationPreviewProps {
  conversation: DmConversation;
  onClick: () => void;
}

/** A row of the list: with whom, when, and the last words. Name and picture lead to the profile where one can point. */
export function ConversationPreview({ conversation, onClick }: ConversationPreviewProps) {
  const { pubkey, lastMessageAt, lastMessageRumor, unreadCount } = conversation;
  const t = useMessages();
  const { profile } = useFetchProfile(pubkey);
  const sendingStatus = useSyncExternalStore(
    dmService.onSendingStatusChanged,
    () => lastMessageRumor && dmService.getSendingStatus(lastMessageRumor.id),
  );
  const [Avatar, Name] = supportsHover() ? [UserAvatar, Username] : [SimpleUserAvatar, SimpleUsername];
  return (
    <div className="conversation-preview" data-unread={unreadCount > 0 || undefined}>
      <button type="button" aria-label={profile?.username ?? pubkey} onClick={onClick} />
      <Avatar userId={pubkey} size="semiBig" />
      <div className="conversation-preview-text">
        <div>
          <Name userId={pubkey} className="conversation-preview-name" />
          {lastMessageAt > 0 && <Timestamp timestamp={lastMessageAt} short />}
        </div>
        <div>
          {conversation.isLastUnproven && (
            <TriangleAlert
              className="conversation-preview-warning"
              role="img"
              aria-label={t("Sender could not be verified")}
            />
          )}
          {sendingStatus === "failed" && (
            <CircleAlert
              className="conversation-preview-warning"
              data-unsent
              role="img"
              aria-label={t("Failed to send message")}
            />
          )}
          <EventErrorBoundary event={conversation.lastMessageRumor}>
            <LastWords conversation={conversation} />
          </EventErrorBoundary>
          {unreadCount > 0 && <b>{unreadCount > MAX_COUNT ? `${MAX_COUNT}+` : unreadCount}</b>}
        </div>
      </div>
    </div>
  );
}

function LastWords({ conversation: { lastMessageRumor } }: { conversation: DmConversation }) {
  const className = "conversation-preview-words";
  if (!lastMessageRumor) return <span className={className} />;
  const { kind, content, tags } = lastMessageRumor;
  if (kind === AdditionalKind.RUMOR_FILE) {
    return <span className={className}>{getFilePreviewContent(tags)}</span>;
  }
  return (
    <ContentPreviewText
      className={className}
      content={content}
      emojiInfos={getEmojiInfosFromEmojiTags(tags)}
    />
  );
}
