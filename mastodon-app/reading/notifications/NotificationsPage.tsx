import { useContext, useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { FilterContext } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isTyping } from "../../core/kit/isTyping.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { LongWait } from "../../core/kit/LongWait.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import { SharesFrames, useDrawnCount } from "../../core/kit/view/useDrawnCount.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { states } from "../../core/state/states.ts";
import { FailedReload } from "../lists/FailedReload.tsx";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { MoreButton } from "../lists/MoreButton.tsx";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { DeckHead } from "../timeline/DeckHead.tsx";
import { findNeighbour, focusItem } from "../timeline/ItemNavigation.tsx";
import { isDeckOrSheetOpen } from "../timeline/isDeckOrSheetOpen.ts";
import { useScrollDirection } from "../timeline/useScrollDirection.ts";
import { useScrollRest } from "../timeline/useScrollRest.ts";
import { Announcements } from "./Announcements.tsx";
import { arrangeByDay, type DaySection, wantsMentionsPage } from "./arrangeNotifications.ts";
import { FilteredNotifications } from "./FilteredNotifications.tsx";
import { FollowRequests } from "./FollowRequests.tsx";
import type { DisplayGroup } from "./groupNotifications.ts";
import { NotificationItem } from "./NotificationItem.tsx";
import { isNotificationShown } from "./notificationFacts.ts";
import { getListToken, getNotifications, loadNotifications, notificationsFeed } from "./notificationsFeed.ts";
import { PolicyButton } from "./PolicySheet.tsx";
import { type KeptExtras, useNotificationExtras } from "./useNotificationExtras.ts";
import "./notifications.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

const AWAY_MS = 3000;
const TOP_PX = 16;
/** So many are drawn within a frame. */
const STEP = 5;
/** Requests to follow have a block of their own. */
const WANTED = { excludeTypes: ["follow_request"] };
const TALK = ["mention", "quote", "mention+quote"];

type MentionsWay = "link" | "choice" | undefined;

interface Kept {
  list: object | undefined;
  extras: KeptExtras;
  mentionsWay: MentionsWay;
  onlyMentions: boolean;
  scrollTop: number;
}
const memory = new HistoryMemory<Kept>();

