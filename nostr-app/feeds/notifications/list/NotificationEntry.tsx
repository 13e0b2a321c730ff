import type { NostrEvent } from "nostr-tools/core";
import { memo } from "react";
import { EventErrorBoundary } from "../../../notes/contentPreview/EventErrorBoundary.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../../providers/hooks/useLookup.ts";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { isMentioningMutedUsers } from "../../../services/events/tags.ts";
import { useHideIndirectNotifications } from "../HideIndirectNotificationsContext.ts";
import { notificationTypes } from "../notificationTypes.ts";
import { getNotificationType, isDirectNotification } from "../service/notificationKinds.ts";

interface NotificationEntryProps {
  notification: NostrEvent;
  isNew?: boolean | undefined;
}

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
}: NotificationEntryProps) {
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const isHidden = useIsHidden(notification);
  const { pubkey } = useNostr();
  const type = getNotificationType(notification, pubkey);
  // The list has tested it before; somebody muted just now goes at once.
  const isUnwanted =
    mutePubkeySet.has(getEventAuthor(notification)) ||
    (hideContentMentioningMutedUsers && isMentioningMutedUsers(notification, mutePubkeySet));
  if (!type || isUnwanted || isHidden) return null;
  const { Row, Icon } = notificationTypes[type];
  return (
    <EventErrorBoundary event={notification}>
      <Row notification={notification} Icon={Icon} {...props} />
    </EventErrorBoundary>
  );
});
