/*
 * Draws the row for a highlight, where the highlight itself is the target, so the preview shows it
 * and a press opens it.
 */
import { type NotificationProps, NotificationRow } from "./NotificationRow.tsx";
import { useOwnNoteDescription } from "./useOwnNoteDescription.ts";

export function HighlightNotification({ notification, Icon, isNew }: NotificationProps) {
  const description = useOwnNoteDescription(notification, "highlighted your note");
  return (
    <NotificationRow
      icon={<Icon aria-hidden />}
      notification={notification}
      description={description}
      targetEvent={notification}
      isNew={isNew}
    />
  );
}
