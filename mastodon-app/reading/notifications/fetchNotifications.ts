import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { getAPIVersions } from "../../core/api/instance.ts";
import { type Paginator, PostPaginator } from "../../core/api/paginator.ts";
import {
  type NotificationGroup,
  type ServerNotification,
  SUPPORTED_NOTIFICATION_TYPES,
} from "./filterNotifications.ts";
import { type DisplayGroup, groupNotifications, regroupServerNotifications } from "./groupNotifications.ts";

const GROUPED_SINCE = 2;
const TYPES_SINCE = 10;
const GROUPED_PAGE_SIZE = 20;
const PLAIN_PAGE_SIZE = 80;

const getVersion = () => Number(getAPIVersions().mastodon ?? 0);

/** Whether the server itself puts together what belongs together. */
export const supportsGroupedNotifications = () => getVersion() >= GROUPED_SINCE;

/** Whether the server wants to hear which kinds the client knows. */
export const supportsNotificationTypes = () => getVersion() >= TYPES_SINCE;

export interface NotificationParams {
  types?: readonly string[];
  excludeTypes?: readonly string[];
  accountId?: string;
  sinceId?: string;
  limit?: number;
}

/** What a server answers: a plain list, or groups that name their accounts and posts by id. */
export type NotificationPage =
  | readonly ServerNotification[]
  | {
      accounts?: readonly mastodon.v1.Account[];
      statuses?: readonly mastodon.v1.Status[];
      notificationGroups?: readonly NotificationGroup[];
    };

export type NotificationPages = Paginator<NotificationPage, ListParams>;

type ListParams = NotificationParams & { supportedTypes?: readonly string[] };

/** The kit's types know fewer kinds than servers have. */
type ListMethod = { $raw(params: ListParams): Promise<{ headers: Headers; data: NotificationPage }> };

/** The user's notifications, newest first, in the form that the server does best. */
export function fetchNotifications(params: NotificationParams = {}): NotificationPages {
  const isGrouped = supportsGroupedNotifications();
  const { masto } = clientApi();
  const list = (wanted: ListParams) =>
    (masto[isGrouped ? "v2" : "v1"].notifications.list as unknown as ListMethod).$raw(wanted);
  return new PostPaginator<NotificationPage, ListParams>(list, {
    limit: isGrouped ? GROUPED_PAGE_SIZE : PLAIN_PAGE_SIZE,
    ...(supportsNotificationTypes() && { supportedTypes: SUPPORTED_NOTIFICATION_TYPES }),
    ...params,
  });
}

export const notificationsIterator = (params?: NotificationParams) =>
  fetchNotifications(params)[Symbol.asyncIterator]();

/** The newest notifications that one account has caused, also those that are held back. */
export async function fetchAccountNotifications(accountId: string): Promise<readonly ServerNotification[]> {
  return clientApi().masto.v1.notifications.list({ accountId });
}

/** Gives the groups of a page their accounts and posts. An account that the page lacks leaves its place empty. */
export function expandNotificationGroups(
  page: NotificationPage | undefined,
): readonly (NotificationGroup | ServerNotification)[] {
  if (!page) return [];
  if (!("notificationGroups" in page)) return Array.isArray(page) ? page : [];
  const accounts = new Map(page.accounts?.map((account) => [account.id, account]));
  const statuses = new Map(page.statuses?.map((status) => [status.id, status]));
  return (page.notificationGroups ?? []).map((group) => ({
    ...group,
    sampleAccounts: group.sampleAccountIds?.map((id) => accounts.get(id)) ?? [],
    status: (group.statusId && statuses.get(group.statusId)) || null,
  }));
}

/** Makes the lines of the notifications page out of one page of a server. */
export function groupFetchedNotifications(
  page: readonly (NotificationGroup | ServerNotification)[],
): DisplayGroup[] {
  return supportsGroupedNotifications() ? regroupServerNotifications(page) : groupNotifications(page);
}
