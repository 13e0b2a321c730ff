import type { NostrEvent } from "nostr-tools/core";
import { GenericRepost, Highlights, Reaction, Repost, ShortTextNote, Zap } from "nostr-tools/kinds";
import { type ComponentType, memo } from "react";
import { EventErrorBoundary } from "../../../notes/contentPreview/EventErrorBoundary.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { isMentioningMutedUsers } from "../../../services/events/tags.ts";
import { useHideIndirectNotifications } from "../HideIndirectNotificationsContext.ts";
import { HighlightNotification } from "../rows/HighlightNotification.tsx";
import { isDirectNotification } from "../rows/isDirectNotification.ts";
import { MentionNotification } from "../rows/MentionNotification.tsx";
import type { NotificationProps } from "../rows/NotificationRow.tsx";
import { PollResponseNotification } from "../rows/PollResponseNotification.tsx";
import { ReactionNotification } from "../rows/ReactionNotification.tsx";
import { RepostNotification } from "../rows/RepostNotification.tsx";
import { ZapNotification } from "../rows/ZapNotification.tsx";

const ROWS: Record<number, ComponentType<NotificationProps>> = {
  [Reaction]: ReactionNotification,
  [ShortTextNote]: MentionNotification,
  [AdditionalKind.COMMENT]: MentionNotification,
  [AdditionalKind.VOICE_COMMENT]: MentionNotification,
  [AdditionalKind.POLL]: MentionNotification,
  [Repost]: RepostNotification,
  [GenericRepost]: RepostNotification,
  [Zap]: ZapNotification,
  [AdditionalKind.POLL_RESPONSE]: PollResponseNotification,
  [Highlights]: HighlightNotification,
};

/** With "Hide indirect" a row doesn't show before it is known to be none of those. */
function useIsHidden(notification: NostrEvent): boolean {
  const { pubkey } = useNostr();
  const { hideIndirect } = useHideIndirectNotifications();
  const { value: isDirect = false } = useLookup(
    hideIndirect ? notification : undefined,
    async () => pubkey !== null && isDirectNotification(notification, pubkey),
    Boolean,
  );
  return hideIndirect && !isDirect;
}

/** The row for something that the user was told; nothing where there is nothing to show. */
export const NotificationEntry = memo(function NotificationEntry({
  notification,
  ...props
}: NotificationProps) {
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const isHidden = useIsHidden(notification);
  const Row = ROWS[notification.kind];
  // The list has tested it before; somebody muted just now goes at once.
  const isUnwanted =
    mutePubkeySet.has(getEventAuthor(notification)) ||
    (hideContentMentioningMutedUsers && isMentioningMutedUsers(notification, mutePubkeySet));
  if (!Row || isUnwanted || isHidden) return null;
  return (
    <EventErrorBoundary event={notification}>
      <Row notification={notification} {...props} />
    </EventErrorBoundary>
  );
});