/** What has happened around the user, by days. */
export function NotificationsPage({ columnMode }: ColumnProps) {
  const container = useRef<HTMLDivElement>(null);
  const { notificationsShowNew, settings } = useSnapshot(states);
  useSnapshot(states).notifications;
  const { phase, hasMore, isReload, isOutdated } = useSnapshot(notificationsFeed);
  const getPlace = useHistoryKey();
  const [kept] = useState(() => memory.get(getPlace()));
  // The popover may have loaded the list anew, and then nobody knows the place any more.
  const [isListKept] = useState(() => Boolean(kept && kept.list === getListToken()));
  const extras = useNotificationExtras(kept?.extras);
  const [mentionsWay, setMentionsWay] = useState(kept?.mentionsWay);
  const [onlyMentions, setOnlyMentions] = useState(kept?.onlyMentions ?? false);
  const [isHeaderHidden, setHeaderHidden] = useState(false);
  const hiddenAt = useRef(0);
  useTitle(t("Notifications"), "/notifications");

  async function reload() {
    void extras.reload();
    const isLoaded = await loadNotifications(true, WANTED);
    const groups = getNotifications();
    // Once there is a page for the mentions, the way to it stays.
    if (!isLoaded || columnMode || groups.length === 0) return;
    setMentionsWay((way) => (way === "link" || wantsMentionsPage(groups) ? "link" : "choice"));
  }
  const scrollToTop = () => container.current?.scrollTo({ top: 0, behavior: "smooth" });
  function showNewest() {
    void reload();
    scrollToTop();
  }
  const isAtTop = () => (container.current?.scrollTop ?? 0) < TOP_PX;
  function refresh(isReturn = false) {
    const mayReload = notificationsFeed.phase !== "loading" && states.settings.autoRefresh && isAtTop();
    if (mayReload && (isReturn || globalThis.__IDLE__) && !isDeckOrSheetOpen()) void reload();
  }

  useEffect(() => void (isListKept ? extras.reload() : reload()), []);

  const scrollTop = useRef((isListKept && kept?.scrollTop) || 0);
  const { announcements, followRequests, policy, annualReport } = extras;
  const newest = useRef<Omit<Kept, "list" | "scrollTop">>();
  newest.current = extras.isSettled
    ? { extras: { announcements, followRequests, policy, annualReport }, mentionsWay, onlyMentions }
    : undefined;
  useScrollRest(container, (element) => {
    scrollTop.current = element.scrollTop;
  });
  useLayoutEffect(() => {
    container.current?.scrollTo({ top: scrollTop.current, behavior: "instant" });
    return () => {
      const page = newest.current;
      if (page) memory.set(getPlace(), { ...page, list: getListToken(), scrollTop: scrollTop.current });
    };
  }, []);
  const isFirstRun = useRef(true);
  useEffect(() => {
    if (notificationsShowNew && !isFirstRun.current) refresh();
    isFirstRun.current = false;
  }, [notificationsShowNew]);
  usePageVisibility((isVisible) => {
    if (!isVisible) hiddenAt.current = Date.now();
    else if (Date.now() - hiddenAt.current > AWAY_MS) refresh(true);
  });
  useScrollDirection(
    container,
    ({ scrollDirection, reachStart, nearReachStart }) => {
      setHeaderHidden(settings.autoHideBars && scrollDirection === "end" && !nearReachStart);
      if (reachStart && notificationsFeed.phase !== "loading") void reload();
    },
    scrollTop.current,
  );

  function handleKey(event: KeyboardEvent) {
    const { key, target, metaKey, ctrlKey, altKey, shiftKey, currentTarget } = event;
    if (!(target instanceof Element) || !(currentTarget instanceof HTMLElement)) return;
    if (isTyping(event)) return;
    const isPlain = !metaKey && !ctrlKey && !altKey && !shiftKey;
    const focused = target.closest<HTMLElement>(".notification");
    if (key === ".") showNewest();
    else if (isPlain && (key === "j" || key === "k")) {
      const items = [...currentTarget.querySelectorAll<HTMLElement>(".notification")];
      focusItem(findNeighbour(currentTarget, items, key === "j" ? 1 : -1));
    } else if ((isPlain && key === "o") || (key === "Enter" && target === focused)) {
      focused?.querySelector<HTMLElement>(".status-link")?.click();
    }
  }

  const { instance } = clientApi();
  const groups = getNotifications().filter(
    (group) =>
      group.type !== "follow_request" &&
      (!onlyMentions || TALK.includes(group.type ?? "")) &&
      isNotificationShown(group, instance),
  );
  const sharesFrames = useContext(SharesFrames);
  const drawnCount = useDrawnCount(groups.length, STEP, groups.length || (sharesFrames ? 0 : STEP));
  const isLoading = phase === "loading" || phase === "start";
  // A failed reload changes nothing for whoever reads: the list can go on.
  const isSettled = phase === "default" || (phase === "error" && isReload && groups.length > 0);
  return (
    <FilterContext.Provider value="notifications">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the page listens for its own letters */}
      <div
        ref={container}
        id="notifications-page"
        class={`deck-container${onlyMentions ? " only-mentions" : ""}`}
        tabIndex={-1}
        onKeyDown={handleKey}
      >
        <div class="timeline-deck deck">
          <DeckHead
            title={<h1>{t("Notifications")}</h1>}
            end={
              supportsFeature("@mastodon/filtered-notifications") && (
                <PolicyButton policy={extras.policy} onChange={extras.setPolicy} />
              )
            }
            isLoading={isLoading}
            isHidden={isHeaderHidden}
            onPress={scrollToTop}
            onDoublePress={() => void reload()}
          >
            {notificationsShowNew && !isLoading && (
              <button type="button" class="btn primary updates-button" onClick={showNewest}>
                <Icon icon="arrow-up" /> {t("New notifications")}
              </button>
            )}
          </DeckHead>
          {/* What comes above something else would push it away from under a finger. */}
          {extras.isSettled && (
            <>
              <Announcements announcements={extras.announcements} />
              <FollowRequests accounts={extras.followRequests} />
              <FilteredNotifications policy={extras.policy} onChange={() => void reload()} />
              {annualReport && <NotificationItem notification={annualReport} />}
              {mentionsWay && (
                <div class="notifications-options">
                  {mentionsWay === "link" && !onlyMentions ? (
                    <Link to="/mentions">
                      <Icon icon="at" /> {t("Mentions")} <Icon icon="chevron-right" />
                    </Link>
                  ) : (
                    <label>
                      <input
                        type="checkbox"
                        checked={onlyMentions}
                        onChange={({ currentTarget }) => setOnlyMentions(currentTarget.checked)}
                      />
                      {t("Only mentions")}
                    </label>
                  )}
                </div>
              )}
            </>
          )}
          {isOutdated && groups.length > 0 && (
            <FailedReload
              text={t("Unable to load notifications")}
              // Whoever reads further down keeps their place when the network is back.
              onRetry={(event) => (event || isAtTop()) && void reload()}
            />
          )}
          {extras.isSettled && (drawnCount > 0 || (phase === "default" && groups.length === 0))
            ? arrangeByDay(groups.slice(0, drawnCount), new Date()).map((section, index) => (
                <Day
                  key={`${index} ${section.date.toDateString()}`}
                  section={section}
                  isSettled={isSettled}
                />
              ))
            : phase !== "error" && <SkeletonRows />}
          {phase === "error" && !hasMore && groups.length === 0 && (
            <div class="state" role="alert">
              <p>{t("Unable to load notifications")}</p>
              <TryAgain onRetry={() => void reload()} />
            </div>
          )}
          {hasMore && extras.isSettled && (
            <p class="notifications-more">
              {phase === "loading" && <Loader isAnswer />}
              {phase === "error" && !isSettled && (
                <TryAgain class="btn plain block" onRetry={() => void loadNotifications(false)}>
                  {t("Show more…")}
                </TryAgain>
              )}
              {isSettled && drawnCount === groups.length && (
                <MoreButton
                  key={groups.length}
                  onWanted={() => void loadNotifications(false)}
                  root={container.current}
                />
              )}
            </p>
          )}
        </div>
      </div>
    </FilterContext.Provider>
  );
}

const getHeading = { today: () => t("Today"), yesterday: () => t("Yesterday") };
const WEEKDAY = { forceOpts: { weekday: "long" } } as const;

function Day({ section, isSettled }: { section: DaySection; isSettled: boolean }) {
  const { day, date, groups } = section;
  return (
    <section class="notifications-day">
      <h2>
        {day === "earlier" ? niceDateTime(date, { hideTime: true }) : getHeading[day]()}{" "}
        <small class="insignificant">{niceDateTime(date, WEEKDAY)}</small>
      </h2>
      {groups.length === 0 && <p class="insignificant">{isSettled ? t("You're all caught up.") : "…"}</p>}
      {groups.map((group: DisplayGroup) => (
        <NotificationItem key={group._ids ?? group.id} notification={group} />
      ))}
    </section>
  );
}

const SkeletonRows = () => (
  <>
    <LongWait />
    {Array.from({ length: 5 }, (_, index) => (
      <div key={`skeleton ${index}`} class="notification skeleton" aria-hidden>
        <span class="notification-type">
          <Icon icon="notification" size="xl" />
        </span>
        <div class="notification-body">
          <i />
        </div>
      </div>
    ))}
  </>
);
