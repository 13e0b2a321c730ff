import type { mastodon } from "masto";

type Account = mastodon.v1.Account;

/** What both of a server's ways to list notifications have in common, as far as grouping reads it */
export interface NotificationItem {
  id?: string;
  type?: string;
  createdAt?: string | null;
  account?: Account;
  status?: mastodon.v1.Status | null;
  collection?: object | null;
}

/** A group as the server formed it, with its accounts and its post in place of their ids */
export interface NotificationGroup extends NotificationItem {
  groupKey?: string;
  notificationsCount?: number;
  mostRecentNotificationId?: string | number;
  latestPageNotificationAt?: string | null;
  statusId?: string | null;
  sampleAccounts?: readonly Account[];
  sampleAccountIds?: readonly string[];
}

/** Kinds of which several are told as one. */
export const GROUPABLE_NOTIFICATION_TYPES: readonly string[] = [
  "favourite",
  "reblog",
  "follow",
  "admin.sign_up",
];

const NEEDED: Record<string, readonly (keyof NotificationItem)[]> = {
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
export function filterNotifications<Item extends NotificationItem>(items: readonly Item[]): Item[] {
  return items.filter((item) => item.type && (NEEDED[item.type] ?? []).every((field) => item[field]));
}

const ABOUT_COLLECTIONS = ["added_to_collection", "collection_update"];

/** The same for groups; a post's quotes are told once. */
export function filterNotificationGroups<Group extends NotificationGroup>(groups: readonly Group[]): Group[] {
  const quoted = new Set<string>();
  return groups.filter(({ type, sampleAccounts, sampleAccountIds, collection, statusId }) => {
    if (!type) return false;
    if (ABOUT_COLLECTIONS.includes(type)) return Boolean((sampleAccounts ?? sampleAccountIds) && collection);
    if (type !== "quote" || !statusId) return true;
    const isNew = !quoted.has(statusId);
    quoted.add(statusId);
    return isNew;
  });
}
