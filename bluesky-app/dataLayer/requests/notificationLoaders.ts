import { getPostUrisFromNotifications } from "../../dataHelpers.ts";
import type { Requests } from "../requests.ts";
import { readCollectionCursor, writePageToCollection } from "./collections.ts";
import type { PageOptions } from "./feedLoaders.ts";
import { storeWithDependencies } from "./postLoaders.ts";

export const MENTION_REASONS = ["mention", "reply", "quote"];

async function loadPage(
  requests: Requests,
  $notifications: Requests["dataStore"]["$notifications"],
  { reload = false, limit = 31 }: PageOptions,
  { reasons, onFirstPage }: { reasons?: string[]; onFirstPage?: (seenAt: string | null) => void },
): Promise<void> {
  const { api, dataStore } = requests;
  const cursor = reload ? "" : readCollectionCursor($notifications);
  const labelers = await requests.requireLabelers();
  const page = await api.getNotifications({ cursor, limit, labelers, ...(reasons ? { reasons } : {}) });
  if (!cursor) onFirstPage?.(page.seenAt ?? null);
  dataStore.setProfiles(page.notifications.map((notification) => notification.author));
  const postUris = [...new Set(getPostUrisFromNotifications(page.notifications))];
  if (postUris.length > 0) {
    await storeWithDependencies(requests, await api.getPosts(postUris, { labelers }));
  }
  writePageToCollection($notifications, "notifications", page, { requestCursor: cursor, overwrite: reload });
}

export function loadNotifications(requests: Requests, options: PageOptions): Promise<void> {
  const { $notifications, $notificationsLastSeenAt } = requests.dataStore;
  return loadPage(requests, $notifications, options, {
    onFirstPage: (seenAt) => $notificationsLastSeenAt.set(seenAt),
  });
}

export function loadMentionNotifications(requests: Requests, options: PageOptions): Promise<void> {
  return loadPage(requests, requests.dataStore.$mentionNotifications, options, { reasons: MENTION_REASONS });
}
