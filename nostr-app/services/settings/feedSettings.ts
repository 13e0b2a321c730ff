/*
 * Holds the tabs, the kinds to show, the chosen feeds and the read marks, partly as single values
 * and partly as maps with an entry per feed or account. Stored JSON passes through a reader that
 * checks its form before it is used. The kinds have two levels: a feed's own list comes first, the
 * general list stands in for it.
 */
import { DEFAULT_SHOW_KINDS } from "../constants/kinds.ts";
import { StorageKey } from "../constants/storageKeys.ts";
import { DEFAULT_FEED_TABS, DEFAULT_NOTIFICATION_TABS } from "../constants/tabs.ts";
import { type FeedInfo, readFeedInfo } from "./feedInfo.ts";
import { flag, json, listOf, mapOf, readAsNumber } from "./formats.ts";
import type { StoredValues } from "./storedValues.ts";
import { readFeedTabs, readNotificationTabs } from "./tabFormats.ts";

/** Feeds and notifications: what they show, and how far the user has read. */
export function createFeedSettings({ keep, share, shareMap }: StoredValues) {
  // The default is a deep copy, so changing a tab can't alter the shared constant.
  const feedTabs = share(StorageKey.FEED_TABS, json(readFeedTabs), () =>
    structuredClone([...DEFAULT_FEED_TABS]),
  );
  const notificationTabs = share(
    StorageKey.NOTIFICATION_TABS,
    json((value) => readNotificationTabs(value)),
    () => structuredClone([...DEFAULT_NOTIFICATION_TABS]),
  );
  // Entries that aren't numbers are dropped: [1,"6",7] reads as [1,7]. An empty list is valid and
  // stays empty.
  const showKinds = share(StorageKey.SHOW_KINDS, json(listOf(readAsNumber)), () => [...DEFAULT_SHOW_KINDS]);
  const showKindsByFeed = shareMap(StorageKey.SHOW_KINDS_MAP, json(mapOf(listOf(readAsNumber))));
  const feedInfos = shareMap(StorageKey.ACCOUNT_FEED_INFO_MAP, json(mapOf(readFeedInfo)));
  const readTimes = shareMap(StorageKey.LAST_READ_NOTIFICATION_TIME_MAP, json(mapOf(readAsNumber)));
  const indirectNotifications = keep(StorageKey.HIDE_INDIRECT_NOTIFICATIONS, flag(false), false);
  const notificationSync = keep(StorageKey.DISABLE_NOTIFICATION_SYNC, flag(false), false);

  return {
    getFeedTabs: feedTabs.get,
    setFeedTabs: feedTabs.set,
    getFeedInfo: (pubkey: string): FeedInfo | undefined => feedInfos.getEntry(pubkey),
    // Without an account the choice goes under "default"; `getFeedInfo` finds it only when given
    // that name.
    setFeedInfo: (info: FeedInfo, pubkey?: string | null) => feedInfos.setEntry(pubkey ?? "default", info),
    getShowKinds: showKinds.get,
    setShowKinds: showKinds.set,
    getShowKindsMap: showKindsByFeed.get,
    // An empty list of the feed's own still wins, since `??` passes over only a missing one.
    getShowKindsForFeed: (feedId: string) => showKindsByFeed.getEntry(feedId) ?? showKinds.get(),
    setShowKindsForFeed: (feedId: string, kinds: number[]) => showKindsByFeed.setEntry(feedId, kinds),
    // Undefined rather than an empty list, so that the general kinds apply again.
    clearShowKindsForFeed: (feedId: string) => showKindsByFeed.setEntry(feedId, undefined),

    getNotificationTabs: notificationTabs.get,
    setNotificationTabs: notificationTabs.set,
    /** Seconds. */
    getLastReadNotificationTime: (pubkey: string) => readTimes.getEntry(pubkey) ?? 0,
    setLastReadNotificationTime: (pubkey: string, time: number) => readTimes.setEntry(pubkey, time),
    getHideIndirectNotifications: indirectNotifications.get,
    setHideIndirectNotifications: indirectNotifications.set,
    getDisableNotificationSync: notificationSync.get,
    setDisableNotificationSync: notificationSync.set,
  };
}
