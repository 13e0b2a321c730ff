/*
 * Loads notifications page by page, either all of them or those whose reason is a mention, reply
 * or quote. Both loaders go through loadPage, which continues from the cursor in their own signal,
 * stores the authors and the posts concerned, and writes the page last, so that its entries find
 * these in the store. Only the unfiltered list takes over the time when notifications were last
 * seen.
 */
import { getPostUrisFromNotifications } from "../../core/dataHelpers.ts";
import type { DataStore } from "../dataStore.ts";
import { readCollectionCursor, writePageToCollection } from "./collections.ts";
import type { PostLoaderDeps } from "./deps.ts";
import type { PageOptions } from "./feedLoaders.ts";

const MENTION_REASONS = ["mention", "reply", "quote"];

export interface NotificationOptions extends PageOptions {
  /** What was marked as unread stays so, although the server has been told that it was seen. */
  keepsMarks?: boolean;
}

/** What others did that concerns the account. */
export function createNotificationLoaders(deps: PostLoaderDeps) {
  const { api, dataStore, requireLabelers, _storePosts } = deps;

  async function loadPage(
    $notifications: DataStore["$notifications"],
    { reload = false, limit = 31 }: PageOptions,
    { reasons, onFirstPage }: { reasons?: string[]; onFirstPage?: (seenAt: string | null) => void },
  ): Promise<void> {
    const cursor = reload ? "" : readCollectionCursor($notifications);
    const labelers = await requireLabelers();
    const page = await api.getNotifications({ cursor, limit, labelers, ...(reasons ? { reasons } : {}) });
    // Runs before the posts are requested, so the time is taken over even if that request fails.
    if (!cursor) onFirstPage?.(page.seenAt ?? null);
    dataStore.setProfiles(page.notifications.map((notification) => notification.author));
    // Several notifications can name the same post; the Set asks for it once.
    const postUris = [...new Set(getPostUrisFromNotifications(page.notifications))];
    if (postUris.length > 0) {
      await _storePosts(await api.getPosts(postUris, { labelers }));
    }
    writePageToCollection($notifications, "notifications", page, {
      requestCursor: cursor,
      overwrite: reload,
    });
  }

  function loadNotifications({ keepsMarks = false, ...options }: NotificationOptions = {}): Promise<void> {
    const { $notifications, $notificationsLastSeenAt } = dataStore;
    return loadPage($notifications, options, {
      onFirstPage: (seenAt) => {
        // An answer without seenAt arrives here as null and replaces the former time.
        if (!keepsMarks) $notificationsLastSeenAt.set(seenAt);
      },
    });
  }

  function loadMentionNotifications(options: PageOptions = {}): Promise<void> {
    return loadPage(dataStore.$mentionNotifications, options, { reasons: MENTION_REASONS });
  }

  return { loadNotifications, loadMentionNotifications };
}
