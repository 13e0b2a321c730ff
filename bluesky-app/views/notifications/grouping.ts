import { NOTIFICATIONS_PAGE_SIZE } from "../../core/config.ts";
import { getNotificationKind, getRKey, isEmptyPost } from "../../core/dataHelpers.ts";
import { batch } from "../../core/utils.ts";
import type { Post } from "../../core/wire.ts";
import type { HydratedNotification } from "../../dataLayer/derived.ts";
import { getTimestampFromRkey } from "../../network/atproto.ts";

export interface NotificationGroup {
  /** The reason that the network gives, or "follow-back". */
  type: string;
  subject: HydratedNotification["reasonSubject"];
  /** The newest first; never empty. */
  notifications: [HydratedNotification, ...HydratedNotification[]];
}

/** The author followed the reader after the reader had followed them. */
function isFollowBackNotification({ reason, author, record }: HydratedNotification): boolean {
  const ownFollowUri = author.viewer?.following;
  if (reason !== "follow" || typeof ownFollowUri !== "string") return false;
  const followedAt = getTimestampFromRkey(getRKey({ uri: ownFollowUri }));
  const { createdAt } = (record ?? {}) as { createdAt?: string };
  return followedAt !== null && createdAt !== undefined && Date.parse(createdAt) * 1000 > followedAt;
}

function groupNotificationsForBatch(notifications: readonly HydratedNotification[]): NotificationGroup[] {
  const groups: NotificationGroup[] = [];
  for (const notification of notifications) {
    const type = isFollowBackNotification(notification) ? "follow-back" : notification.reason;
    const subject = notification.reasonSubject;
    const group = getNotificationKind(type).isGrouped
      ? groups.find((other) => other.type === type && other.subject === subject)
      : undefined;
    if (group) group.notifications.push(notification);
    else groups.push({ type, subject, notifications: [notification] });
  }
  return groups;
}

const isMissing = (post: Post | string | null | undefined) =>
  !post || typeof post === "string" || isEmptyPost(post);

/** Nothing is left to show of a reaction to a post that is gone, or of an answer that is. */
function shouldHideNotificationGroup({ type, subject, notifications: [first] }: NotificationGroup): boolean {
  const { getSubjectUri, ownPost } = getNotificationKind(type);
  if (getSubjectUri) return isMissing(first.subject);
  return ownPost !== undefined && isMissing(ownPost === "answer" ? first.post : subject);
}

/** One row for everybody who did the same with the same thing, page by page; null while nothing is loaded. */
export function groupNotificationsByType(
  notifications: readonly HydratedNotification[] | null,
): NotificationGroup[] | null {
  if (!notifications) return null;
  return batch(notifications, NOTIFICATIONS_PAGE_SIZE)
    .flatMap(groupNotificationsForBatch)
    .filter((group) => !shouldHideNotificationGroup(group));
}
