/*
 * Draws the notifications column: a head with its buttons, then extras such as announcements and
 * follow requests, then the list itself. useNotificationsPage supplies the extras, the mentions
 * choice and the reload, while the loading phase comes straight from the notificationsFeed store.
 * The extras and the list both wait for extras.isSettled, so nothing is put in above lines that
 * are already being read. Key presses bubble up to the column, where handleKey turns them into
 * moves between notifications, opening one, or fetching the newest.
 */
import { useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { supportsFeature } from "../../core/api/features.ts";
import { FilterContext } from "../../core/content/filters.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isTyping } from "../../core/kit/isTyping.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { useTitle } from "../../core/kit/useTitle.ts";
import type { ColumnProps } from "../../core/start/screens.ts";
import { states } from "../../core/state/states.ts";
import { DeckHead } from "../timeline/DeckHead.tsx";
import { findNeighbour, focusItem } from "../timeline/ItemNavigation.tsx";
import { scrollToTop } from "../timeline/scrollToTop.ts";
import { RowsContext } from "../timeline/TimelineRow.tsx";
import { Announcements } from "./Announcements.tsx";
import { FilteredNotifications } from "./FilteredNotifications.tsx";
import { FollowRequests } from "./FollowRequests.tsx";
import { NotificationItem } from "./NotificationItem.tsx";
import { NotificationsList } from "./NotificationsList.tsx";
import { notificationsFeed } from "./notificationsFeed.ts";
import { PolicyButton } from "./PolicySheet.tsx";
import { type MentionsWay, useNotificationsPage } from "./useNotificationsPage.ts";
import "./notifications.css";

/** What has happened around the user, by days. */
export function NotificationsPage({ columnMode }: ColumnProps) {
  // The scrolling element, shared by the page hook, the rows' context, the list and the jump to
  // the top, so they must all hold this same ref.
  const column = useRef<HTMLDivElement>(null);
  const { notificationsShowNew } = useSnapshot(states);
  const { phase } = useSnapshot(notificationsFeed);
  const page = useNotificationsPage(column, Boolean(columnMode));
  const { extras, mentionsWay, onlyMentions, setOnlyMentions, isAtTop } = page;
  // "start" counts as loading too, so the button for new notifications can't show before the first
  // load has ended.
  const isLoading = phase === "loading" || phase === "start";
  const reload = () => void page.reload();
  // Made once by the state initializer. An object literal in the render would give RowsContext a
  // new value each time, which renders its consumers again and drops what the seen map has
  // gathered.
  const [rows] = useState(() => ({ root: column, seen: new Map() }));
  useTitle(t("Notifications"), "/notifications");

  const toTop = () => scrollToTop(column.current);
  // The reload isn't awaited, so the scroll to the top begins at once and doesn't depend on the
  // server's answer.
  function showNewest() {
    reload();
    toTop();
  }

  // The column has tabIndex -1: a script can focus it, but it is no stop for the Tab key.
  return (
    <FilterContext.Provider value="notifications">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the page listens for its own letters */}
      <div
        ref={column}
        id="notifications-page"
        class={`deck-container${onlyMentions ? " only-mentions" : ""}`}
        tabIndex={-1}
        onKeyDown={(event) => handleKey(event, showNewest)}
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
            isHidden={page.isHeaderHidden}
            onPress={toTop}
            onDoublePress={reload}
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
              <FollowRequests list={extras.followRequests} />
              <FilteredNotifications policy={extras.policy} onChange={reload} />
              {extras.annualReport && <NotificationItem notification={extras.annualReport} />}
              <MentionsChoice way={mentionsWay} isChosen={onlyMentions} onChoose={setOnlyMentions} />
            </>
          )}
          <RowsContext.Provider value={rows}>
            <NotificationsList
              onlyMentions={onlyMentions}
              isReady={extras.isSettled}
              column={column}
              isAtTop={isAtTop}
              onReload={reload}
            />
          </RowsContext.Provider>
        </div>
      </div>
    </FilterContext.Provider>
  );
}

/**
 * Works on the DOM and not on the list's data, so it depends on the class names "notification" and
 * "status-link" being kept in the markup.
 */
function handleKey(event: KeyboardEvent, showNewest: () => void): void {
  const { key, target, metaKey, ctrlKey, altKey, shiftKey, currentTarget } = event;
  if (!(target instanceof Element) || !(currentTarget instanceof HTMLElement)) return;
  if (isTyping(event)) return;
  // Leaves combinations such as Ctrl+K to the browser. The full stop below doesn't ask for this,
  // so it also works on keyboards where it needs Shift.
  const isPlain = !metaKey && !ctrlKey && !altKey && !shiftKey;
  // The notification that holds the focus or is itself focused; null when the focus is elsewhere
  // in the column.
  const focused = target.closest<HTMLElement>(".notification");
  if (key === ".") showNewest();
  else if (isPlain && (key === "j" || key === "k")) {
    // Read anew at each press, in document order, so lines that were loaded or removed since the
    // last press are taken into account. j goes one forward, k one back.
    const items = [...currentTarget.querySelectorAll<HTMLElement>(".notification")];
    focusItem(findNeighbour(currentTarget, items, key === "j" ? 1 : -1));
  } else if ((isPlain && key === "o") || (key === "Enter" && target === focused)) {
    // Enter gets here only when the notification itself has the focus; on a link or button inside
    // it, Enter keeps its own effect. Without a post link nothing happens.
    focused?.querySelector<HTMLElement>(".status-link")?.click();
  }
}

/**
 * A falsy way means that no choice is offered at all.
 */
interface MentionsChoiceProps {
  way: MentionsWay;
  isChosen: boolean;
  onChoose: (isChosen: boolean) => void;
}

/** The way to the mentions alone: a page of their own where there are many */
function MentionsChoice({ way, isChosen, onChoose }: MentionsChoiceProps) {
  // The link appears only while the filter is off. If way is "link" but isChosen is already true,
  // the checkbox stands there instead, or the user would have no means here to turn the filter
  // off.
  if (!way) return null;
  return (
    <div class="notifications-options">
      {way === "link" && !isChosen ? (
        <Link to="/mentions">
          <Icon icon="at" /> {t("Mentions")} <Icon icon="chevron-right" />
        </Link>
      ) : (
        <label>
          <input
            type="checkbox"
            checked={isChosen}
            onChange={({ currentTarget }) => onChoose(currentTarget.checked)}
          />
          {t("Only mentions")}
        </label>
      )}
    </div>
  );
}
