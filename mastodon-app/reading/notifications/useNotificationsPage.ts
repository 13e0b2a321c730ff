import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { states } from "../../core/state/states.ts";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { isDeckOrSheetOpen } from "../timeline/isDeckOrSheetOpen.ts";
import { useScrollDirection } from "../timeline/useScrollDirection.ts";
import { useScrollRest } from "../timeline/useScrollRest.ts";
import { wantsMentionsPage } from "./arrangeNotifications.ts";
import { getListToken, getNotifications, loadNotifications, notificationsFeed } from "./notificationsFeed.ts";
import { type KeptExtras, useNotificationExtras } from "./useNotificationExtras.ts";

const AWAY_MS = 3000;
const TOP_PX = 16;
/** Requests to follow have a block of their own. */
const WANTED = { excludeTypes: ["follow_request"] };

/** How the mentions are offered, once it is known whether there are many */
export type MentionsWay = "link" | "choice" | undefined;

interface Kept {
  list: object | undefined;
  extras: KeptExtras;
  mentionsWay: MentionsWay;
  onlyMentions: boolean;
  scrollTop: number;
}
const memory = new HistoryMemory<Kept>();

/** The page as somebody has left it, or as it begins */
function useKeptPage(column: RefObject<HTMLElement>) {
  const getPlace = useHistoryKey();
  const [kept] = useState(() => memory.get(getPlace()));
  // The popover may have loaded the list anew, and then nobody knows the place any more.
  const [isListKept] = useState(() => Boolean(kept && kept.list === getListToken()));
  const extras = useNotificationExtras(kept?.extras);
  const [mentionsWay, setMentionsWay] = useState(kept?.mentionsWay);
  const [onlyMentions, setOnlyMentions] = useState(kept?.onlyMentions ?? false);

  const scrollTop = useRef((isListKept && kept?.scrollTop) || 0);
  const { announcements, followRequests, policy, annualReport } = extras;
  const newest = useRef<Omit<Kept, "list" | "scrollTop">>();
  newest.current = extras.isSettled
    ? { extras: { announcements, followRequests, policy, annualReport }, mentionsWay, onlyMentions }
    : undefined;
  useScrollRest(column, (element) => {
    scrollTop.current = element.scrollTop;
  });
  useLayoutEffect(() => {
    column.current?.scrollTo({ top: scrollTop.current, behavior: "instant" });
    return () => {
      const page = newest.current;
      if (page) memory.set(getPlace(), { ...page, list: getListToken(), scrollTop: scrollTop.current });
    };
  }, []);
  return { isListKept, extras, mentionsWay, setMentionsWay, onlyMentions, setOnlyMentions, scrollTop };
}

/** What the notifications page shows, and when it asks for news: also by itself, when nobody is reading. */
export function useNotificationsPage(column: RefObject<HTMLElement>, isColumn: boolean) {
  const { isListKept, setMentionsWay, scrollTop, ...page } = useKeptPage(column);
  const { notificationsShowNew, settings } = useSnapshot(states);
  const [isHeaderHidden, setHeaderHidden] = useState(false);
  const hiddenAt = useRef(0);

  async function reload() {
    const loading = loadNotifications(true, WANTED);
    void page.extras.reload(loading);
    const isLoaded = await loading;
    const groups = getNotifications();
    // Once there is a page for the mentions, the way to it stays.
    if (!isLoaded || isColumn || groups.length === 0) return;
    setMentionsWay((way) => (way === "link" || wantsMentionsPage(groups) ? "link" : "choice"));
  }
  const isAtTop = () => (column.current?.scrollTop ?? 0) < TOP_PX;
  function refresh(isReturn = false) {
    const mayReload = notificationsFeed.phase !== "loading" && states.settings.autoRefresh && isAtTop();
    if (mayReload && (isReturn || globalThis.__IDLE__) && !isDeckOrSheetOpen()) void reload();
  }

  useEffect(() => void (isListKept ? page.extras.reload() : reload()), []);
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
    column,
    ({ scrollDirection, reachStart, nearReachStart }) => {
      setHeaderHidden(settings.autoHideBars && scrollDirection === "end" && !nearReachStart);
      if (reachStart && notificationsFeed.phase !== "loading") void reload();
    },
    scrollTop.current,
  );
  return { ...page, isHeaderHidden, isAtTop, reload };
}
