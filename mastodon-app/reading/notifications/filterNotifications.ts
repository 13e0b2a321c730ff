import type { mastodon } from "masto";
import type { CardCollection } from "../../core/kit/collections/CollectionCard.tsx";

type Account = mastodon.v1.Account;

/** What both of a server's ways to list notifications have in common, as far as grouping reads it */
export interface ServerNotification {
  id?: string;
  type?: string;
  createdAt?: string | null;
  account?: Account;
  status?: mastodon.v1.Status | null;
  collection?: CardCollection | null;
  report?: { targetAccount?: Account | null } | null;
  /** Why connections were lost */
  event?: SeveranceEvent | null;
  moderationWarning?: { id?: string; action?: string } | null;
  annualReport?: { year?: string | number } | null;
  /** Of a reaction: the emoji itself, or its shortcode */
  emoji?: string | null;
  emojiUrl?: string | null;
  /** HTML for clients that don't know the type */
  fallback?: { title?: string | null; summary?: string | null; details?: string | null } | null;
}

export interface SeveranceEvent {
  type?: string;
  targetName?: string;
  followersCount?: number;
  followingCount?: number;
}

/** A group as the server formed it, with its accounts and its post in place of their ids */
export interface NotificationGroup extends ServerNotification {
  groupKey?: string;
  notificationsCount?: number;
  mostRecentNotificationId?: string | number;
  latestPageNotificationAt?: string | null;
  statusId?: string | null;
  /** Of an account that the page lacks only the place is left. */
  sampleAccounts?: readonly (Account | undefined)[];
  sampleAccountIds?: readonly string[];
}

/** Kinds that the client has words for */
export const SUPPORTED_NOTIFICATION_TYPES = [
  "mention",
  "status",
  "reblog",
  "follow",
  "follow_request",
  "favourite",
  "poll",
  "update",
  "admin.sign_up",
  "admin.report",
  "severed_relationships",
  "moderation_warning",
  "quote",
  "quoted_update",
  "added_to_collection",
  "collection_update",
] as const;

/** Kinds of which several are told as one. */
export const GROUPABLE_NOTIFICATION_TYPES: readonly string[] = [
  "favourite",
  "reblog",
  "follow",
  "admin.sign_up",
];

export const isGroupableNotificationType = (type: string | undefined) =>
  type !== undefined && GROUPABLE_NOTIFICATION_TYPES.includes(type);

const NEEDED: Record<string, readonly (keyof ServerNotification)[]> = {
  mention: ["account", "status"],
  quote: ["account", "status"],
  status: ["account", "status"],
  reblog: ["account", "status"],
  favourite: ["account", "status"],
  follow: ["account"],
  follow_request: ["account"],
  poll: ["status"],
  update: ["status"],
  added_to_collection: ["account", "collection"],
  collection_update: ["account", "collection"],
};

/** Leaves out notifications that lack what their line would show. */
export function filterNotifications<Item extends ServerNotification>(items: readonly Item[]): Item[] {
  return items.filter((item) => item.type && (NEEDED[item.type] ?? []).every((field) => item[field]));
}

const ABOUT_COLLECTIONS = ["added_to_collection", "collection_update"];

/** The same for groups; a post's quotes are told once. */
export function filterNotificationGroups<Group extends NotificationGroup>(groups: readonly Group[]): Group[] {
  const quoted = new Set<string>();
  return groups.filter(({ type, sampleAccounts, sampleAccountIds, collection, status, statusId }) => {
    if (!type) return false;
    if (type === "favourite" || type === "reblog") return Boolean(status);
    if (ABOUT_COLLECTIONS.includes(type)) return Boolean((sampleAccounts ?? sampleAccountIds) && collection);
    if (type !== "quote" || !statusId) return true;
    const isNew = !quoted.has(statusId);
    quoted.add(statusId);
    return isNew;
  });
}
