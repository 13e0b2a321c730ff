/*
 * Draws the notification groups held by the feed, section by section for each day, together with
 * the loading, error and "Show more…" states around them. The data is not passed in:
 * getNotifications and notificationsFeed supply it, and the snapshots cause a new drawing when
 * either changes. Groups are filtered first, then drawn in growing portions, and only the drawn
 * portion is arranged by day. Loading older pages is started here, while a reload is left to the
 * parent through onReload.
 */
import type { RefObject } from "preact";
import { useContext } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { LongWait } from "../../core/kit/LongWait.tsx";
import { TryAgain } from "../../core/kit/TryAgain.tsx";
import { SharesFrames, useDrawnCount } from "../../core/kit/view/useDrawnCount.ts";
import { states } from "../../core/state/states.ts";
import { FailedReload } from "../lists/FailedReload.tsx";
import { MoreButton } from "../lists/MoreButton.tsx";
import { useHeldPlace } from "../timeline/scrollAnchor.ts";
import { TimelineRow } from "../timeline/TimelineRow.tsx";
import { arrangeByDay, type DaySection } from "./arrangeNotifications.ts";
import type { DisplayGroup } from "./groupNotifications.ts";
import { NotificationItem } from "./NotificationItem.tsx";
import { isNotificationShown } from "./notificationFacts.ts";
import { getNotifications, loadNotifications, notificationsFeed } from "./notificationsFeed.ts";

/** So many are drawn within a frame. */
const STEP = 5;
const TALK = ["mention", "quote", "mention+quote"];

interface NotificationsListProps {
  onlyMentions: boolean;
  /** What stands above is there, and won't push the list away. */
  isReady: boolean;
  /**
   * Used as the place to hold during changes and as the root of MoreButton.
   */
  column: RefObject<HTMLElement>;
  /**
   * Asked only when a retry comes without an event; a retry that brings one reloads wherever the
   * reader is.
   */
  isAtTop: () => boolean;
  onReload: () => void;
}

/** The notifications by days, and what there is to say while they are missing. */
export function NotificationsList({
  onlyMentions,
  isReady,
  column,
  isAtTop,
  onReload,
}: NotificationsListProps) {
  // The value goes unused, but reading it subscribes this component to changes of
  // states.notifications. Without it, the getNotifications() calls below would not be repeated
  // when the list changes.
  useSnapshot(states).notifications;
  useHeldPlace(column, getNotifications());
  const { phase, hasMore, isPaused, isReload, isOutdated } = useSnapshot(notificationsFeed);
  const { instance } = clientApi();
  // Filtering comes before counting, so drawnCount and the empty state refer to what may be shown.
  // A group without a type becomes "" here, which is not in TALK, and so is absent when
  // onlyMentions is set.
  const groups = getNotifications().filter(
    (group) =>
      group.type !== "follow_request" &&
      (!onlyMentions || TALK.includes(group.type ?? "")) &&
      isNotificationShown(group, instance),
  );
  const sharesFrames = useContext(SharesFrames);
  // Groups that are already there pass their full number as the last argument, for instance 12 of
  // 12. With none yet it is 5, or 0 where SharesFrames is set.
  const drawnCount = useDrawnCount(groups.length, STEP, groups.length || (sharesFrames ? 0 : STEP));
  // A failed reload changes nothing for whoever reads: the list can go on.
  const isSettled = phase === "default" || (phase === "error" && isReload && groups.length > 0);
  // An empty list counts as an answer only in phase "default"; before that the skeleton stands in,
  // and after an error neither does. MoreButton waits until drawnCount has caught up: with 5 of 12
  // groups drawn there is none yet, so no older page is requested ahead of what is already here.
  // Its key is the number of groups, so a longer list mounts a fresh button.
  return (
    <>
      {isOutdated && groups.length > 0 && (
        <FailedReload
          text={t("Unable to load notifications")}
          // Whoever reads further down keeps their place when the network is back.
          onRetry={(event) => (event || isAtTop()) && onReload()}
        />
      )}
      {isReady && (drawnCount > 0 || (phase === "default" && groups.length === 0))
        ? arrangeByDay(groups.slice(0, drawnCount), new Date()).map((section, index) => (
            <Day key={`${index} ${section.date.toDateString()}`} section={section} isSettled={isSettled} />
          ))
        : phase !== "error" && <SkeletonRows />}
      {phase === "error" && !hasMore && groups.length === 0 && (
        <div class="state" role="alert">
          <p>{t("Unable to load notifications")}</p>
          <TryAgain onRetry={() => onReload()} />
        </div>
      )}
      {hasMore && isReady && (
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
              isPaused={isPaused}
              root={column.current}
            />
          )}
        </p>
      )}
    </>
  );
}

/**
 * Functions rather than finished texts, so that t runs when a heading is drawn and not when the
 * module loads.
 */
const getHeading = { today: () => t("Today"), yesterday: () => t("Yesterday") };
const WEEKDAY = { forceOpts: { weekday: "long" } } as const;

/**
 * A section may come without groups. It then says that the reader is caught up, but only once the
 * list is settled; until then "…" avoids a claim that the next answer could refute.
 */
function Day({ section, isSettled }: { section: DaySection; isSettled: boolean }) {
  const { day, date, groups } = section;
  return (
    <section class="notifications-day">
      <h2>
        {day === "earlier" ? niceDateTime(date, { hideTime: true }) : getHeading[day]()}{" "}
        <small class="insignificant">{niceDateTime(date, WEEKDAY)}</small>
      </h2>
      {groups.length === 0 && <p class="insignificant">{isSettled ? t("You're all caught up.") : "…"}</p>}
      <ul>
        {groups.map((group: DisplayGroup) => (
          <TimelineRow key={group._ids ?? group.id} rowKey={group._ids ?? group.id ?? ""}>
            <NotificationItem notification={group} />
          </TimelineRow>
        ))}
      </ul>
    </section>
  );
}

/**
 * Five placeholder rows, hidden from screen readers, hold the space until the first groups can be
 * drawn.
 */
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
