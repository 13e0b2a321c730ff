/*
 * Draws a placeholder in the same two layouts as a real row. It shares the row's style sheet and
 * class names, so a change to those affects both.
 */
import { AvatarSkeleton } from "../../../accounts/people/AvatarSkeleton.tsx";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { NotificationListStyle } from "../../../services/constants/policies.ts";
import { Skeleton } from "../../../ui/Skeleton.tsx";
import "./NotificationRow.css";

/** Stands where a row is still to come. */
export function NotificationRowSkeleton() {
  const { notificationListStyle } = useUserPreferences();
  // React writes the bare data-compact attribute as "true", the same value that NotificationRow
  // produces, so the same selectors match.
  if (notificationListStyle === NotificationListStyle.COMPACT)
    return (
      <div className="notification-row" data-compact>
        <AvatarSkeleton size="small" />
        <Skeleton className="notification-skeleton-bar" />
      </div>
    );
  return (
    <div className="notification-row">
      <Skeleton className="notification-icon" />
      <AvatarSkeleton size="medium" />
      <div className="notification-skeleton-lines">
        <Skeleton />
        <Skeleton />
        <Skeleton />
      </div>
    </div>
  );
}
