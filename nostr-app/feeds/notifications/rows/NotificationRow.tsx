/*
 * Lays out one notification in a compact or a detailed form, depending on the user's list style.
 * NotificationRow works out the unread state and what a press does, then hands its own props on to
 * the chosen layout. The components for the single types supply icon, description and target. Read
 * marks are kept in the notification context: a press writes one there, and the row asks there
 * whether it has been read.
 */
import type { LucideIcon } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { UserAvatar } from "../../../accounts/people/UserAvatar.tsx";
import { Username } from "../../../accounts/people/Username.tsx";
import { ContentPreview } from "../../../notes/contentPreview/ContentPreview.tsx";
import { ClickableCard } from "../../../notes/inline/ClickableCard.tsx";
import { Timestamp } from "../../../notes/inline/Timestamp.tsx";
import { ProfileOptions } from "../../../notes/people/ProfileOptions.tsx";
import { TrustScoreBadge } from "../../../notes/people/TrustScoreBadge.tsx";
import { NoteStats } from "../../../notes/statsBar/NoteStats.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import {
  useIsNotificationRead,
  useNotificationMarks,
} from "../../../providers/contexts/NotificationContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { NotificationListStyle } from "../../../services/constants/policies.ts";
import { getEventAuthor } from "../../../services/events/eventAuthor.ts";
import { toNote, toProfile } from "../../../services/links.ts";
import { useSecondaryPage } from "../../../ui/navigation/SecondaryPageContext.ts";
import "./NotificationRow.css";

interface NewNotification {
  notification: NostrEvent;
  /** It came after the user's last visit. */
  isNew?: boolean | undefined;
}

/** What the row of each type is made of. */
export interface NotificationProps extends NewNotification {
  /** Stands for the type. */
  Icon: LucideIcon;
}

/**
 * The compact layout ignores description and showStats, so nothing essential should be told by
 * these alone.
 */
interface NotificationRowProps extends NewNotification {
  icon: ReactNode;
  description: string;
  /**
   * Comes just before the preview in both layouts, for example the amount of a zap or the pill of
   * a parent note.
   */
  middle?: ReactNode;
  /** What it is about. */
  targetEvent?: NostrEvent | undefined;
  /** The page to open in place of the target's. */
  targetPath?: string;
  /**
   * Works only together with targetEvent, because the stats drawn are those of the target.
   */
  showStats?: boolean;
}

/** Somebody did something: who, what and when. A press opens what it is about. */
export function NotificationRow(props: NotificationRowProps) {
  const { notification, targetEvent, targetPath, isNew = false } = props;
  const { pubkey } = useNostr();
  const { push } = useSecondaryPage();
  const { markNotificationAsRead } = useNotificationMarks();
  const isRead = useIsNotificationRead(notification.id);
  const { notificationListStyle } = useUserPreferences();
  // Both parts are needed. An event from before the last visit is not unread even if no mark
  // exists for it, and a new one stops being unread as soon as it is marked.
  const isUnread = isNew && !isRead;
  const isCompact = notificationListStyle === NotificationListStyle.COMPACT;
  // Both layouts accept the same props, so either can stand here. They are separate component
  // types, so React mounts the content anew when the list style changes.
  const Content = isCompact ? CompactContent : DetailedContent;

  function handleClick() {
    // Marking comes before the choice of a page, so the row is marked even if there is nowhere to
    // go.
    markNotificationAsRead(notification.id);
    // The given path wins over the target: a zap previews the note but opens the receipt. With
    // neither of them the user's own profile opens, and without a pubkey no page does.
    if (targetPath) push(targetPath);
    else if (targetEvent) push(toNote(targetEvent));
    else if (pubkey) push(toProfile(pubkey));
  }
  return (
    <ClickableCard
      className="notification-row"
      data-compact={isCompact || undefined}
      data-unread={isUnread || undefined}
      onClick={handleClick}
    >
      <Content {...props} isUnread={isUnread} />
    </ClickableCard>
  );
}

interface ContentProps extends NotificationRowProps {
  isUnread: boolean;
}

/**
 * Shows the sender only once, as a picture where pictures load by themselves and otherwise as a
 * name. The trust badge hangs on the picture and goes away with it. The unread state has no
 * element here; it is visible only through the attribute that NotificationRow sets on the card.
 */
function CompactContent({ icon, notification, middle, targetEvent }: ContentProps) {
  const sender = getEventAuthor(notification);
  const { autoLoadProfilePicture } = useContentPolicy();
  return (
    <>
      {autoLoadProfilePicture && (
        <span className="notification-avatar">
          <UserAvatar userId={sender} size="small" />
          <TrustScoreBadge pubkey={sender} classNames={{ container: "notification-avatar-badge" }} />
        </span>
      )}
      <span className="notification-icon">{icon}</span>
      {!autoLoadProfilePicture && <Username userId={sender} className="notification-name" />}
      {middle}
      {targetEvent && <ContentPreview event={targetEvent} className="preview-line notification-preview" />}
      <Timestamp timestamp={notification.created_at} short className="notification-time" />
    </>
  );
}

/**
 * Shows picture, name and trust badge together, whatever the policy for pictures is here, and adds
 * the description, the options for the sender and the stats. An empty description leaves no
 * element behind, as with an answer that does not name the user.
 */
function DetailedContent(props: ContentProps) {
  const { icon, notification, description, middle, targetEvent, isUnread, showStats = false } = props;
  const sender = getEventAuthor(notification);
  const t = useMessages();
  // Needed for the button below, which is drawn only while the row is unread and lets the user
  // mark it without choosing a page.
  const { markNotificationAsRead } = useNotificationMarks();
  return (
    <>
      <span className="notification-icon">{icon}</span>
      <UserAvatar userId={sender} size="medium" />
      <div className="notification-body">
        <div className="notification-head">
          <div className="notification-title">
            <Username userId={sender} className="notification-name" /> <TrustScoreBadge pubkey={sender} />{" "}
            {description && <span className="notification-description">{description}</span>}
          </div>
          <div className="notification-end">
            {isUnread && (
              <button
                type="button"
                className="notification-unread"
                title={t("Mark as read")}
                aria-label={t("Mark as read")}
                onClick={() => markNotificationAsRead(notification.id)}
              />
            )}
            <ProfileOptions pubkey={sender} triggerStyle="note-options" />
          </div>
        </div>
        {middle}
        {targetEvent && <ContentPreview event={targetEvent} className="notification-preview" />}
        <Timestamp timestamp={notification.created_at} className="notification-time" />
        {showStats && targetEvent && <NoteStats stuff={targetEvent} className="notification-stats" />}
      </div>
    </>
  );
}
