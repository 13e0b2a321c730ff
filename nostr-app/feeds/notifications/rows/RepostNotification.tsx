/*
 * Shows a repost with the reposted note as its target, worded by whether the user wrote that note.
 */
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { useRepostTarget } from "../../../providers/hooks/useRepostTarget.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";

export function RepostNotification({ notification, Icon, isNew }: NotificationProps) {
  const t = useMessages();
  const { pubkey } = useNostr();
  // One that carries no note tells nothing that could be shown.
  const { targetEvent: target } = useRepostTarget(notification.content ? notification : undefined);
  // Without a target there is nothing to preview or open. The return stands after all hooks, so
  // their order stays the same when a target turns up later.
  if (!target) return null;
  return (
    <NotificationRow
      icon={<Icon aria-hidden />}
      notification={notification}
      description={t(target.pubkey === pubkey ? "reposted your note" : "reposted")}
      targetEvent={target}
      isNew={isNew}
    />
  );
}
