/*
 * Draws the notifications of the chosen tab in groups of time, with more of them as one scrolls.
 * Accepted events come from a hook, the filters of the tab narrow them to items, and
 * NotificationGroups cuts these to the visible ones and groups them. Refreshing and loading more
 * go to the shared notificationTimelineService; its progress comes back through the hooks for
 * loading and for having more, which the parts read separately.
 */
import { Bell, BellOff } from "lucide-react";
import type { NostrEvent } from "nostr-tools/core";
import { useEffect, useMemo, useRef, useState } from "react";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useNotification } from "../../../providers/contexts/NotificationContext.ts";
import { useUserPreferences } from "../../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { TrustScoreFilterId } from "../../../services/constants/policies.ts";
import { isMobileDevice } from "../../../services/util/device.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { LoadingBar } from "../../../ui/LoadingBar.tsx";
import { PullToRefresh } from "../../../ui/lists/PullToRefresh.tsx";
import { useInfiniteScroll } from "../../../ui/lists/useInfiniteScroll.ts";
import { useKeepShown } from "../../../ui/lists/useKeepShown.ts";
import { RefreshButton } from "../../../ui/navigation/RefreshButton.tsx";
import { Tabs } from "../../../ui/navigation/Tabs.tsx";
import { useChosenTab } from "../../tabs/FeedTabs.tsx";
import { TrustScoreFilter } from "../../tabs/TrustScoreFilter.tsx";
import { NotificationRowSkeleton } from "../rows/NotificationRowSkeleton.tsx";
import { getNotificationType } from "../service/notificationKinds.ts";
import { notificationTimelineService } from "../service/notificationTimelineService.ts";
import { useHasMoreNotifications, useNotificationsLoading } from "../service/useNotificationTimeline.ts";
import { CustomizeNotificationTabsDialog } from "../tabs/CustomizeNotificationTabsDialog.tsx";
import { groupNotificationsByTime } from "./groupNotificationsByTime.ts";
import { NotificationGroup } from "./NotificationGroup.tsx";
import { useAcceptedNotifications } from "./useAcceptedNotifications.ts";
import "./NotificationList.css";

/** Rows shown at a time, and events asked for at a time. */
const NOTIFICATION_PAGE_SIZE = 30;
const NOTIFICATION_LOAD_LIMIT = 100;
/** Most rows show once the note that they are about is there. */
const ROWS_FILL_IN_MS = 1000;
/** The way to the top ends before the list changes. */
const REFRESH_DELAY_MS = 500;
const PULL_ENDS_AFTER_MS = 1000;
/** As many as fill a screen. */
const FIRST_SKELETONS = Array.from({ length: 8 }, (_, index) => index);

const getId = ({ id }: NostrEvent) => id;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** The tabs that the user wants to see, and the one that is chosen. */
function useNotificationTabs() {
  const { notificationTabs } = useUserPreferences();
  // Keeps the same array until the preferences change, so that the descriptors below are not made
  // anew on each render.
  const tabs = useMemo(() => notificationTabs.filter(({ hidden }) => !hidden), [notificationTabs]);
  const { tab, chooseTab } = useChosenTab(tabs);
  const descriptors = useMemo(
    () => tabs.map(({ id, label, builtin }) => ({ value: id, label, isOwnName: !builtin })),
    [tabs],
  );
  return { descriptors, tab, chooseTab };
}

/** What others did that concerns the user, by the time it happened. */
export function NotificationList() {
  const { pubkey, isInitialized } = useNostr();
  const { descriptors, tab, chooseTab } = useNotificationTabs();
  const [isCustomizing, setIsCustomizing] = useState(false);
  const top = useRef<HTMLDivElement>(null);
  const { events, isWorking } = useAcceptedNotifications();
  const isLoading = useNotificationsLoading();

  const filters = tab?.filters;
  // An event without a type, or of a type that the tab doesn't take, drops out. With no tab
  // chosen, filters is undefined, includes is not called and the list is empty.
  const items = useMemo(
    () =>
      events.filter((event) => {
        const type = getNotificationType(event, pubkey);
        return type !== null && filters?.includes(type);
      }),
    [events, filters, pubkey],
  );
  const scrollToTop = () => top.current?.scrollIntoView({ behavior: "instant", block: "start" });

  function handleTabChange(id: string) {
    chooseTab(id);
    scrollToTop();
  }
  // The promise ends once the restart has begun, not once the events are there;
  // useNotificationsLoading tells of the rest.
  async function handleRefresh() {
    scrollToTop();
    await wait(REFRESH_DELAY_MS);
    void notificationTimelineService.restart();
  }
  // Ends about 1500 ms after the pull, 500 before the restart and 1000 after it, whether or not
  // anything has arrived by then.
  async function handlePull() {
    await handleRefresh();
    await wait(PULL_ENDS_AFTER_MS);
  }
  return (
    <>
      <div ref={top} className="notification-list-top" />
      <Tabs
        tabs={descriptors}
        value={tab?.id ?? ""}
        onTabChange={handleTabChange}
        onCustomize={() => setIsCustomizing(true)}
        options={
          <>
            {!isMobileDevice() && <RefreshButton onClick={handleRefresh} loading={isLoading} />}
            <TrustScoreFilter filterId={TrustScoreFilterId.NOTIFICATIONS} />
          </>
        }
      />
      <CustomizeNotificationTabsDialog open={isCustomizing} onOpenChange={setIsCustomizing} />
      <PullToRefresh onRefresh={handlePull}>
        {isInitialized && !pubkey ? (
          <LoginPrompt />
        ) : (
          // Each tab begins at its top, and so does another account.
          <NotificationGroups key={`${pubkey} ${tab?.id}`} items={items} isWorking={isWorking} />
        )}
      </PullToRefresh>
    </>
  );
}

