import { proxy } from "valtio";
import { clientApi } from "../../core/api/clients.ts";
import { getBarredState, isFromBarred, watchBarredPeople } from "../../core/state/barredPeople.ts";
import { states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { deepFreeze } from "../../core/util/deepFreeze.ts";
import { whenVisible } from "../../core/util/whenVisible.ts";
import { PagedList, type PagedListState } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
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
  /** Page after page held nothing new: the next ones come only when somebody asks for them. */
  isPaused: boolean;
  /** It could not be loaded anew: newer ones may be missing. */
  isOutdated: boolean;
  /** Whether the last load was to replace what is shown */
  isReload: boolean;
}>({ phase: "start", hasMore: false, isPaused: false, isOutdated: false, isReload: true });

type Item = NotificationGroup | ServerNotification;
let wanted: NotificationParams | undefined;
let places: Restartable<NotificationPages> | undefined;
/** What is shown. Older members of a group bring it up again on later pages, and some servers repeat a page. */
let shownKeys = new Set<string | undefined>();
let newest: Item | undefined;

const getKey = (item: Item) => ("mostRecentNotificationId" in item ? item.groupKey : item.id);
const getID = (item: Item | undefined) =>
  item && String(("mostRecentNotificationId" in item && item.mostRecentNotificationId) || item.id);

/** Stands for the list as long as no newer one has taken its place. */
export const getListToken = (): object | undefined => places?.current;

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

const list = new PagedList<Item>({
  async fetchItems(isFirst) {
    places ??= new Restartable(() => notificationsIterator(wanted));
    return places.read(isFirst, async (pages) => {
      const items = expandNotificationGroups((await pages.next()).value);
      if (isFirst) [newest] = items;
      return { value: items, isLast: !pages.hasMore };
    });
  },
});

/** Puts what has come into the list, which others shorten meanwhile. */
function show(isNew: boolean, items: readonly Item[]): void {
  if (isNew) shownKeys = new Set();
  const added = items.filter((item) => !getKey(item) || !shownKeys.has(getKey(item)));
  for (const item of added) {
    shownKeys.add(getKey(item));
    saveStatus(item.status, clientApi().instance, { skipThreading: true });
  }
  const groups = groupFetchedNotifications(added);
  states.notifications = deepFreeze(isNew ? groups : [...getNotifications(), ...groups]);
}

const mirror = ({ phase, hasMore, isPaused = false, isOutdated = false }: PagedListState<Item>) =>
  Object.assign(notificationsFeed, { phase, hasMore, isPaused, isOutdated, isReload: list.isReload });
list.subscribe(() => mirror(list.state));

/**
 * Loads the newest page in place of the list, or the next one behind it. An overtaken load changes nothing. Resolves to
 * whether the list has been loaded.
 */
export async function loadNotifications(isFirst: boolean, params?: NotificationParams): Promise<boolean> {
  const isNew = isFirst || !places;
  if (isNew) wanted = params;
  const askedAtMs = Date.now();
  const before = list.state.entries.length;
  if (!(await list.load(isNew))) return false;
  show(isNew, isNew ? list.state.entries : list.state.entries.slice(before));
  if (isNew) {
    const shown = newest;
    whenVisible((isLate) => {
      if (!isLate) markSeen(shown, askedAtMs);
      // Newer ones may have been seen elsewhere meanwhile, and the mark must not go back.
      else if (shown === newest) void loadNotifications(true, params);
    });
  }
  states.notificationsLastFetchTime = Date.now();
  return true;
}
