import { NOTIFICATION_ICONS } from "../notificationIcons.ts";
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";
import { useOwnNoteDescription } from "./useOwnNoteDescription.ts";

export function HighlightNotification({ notification, isNew }: NotificationProps) {
  const description = useOwnNoteDescription(notification, "highlighted your note");
  return (
    <NotificationRow
      icon={<NOTIFICATION_ICONS.highlights aria-hidden />}
      notification={notification}
      description={description}
      targetEvent={notification}
      isNew={isNew}
    />
  );
}