/**
 * Stands in for the list only once isInitialized is true and there is still no pubkey. Before that
 * the list is drawn, so somebody whose account is not known yet isn't asked to log in.
 */
function LoginPrompt() {
  const t = useMessages();
  const { startLogin } = useNostr();
  return (
    <div className="notification-list-end">
      <Bell aria-hidden />
      <Button onClick={startLogin}>{t("Login")}</Button>
    </div>
  );
}

interface NotificationGroupsProps {
  items: NostrEvent[];
  /** More of them may follow in a moment. */
  isWorking: boolean;
}

/**
 * Two kinds of waiting meet here: isLoading comes from the timeline, isWorking from the parent
 * along with the accepted events. Either one keeps the end of the list from showing.
 */
function NotificationGroups({ items, isWorking }: NotificationGroupsProps) {
  const { getNotificationsSeenAt } = useNotification();
  const isLoading = useNotificationsLoading();
  const hasMore = useHasMoreNotifications();
  const list = useInfiniteScroll({
    items,
    showCount: NOTIFICATION_PAGE_SIZE,
    onLoadMore: () => notificationTimelineService.loadMore(NOTIFICATION_LOAD_LIMIT),
    initialLoading: isLoading || isWorking,
    fillTime: ROWS_FILL_IN_MS,
  });
  const anchor = useRef<HTMLDivElement>(null);
  // Takes the ids of the items through getId, which is defined outside the component and so is the
  // same function on each render.
  useKeepShown(anchor, items, list, getId);
  const { setHasMore, visibleItems } = list;
  // Runs on mount and whenever loading changes. After a load has ended, such as the one of a
  // refresh, the list may ask for more again, even if it had reached its end before. Both effects
  // here only set true; false has to come from useInfiniteScroll itself.
  useEffect(() => {
    if (!isLoading) setHasMore(true);
  }, [isLoading, setHasMore]);
  // Covers what the effect above misses: the timeline having more again while isLoading stays as
  // it was.
  useEffect(() => {
    if (hasMore) setHasMore(true);
  }, [hasMore, setHasMore]);
  // Only the visible rows are grouped, so the last group can grow as one scrolls. Its key lets
  // React keep the rows that it already has.
  const groups = useMemo(() => groupNotificationsByTime(visibleItems), [visibleItems]);

  // While anything is under way, an empty list gets all eight skeletons, as slice(0) keeps the
  // whole array, and a list with rows gets one below them, as slice(-1) keeps the last. The
  // closing words wait until the timeline, the parent's work and the scrolling are all at rest.
  return (
    <>
      <div ref={anchor} />
      {isLoading && items.length > 0 && <LoadingBar />}
      {groups.map((group) => (
        <NotificationGroup key={group.key} group={group} lastReadAt={getNotificationsSeenAt()} />
      ))}
      <div ref={list.bottomRef} />
      {isLoading || isWorking || list.shouldShowLoadingIndicator ? (
        FIRST_SKELETONS.slice(items.length > 0 ? -1 : 0).map((key) => <NotificationRowSkeleton key={key} />)
      ) : (
        <NotificationListEnd
          isEmpty={items.length === 0}
          hasFailed={list.failed}
          onRetry={list.retryLoadMore}
        />
      )}
    </>
  );
}

interface NotificationListEndProps {
  /**
   * Speaks of the chosen tab only; other tabs may have rows.
   */
  isEmpty: boolean;
  hasFailed: boolean;
  onRetry: () => void;
}

/**
 * Failure goes before emptiness: when a load has failed, nobody knows whether there is more. So an
 * empty list that failed shows no crossed-out bell, but the advice to try again and the button for
 * it, and the alert role lets screen readers announce it.
 */
function NotificationListEnd({ isEmpty, hasFailed, onRetry }: NotificationListEndProps) {
  const t = useMessages();
  return (
    <div className="notification-list-end" role={hasFailed ? "alert" : undefined}>
      {isEmpty && !hasFailed && <BellOff aria-hidden />}
      <p>{t(hasFailed ? "Try again later or check your connection" : "no more notifications")}</p>
      {hasFailed && (
        <Button variant="secondary" onClick={onRetry}>
          {t("Try loading more")}
        </Button>
      )}
    </div>
  );
}
