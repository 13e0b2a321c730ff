import type { NotificationView } from "../wire.ts";

interface NotificationRecord {
  subject?: { uri?: string };
  reply?: { parent?: { uri?: string }; root?: { uri?: string } };
}

/** What a kind of notification counts and asks for. What it shows stands with the notifications' rows. */
export interface NotificationKind {
  /** Everybody who did this with the same thing shares a row. */
  isGrouped?: boolean;
  /** The post that somebody reacted to. */
  getSubjectUri?: (notification: NotificationView) => string | undefined;
  /** The notification is itself a post: one that answers or names the reader, or one that was waited for. */
  ownPost?: "answer" | "news";
}

const getRecord = ({ record }: NotificationView): NotificationRecord => record ?? {};

const reaction: NotificationKind = { isGrouped: true, getSubjectUri: ({ reasonSubject }) => reasonSubject };
/** The post itself stays reachable when the repost that led to it is deleted. */
const reactionToRepost: NotificationKind = {
  isGrouped: true,
  getSubjectUri: (notification) => getRecord(notification).subject?.uri,
};

/** By the network's reason, and by those that the client tells apart itself. */
const KINDS: Readonly<Record<string, NotificationKind>> = {
  like: reaction,
  repost: reaction,
  "like-via-repost": reactionToRepost,
  "repost-via-repost": reactionToRepost,
  reply: { ownPost: "answer" },
  mention: { ownPost: "answer" },
  quote: { ownPost: "answer" },
  "subscribed-post": { ownPost: "news" },
  follow: { isGrouped: true },
  "feedgen-like": { isGrouped: true },
  "starterpack-joined": { isGrouped: true },
  verified: { isGrouped: true },
  unverified: { isGrouped: true },
};

/** Of one that is new to the client nothing is known. */
export function getNotificationKind(reason: string): NotificationKind {
  return (Object.hasOwn(KINDS, reason) && KINDS[reason]) || {};
}

function getPostUris(notification: NotificationView): (string | undefined)[] {
  const { reason, reasonSubject, uri } = notification;
  const { getSubjectUri, ownPost } = getNotificationKind(reason);
  if (getSubjectUri) return [getSubjectUri(notification)];
  if (!ownPost) return [];
  const { reply } = getRecord(notification);
  return ownPost === "answer" ? [uri, reasonSubject, reply?.parent?.uri, reply?.root?.uri] : [uri];
}

/** The posts to load with a page of notifications. */
export function getPostUrisFromNotifications(notifications: readonly NotificationView[]): string[] {
  return [...new Set(notifications.flatMap(getPostUris))].filter((uri) => uri !== undefined);
}
