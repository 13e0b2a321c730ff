import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NOTIFICATION_ICONS } from "../notificationIcons.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";

export function HighlightNotification({ notification, isNew }: NotificationProps) {
  const t = useMessages();
  return (
    <NotificationRow
      icon={<NOTIFICATION_ICONS.highlights aria-hidden />}
      notification={notification}
      description={t("highlighted your note")}
      targetEvent={notification}
      isNew={isNew}
    />
  );
}
