import { proxy } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { getBarredState, isFromBarred, watchBarredPeople } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { deepFreeze } from "../../core/util/deepFreeze.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import {
  expandNotificationGroups,
  groupFetchedNotifications,
  type NotificationPages,
  type NotificationParams,
  notificationsIterator,
} from "./fetchNotifications.ts";
import type { NotificationGroup, ServerNotification } from "./filterNotifications.ts";
import type { DisplayGroup } from "./groupNotifications.ts";

/**
 * The list in `notifications` of `states`, as far as it has been loaded. The page, a column and the popover show the same
 * one, so all of them load it here.
 */
export const notificationsFeed = proxy<{
  phase: "start" | "loading" | "default" | "error";
  hasMore: boolean;
  /** It could not be loaded anew: newer ones may be missing. */
  isOutdated: boolean;
  /** Whether the last load was to replace what is shown */
  isReload: boolean;
}>({ phase: "start", hasMore: false, isOutdated: false, isReload: true });

type Item = NotificationGroup | ServerNotification;
const runs = new LatestRun();
let pages: NotificationPages | undefined;
/** A page that has been asked for and isn't in the list yet */
const arriving = new WeakMap<NotificationPages, ReturnType<NotificationPages["next"]>>();
/** Groups of the server that are shown; their older members bring them up again on later pages. */
let shownKeys = new Set<string | undefined>();

/** When the load that overtook it has failed, a page is still to be shown. */
async function takePage(from: NotificationPages) {
  const page = arriving.get(from) ?? from.next();
  arriving.set(from, page);
  try {
    return await page;
  } catch (error) {
    arriving.delete(from);
    throw error;
  }
}

const getKey = (item: Item) => ("mostRecentNotificationId" in item ? item.groupKey : undefined);
const getID = (item: Item | undefined) =>
  item && String(("mostRecentNotificationId" in item && item.mostRecentNotificationId) || item.id);

/** Stands for the list as long as no newer one has taken its place. */
export const getListToken = (): object | undefined => pages;

/** The lines of the notifications page, newest first. */
export const getNotifications = () => states.notifications as readonly DisplayGroup[];

/** Whether nobody is in it but people whom the user has muted or blocked */
function isBarred({ account, sampleAccounts, _accounts, status }: DisplayGroup): boolean {
  const people = _accounts ?? sampleAccounts ?? [account];
  const isNobodyLeft = people.length > 0 && people.every((one) => getBarredState(one));
  return Boolean(status && isFromBarred(status)) || isNobodyLeft;
}

watchBarredPeople(() => {
  states.notifications = deepFreeze(getNotifications().filter((group) => !isBarred(group)));
});

/** Whoever has seen the newest notification has seen all. The server tells the user's other devices. */
function markSeen(newest: Item | undefined, askedAtMs: number): void {
  const id = getID(newest) ?? states.notificationsLast?.id ?? "";
  states.notificationsShowNew = false;
  states.notificationsLast = { id, askedAtMs };
  if (!newest) return;
  clientApi()
    .masto.v1.markers.create({ notifications: { lastReadId: id } })
    .catch(() => {});
}

/**
 * Loads the newest page in place of the list, or the next one behind it. An overtaken load changes nothing. Resolves to
 * whether the list has been loaded.
 */
export async function loadNotifications(isFirst: boolean, params?: NotificationParams): Promise<boolean> {
  if (!isFirst && notificationsFeed.phase === "loading") return false;
  const isNew = isFirst || !pages;
  const from = isNew || !pages ? notificationsIterator(params) : pages;
  Object.assign(notificationsFeed, { phase: "loading", isReload: isNew });
  const askedAtMs = Date.now();
  try {
    const page = await runs.run(() => takePage(from));
    if (!page) return false;
    pages = from;
    arriving.delete(from);
    if (isNew) shownKeys = new Set();
    const items = expandNotificationGroups(page.value);
    const added = items.filter((item) => !getKey(item) || !shownKeys.has(getKey(item)));
    for (const item of added) {
      shownKeys.add(getKey(item));
      saveStatus(item.status, clientApi().instance, { skipThreading: true });
    }
    const groups = deepFreeze(groupFetchedNotifications(added));
    if (isNew || items.length > 0) {
      states.notifications = isNew ? groups : deepFreeze([...getNotifications(), ...groups]);
    }
    if (isNew) markSeen(items[0], askedAtMs);
    if (isNew) notificationsFeed.isOutdated = false;
    states.notificationsLastFetchTime = Date.now();
    Object.assign(notificationsFeed, { phase: "default", hasMore: from.hasMore && items.length > 0 });
    return true;
  } catch (error) {
    console.error("[notifications]", error);
    notificationsFeed.phase = "error";
    if (isNew) notificationsFeed.isOutdated = true;
    return false;
  }
}
