/*
 * Shows a handful of the newest notifications in a menu, with links to the mentions and to the
 * full page. It refreshes on opening, and again when new notifications are announced while the
 * menu is near its top. The lines come from the shared feed, so what was loaded before is visible
 * at once while refresh runs. A message or the loader takes their place only when there is no line
 * to show.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { FilterContext } from "../../core/content/filters.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { states } from "../../core/state/states.ts";
import { NotificationItem } from "./NotificationItem.tsx";
import { isNotificationShown } from "./notificationFacts.ts";
import { getNotifications, loadNotifications, notificationsFeed } from "./notificationsFeed.ts";
import "./notifications.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

/**
 * Counted after filtering, so hidden groups take up no places: of eight groups with two hidden,
 * five of the remaining six are shown.
 */
const SHOWN = 5;
/** Whoever has scrolled further is reading. */
const TOP_PX = 52;

/** The newest notifications and the ways to the others. */
export function NotificationsPopover({ onClose }: { onClose: () => void }) {
  // The list is picked out though its value isn't used: valtio renders again only for properties
  // that were read, and getNotifications below is called outside the snapshot.
  const { notificationsShowNew, notifications: _ } = useSnapshot(states);
  const { phase } = useSnapshot(notificationsFeed);
  const [hasFollowRequests, setHasFollowRequests] = useState(false);
  const content = useRef<HTMLDivElement>(null);

  async function refresh() {
    // Both requests run side by side. A failed question about follow requests becomes undefined,
    // which leaves the earlier answer standing; one entry is enough to know whether there are any.
    const [, requests] = await Promise.all([
      loadNotifications(true),
      clientApi()
        .masto.v1.followRequests.list({ limit: 1 })
        .then(
          (found) => found,
          () => undefined,
        ),
    ]);
    if (requests) setHasFollowRequests(requests.length > 0);
  }

  useEffect(() => void refresh(), []);
  // Both effects run on mount. Without this flag, opening the menu while notificationsShowNew is
  // already true would refresh twice.
  const isFirstRun = useRef(true);
  useEffect(() => {
    // The scrolling element is the menu around this content; where there is none, the position
    // counts as the top.
    const scrollTop = content.current?.closest(".szh-menu")?.scrollTop ?? 0;
    // At 40 pixels the list is renewed, at 53 it is left alone.
    if (notificationsShowNew && !isFirstRun.current && scrollTop <= TOP_PX) void refresh();
    isFirstRun.current = false;
  }, [notificationsShowNew]);

  const { instance } = clientApi();
  const shown = getNotifications()
    .filter((group) => isNotificationShown(group, instance))
    .slice(0, SHOWN);
  // Clicks on links and notifications bubble up to the outer element and close the popover.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it follows the links and buttons inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div ref={content} class="notifications-popover" onClick={onClose}>
      <h2>{t("Notifications")}</h2>
      <FilterContext.Provider value="notifications">
        {shown.map((group) => (
          <NotificationItem
            key={group._ids ?? group.id}
            notification={group}
            instance={instance}
            disableContextMenu
          />
        ))}
      </FilterContext.Provider>
      {shown.length === 0 &&
        (phase === "error" ? (
          <div class="state" role="alert">
            <p>{t("Unable to fetch notifications.")}</p>
            <TryAgain
              onRetry={(event) => {
                // Otherwise the click would reach the outer element and close the popover before
                // the new attempt could show its result.
                event?.stopPropagation();
                void refresh();
              }}
            />
          </div>
        ) : phase === "default" ? (
          <p class="state">{t("You're all caught up.")}</p>
        ) : (
          <Loader abrupt isAnswer />
        ))}
      <footer>
        <Link class="btn plain" to="/mentions">
          <Icon icon="at" /> {t("Mentions")}
        </Link>
        <Link class="btn plain" to="/notifications">
          {hasFollowRequests ? (
            <RichText
              text="<0>New</0> <1>Follow Requests</1>"
              components={[<span class="tag" />, <span />]}
            />
          ) : (
            <b>{t("See all")}</b>
          )}{" "}
          <Icon icon="arrow-right" />
        </Link>
      </footer>
    </div>
  );
}
