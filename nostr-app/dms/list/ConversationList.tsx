import { CloudOff, Inbox, MessagesSquare } from "lucide-react";
import { useState } from "react";
import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { DmConversation } from "../../services/database/records.ts";
import { isMobileDevice } from "../../services/util/device.ts";
import { Notice } from "../setup/Notice.tsx";
import { ContextMenuConversationItem } from "./ContextMenuConversationItem.tsx";
import { SwipeableConversationItem } from "./SwipeableConversationItem.tsx";
import "./ConversationList.css";

export type ConversationTab = "messages" | "requests";

export interface ConversationItemProps {
  conversation: DmConversation;
  onClick: () => void;
  onDelete: () => void;
  /** Hears false while the finger moves the row sideways. */
  onSwipeStateChange?: (isPullable: boolean) => void;
}

interface ConversationListProps {
  conversations: DmConversation[];
  tab: ConversationTab;
  /** An empty list doesn't mean that there is nothing. */
  isUnanswered: boolean;
  onConversationClick: (conversation: DmConversation) => void;
  onDelete: (conversation: DmConversation) => void;
  onSwipeStateChange: (isPullable: boolean) => void;
}

export function ConversationList(props: ConversationListProps) {
  const { conversations, tab, isUnanswered, onConversationClick, onDelete, onSwipeStateChange } = props;
  const t = useMessages();
  const [ConversationItem] = useState(() =>
    isMobileDevice() ? SwipeableConversationItem : ContextMenuConversationItem,
  );
  if (conversations.length === 0 && isUnanswered) {
    return (
      <Notice
        icon={<CloudOff />}
        title={t("No relay answered")}
        text={t("Try again later or check your connection")}
      />
    );
  }
  if (conversations.length === 0) {
    return tab === "messages" ? (
      <Notice
        icon={<MessagesSquare />}
        title={t("No conversations yet")}
        text={t("Start a conversation by visiting someone's profile and clicking the message button.")}
      />
    ) : (
      <Notice
        icon={<Inbox />}
        title={t("No message requests")}
        text={t("Messages from people you haven't replied to will appear here.")}
      />
    );
  }
  return (
    <ul className="conversation-list">
      {conversations.map((conversation) => (
        <li key={conversation.key}>
          <ConversationItem
            conversation={conversation}
            onClick={() => onConversationClick(conversation)}
            onDelete={() => onDelete(conversation)}
            onSwipeStateChange={onSwipeStateChange}
          />
        </li>
      ))}
    </ul>
  );
}

export function ConversationSkeletons() {
  return (
    <div className="conversation-skeletons" aria-busy>
      {Array.from({ length: 6 }, (_, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <UserItemSkeleton key={position} hideFollowButton />
      ))}
    </div>
  );
}
