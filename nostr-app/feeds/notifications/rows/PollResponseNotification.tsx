/*
 * Shows a vote in one of the user's own polls. The poll is the target, so a press opens the poll
 * and not the vote.
 */
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useFetchEvent } from "../../../providers/hooks/useFetchEvent.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { getPollId } from "../service/notificationReaders.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";

export function PollResponseNotification({ notification, Icon, isNew }: NotificationProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  // As long as no poll has been found the row draws nothing, and it appears once the poll arrives.
  const { event: poll } = useFetchEvent(getPollId(notification, pubkey));
  // Anybody can be tagged in a vote.
  if (!poll || poll.pubkey !== pubkey) return null;
  return (
    <NotificationRow
      icon={<Icon aria-hidden />}
      notification={notification}
      description={t("voted in your poll")}
      targetEvent={poll}
      isNew={isNew}
    />
  );
}
