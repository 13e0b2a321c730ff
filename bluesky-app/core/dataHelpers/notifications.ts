import type { NotificationView } from "../wire.ts";

interface NotificationRecord {
  subject?: { uri?: string };
  reply?: { parent?: { uri?: string }; root?: { uri?: string } };
}

function getPostUris({ reason, reasonSubject, uri, record }: NotificationView): (string | undefined)[] {
  const { subject, reply } = (record ?? {}) as NotificationRecord;
  switch (reason) {
    case "like":
    case "repost":
      return [reasonSubject];
    case "reply":
    case "mention":
    case "quote":
      return [uri, reasonSubject, reply?.parent?.uri, reply?.root?.uri];
    case "subscribed-post":
      return [uri];
    case "like-via-repost":
    case "repost-via-repost":
      // The post itself stays reachable when the repost that led to it is deleted.
      return [subject?.uri];
    default:
      return [];
  }
}

/** The posts to load with a page of notifications. */
export function getPostUrisFromNotifications(notifications: readonly NotificationView[]): string[] {
  return [...new Set(notifications.flatMap(getPostUris))].filter((uri) => uri !== undefined);
}
