import type { mastodon } from "masto";
import {
  filterNotificationGroups,
  filterNotifications,
  isGroupableNotificationType,
  type NotificationGroup,
  type ServerNotification,
} from "./filterNotifications.ts";

export type TypedAccount = mastodon.v1.Account & { _types?: string[] };

/** One line of the notifications page: one notification, or many that belong together. */
export interface DisplayGroup extends NotificationGroup {
  /** Everybody in it, with what they did */
  _accounts?: TypedAccount[];
  _ids?: string;
  /** The posts, where one person liked or boosted several */
  _statuses?: (mastodon.v1.Status | null | undefined)[];
  _groupKeys?: string[];
  _notificationsCount?: number[];
  _sampleAccountsCount?: number[];
}

const LIKE_OR_BOOST = "favourite+reblog";
const ABOUT_POSTS = ["favourite", "reblog", LIKE_OR_BOOST];
const TALK = ["mention", "quote"];

const getDay = (time: string | null | undefined) => (time ? new Date(time).toDateString() : "");
const joinTypes = (types: readonly string[]) => [...new Set(types)].sort().reverse();

/** Adds accounts to those that are there; who is there already did one thing more. */
function addAccounts(
  present: readonly TypedAccount[],
  accounts: readonly mastodon.v1.Account[],
  type: string,
): TypedAccount[] {
  const merged = [...present];
  for (const account of accounts) {
    const index = merged.findIndex(({ id }) => id === account.id);
    const known = merged[index];
    if (known) merged[index] = { ...known, _types: joinTypes([...(known._types ?? []), type]) };
    else merged.push({ ...account, _types: [type] });
  }
  return merged;
}

/** One person's likes or boosts of several posts in a day become one line with those posts. */
function mergeByAccount(groups: readonly DisplayGroup[], types: readonly string[]): DisplayGroup[] {
  const byKey = new Map<string, DisplayGroup>();
  return groups.flatMap((group) => {
    const { type = "", createdAt, id, status, groupKey, _groupKeys } = group;
    const accounts = group._accounts ?? group.sampleAccounts ?? [];
    const [account] = accounts;
    if (!types.includes(type) || accounts.length !== 1 || !account) return [group];
    const key = [account.id, type, getDay(createdAt)].join("-");
    const keys = _groupKeys ?? (groupKey ? [groupKey] : []);
    const first = byKey.get(key);
    if (!first) {
      const started = { ...group, _ids: group._ids ?? id, _statuses: [status], _groupKeys: keys };
      byKey.set(key, started);
      return [started];
    }
    first._statuses?.push(status);
    first._ids = `${first._ids}-${group._ids ?? id}`;
    first._groupKeys?.push(...keys);
    return [];
  });
}

/** Merges the groups of one page that the server kept apart. */
export function regroupServerNotifications(page: readonly NotificationGroup[]): DisplayGroup[] {
  const byKey = new Map<string, DisplayGroup>();
  const merged: DisplayGroup[] = [];
  for (const group of filterNotificationGroups(page)) {
    const sample = (group.sampleAccounts ?? []).filter((account) => account !== undefined);
    const item: DisplayGroup = {
      id: String(group.mostRecentNotificationId),
      createdAt: group.latestPageNotificationAt,
      account: sample[0],
      ...group,
      sampleAccounts: sample,
    };
    const { type = "", status, groupKey, notificationsCount = 0 } = item;
    if (!isGroupableNotificationType(type)) {
      const partner =
        TALK.includes(type) &&
        status &&
        merged.find(
          (other) => other.status?.id === status.id && other.type !== type && TALK.includes(other.type ?? ""),
        );
      if (partner) partner.type = "mention+quote";
      else merged.push(item);
      continue;
    }
    // The server knows of more people than it names.
    const isRemote = sample.length > 0 && notificationsCount > sample.length;
    const mergeType = !isRemote && ABOUT_POSTS.includes(type) ? LIKE_OR_BOOST : type;
    const key = [status?.id, mergeType, getDay(item.createdAt)].join("-");
    const first = byKey.get(key);
    if (!first) {
      const accounts = addAccounts([], sample, type);
      const started: DisplayGroup = {
        ...item,
        type: mergeType,
        sampleAccounts: accounts,
        _accounts: accounts,
        _groupKeys: groupKey ? [groupKey] : [],
        _notificationsCount: [notificationsCount],
        _sampleAccountsCount: [sample.length],
      };
      byKey.set(key, started);
      merged.push(started);
      continue;
    }
    const before = first._accounts ?? [];
    const accounts = addAccounts(before, sample, type);
    const count = first.notificationsCount ?? 0;
    const repeated = before.length + sample.length - accounts.length;
    first.notificationsCount =
      mergeType === LIKE_OR_BOOST
        ? Math.min(count, notificationsCount)
        : count + notificationsCount - repeated;
    first._accounts = accounts;
    first.sampleAccounts = accounts;
    first._notificationsCount?.push(notificationsCount);
    first._sampleAccountsCount?.push(sample.length);
    if (groupKey) first._groupKeys?.push(groupKey);
  }
  return mergeByAccount(merged, ABOUT_POSTS);
}

/** Groups the notifications of one page, for servers that don't. */
export function groupNotifications(page: readonly ServerNotification[]): DisplayGroup[] {
  const byKey = new Map<string, DisplayGroup>();
  const merged = filterNotifications(page).flatMap((item): DisplayGroup[] => {
    const { type = "", status, createdAt, account, id } = item;
    if (!isGroupableNotificationType(type)) return [item];
    const mergeType = ABOUT_POSTS.includes(type) ? LIKE_OR_BOOST : type;
    const key = [status?.id, mergeType, getDay(createdAt)].join("-");
    const first = byKey.get(key);
    const accounts = account ? [account] : [];
    if (first?.account) {
      first._accounts = addAccounts(first._accounts ?? [], accounts, type);
      first._ids = `${first._ids}-${id}`;
      return [];
    }
    const started = { ...item, type: mergeType, _ids: id, _accounts: addAccounts([], accounts, type) };
    byKey.set(key, started);
    return [started];
  });
  return mergeByAccount(merged, [LIKE_OR_BOOST]);
}
