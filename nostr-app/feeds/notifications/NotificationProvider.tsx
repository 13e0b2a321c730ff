import type { NostrEvent } from "nostr-tools/core";
import {
  type ReactNode,
  useContext,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { NotificationsSeenAtContext, useNostr } from "../../providers/contexts/NostrContext.ts";
import {
  NotificationContext,
  NotificationMarksContext,
} from "../../providers/contexts/NotificationContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { useTabVisible } from "../../providers/hooks/useTabVisible.ts";
import { useDmUnreadCount } from "../../providers/notifications/useDmUnreadCount.ts";
import { useNotificationFilter } from "../../providers/notifications/useNotificationFilter.ts";
import { ignoreNoAnswer } from "../../services/client/lookups/lookUp.ts";
import { localStorageService } from "../../services/settings/localStorageService.ts";
import { afterFirstNames, announceFirstNotes } from "../../services/util/firstNotes.ts";
import { createStore } from "../../services/util/store.ts";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { countNewNotifications } from "./service/countNewNotifications.ts";
import { hasRow, isDirectNotification } from "./service/notificationKinds.ts";
import { notificationTimelineService } from "./service/notificationTimelineService.ts";
import { showUnreadCount } from "./service/showUnreadCount.ts";
import { useIsMuteListKnown } from "./service/useIsMuteListKnown.ts";
import { useNotificationEvents } from "./service/useNotificationTimeline.ts";

/** Up to when the account has seen its notifications, here, in another tab or on another device. */
function useSeenAt() {
  const { pubkey } = useNostr();
  const notificationsSeenAt = useContext(NotificationsSeenAtContext);
  const lastReadAt = useSyncExternalStore(localStorageService.listenChanges, () =>
    pubkey ? localStorageService.getLastReadNotificationTime(pubkey) : 0,
  );
  return { seenAt: Math.max(notificationsSeenAt, lastReadAt), isKnown: notificationsSeenAt >= 0 };
}

/**
 * Marks everything as seen when the page of notifications comes into view, and when it goes out of it. A visit lasts
 * until the user leaves the page, also while something that was opened there lies above it.
 */
function useVisit(isOnPage: boolean, isInView: boolean) {
  const { pubkey, updateNotificationsSeenAt } = useNostr();
  const { seenAt, isKnown } = useSeenAt();

  // For the page, what was new when the visit began stays new until it ends.
  const visitKey = isOnPage ? `${pubkey} ${isKnown}` : "";
  const [visit, setVisit] = useState({ key: "", seenAt: 0 });
  if (visit.key !== visitKey) setVisit({ key: visitKey, seenAt });

  const getLatest = useLatest({ pubkey, updateNotificationsSeenAt, isOnPage, visit });
  // Other devices hear of its beginning and end only: some signers ask their user each time.
  const toldVisit = useRef<typeof visit>(undefined);
  useEffect(() => {
    if (!isInView || !pubkey || !isKnown) return;
    const latest = getLatest();
    void latest.updateNotificationsSeenAt(toldVisit.current === latest.visit);
    toldVisit.current = latest.visit;
  }, [isInView, pubkey, isKnown, getLatest]);
  useEffect(() => {
    if (!isInView) return;
    return () => {
      const latest = getLatest();
      if (pubkey && latest.pubkey === pubkey) void latest.updateNotificationsSeenAt(latest.isOnPage);
    };
  }, [isInView, pubkey, getLatest]);

  return { seenAt, isKnown, seenBeforeVisit: isOnPage ? visit.seenAt : seenAt };
}

/** How many notifications have come since `seenAt`, which is in seconds; nothing counts without it. */
function useNewNotificationCount(seenAt: number | undefined): number {
  const { pubkey } = useNostr();
  const { notificationTabs } = useUserPreferences();
  const events = useNotificationEvents();
  const isAccepted = useNotificationFilter();
  const filters = notificationTabs.find(({ hidden }) => !hidden)?.filters;
  const [found, setFound] = useState({ pubkey, seenAt, count: 0 });

  useEffect(() => {
    if (!pubkey || seenAt === undefined || !filters) return;
    let isWanted = true;
    // The list is out of view, where this can't change.
    const isHiding = localStorageService.getHideIndirectNotifications();
    const isDrawn = async (event: NostrEvent) =>
      (await hasRow(event, pubkey)) && (!isHiding || (await isDirectNotification(event, pubkey)));
    // Where no relay can tell, the list shows nothing either.
    const isShown = async (event: NostrEvent) =>
      (await isAccepted(event)) && (await isDrawn(event).catch(ignoreNoAnswer)) === true;
    countNewNotifications(events, { pubkey, seenAt, filters, isAccepted: isShown }).then(
      (count) => isWanted && setFound({ pubkey, seenAt, count }),
      (error: unknown) => console.error("[notifications] could not count the new ones:", error),
    );
    return () => {
      isWanted = false;
    };
  }, [pubkey, seenAt, filters, events, isAccepted]);

  // What was counted before the last visit is no longer new.
  return found.seenAt === seenAt && found.pubkey === pubkey ? found.count : 0;
}

/** What was opened on this visit to the page. */
function useReadMarks(isOnPage: boolean) {
  const { pubkey } = useNostr();
  const [marks] = useState(() => createStore({ ids: new Set<string>() }));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each visit, and each account, begins without marks
  useEffect(() => () => marks.set({ ids: new Set() }), [marks, pubkey, isOnPage]);
  return useMemo(
    () => ({
      listenReadMarks: marks.listen,
      isNotificationRead: (id: string) => marks.get().ids.has(id),
      markNotificationAsRead: (id: string) => marks.set({ ids: new Set([...marks.get().ids, id]) }),
    }),
    [marks],
  );
}

/** Follows the notifications of the current account, and tells everywhere whether there are new ones. */
export function NotificationProvider({ children }: { children: ReactNode }) {
  const { pubkey, relayList } = useNostr();
  const { current, display } = usePrimaryPage();
  const isOnPage = current === "notifications";
  const isTabVisible = useTabVisible();
  // A press that leads to or from the page is answered first.
  const isInView = useDeferredValue(isOnPage && display && isTabVisible);
  const isMuteListKnown = useIsMuteListKnown();
  const { unreadCount } = useDmUnreadCount();

  // biome-ignore lint/correctness/useExhaustiveDependencies: others write to the relays of the newest list
  useEffect(() => {
    if (!pubkey) return notificationTimelineService.stop();
    let isWanted = true;
    void afterFirstNames().then(() => {
      if (isWanted) void notificationTimelineService.start(pubkey);
    });
    return () => {
      isWanted = false;
    };
  }, [pubkey, relayList]);
  useEffect(() => {
    if (current !== "home") announceFirstNotes();
  }, [current]);

  const { seenAt, isKnown, seenBeforeVisit } = useVisit(isOnPage, isInView);
  const isCounting = pubkey !== null && !isInView && isKnown && isMuteListKnown;
  const newCount = useNewNotificationCount(isCounting ? seenAt : undefined);
  const unseenCount = newCount + unreadCount;
  useEffect(() => showUnreadCount(unseenCount), [unseenCount]);

  const marks = useReadMarks(isOnPage);
  const hasNewNotification = newCount > 0;
  const value = useMemo(
    () => ({ hasNewNotification, getNotificationsSeenAt: () => seenBeforeVisit, ...marks }),
    [hasNewNotification, seenBeforeVisit, marks],
  );
  // What was new is marked in the rows after the press that leads to the page was answered.
  return (
    <NotificationContext value={useDeferredValue(value)}>
      <NotificationMarksContext value={marks}>{children}</NotificationMarksContext>
    </NotificationContext>
  );
}
