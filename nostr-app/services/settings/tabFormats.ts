import {
  DEFAULT_NOTIFICATION_TABS,
  type FeedTab,
  NOTIFICATION_FILTERS,
  type NotificationFilter,
  type NotificationTab,
} from "../constants/tabs.ts";
import { isObject, listOf, readAsNumber } from "./formats.ts";

function readFeedTab(value: unknown): FeedTab | undefined {
  if (!isObject(value) || typeof value.id !== "string" || !value.id || typeof value.label !== "string") {
    return undefined;
  }
  const { id, label, builtin, hideReplies, hidden } = value;
  const kinds = listOf(readAsNumber)(value.kinds);
  return {
    id,
    ...(typeof builtin === "string" && { builtin }),
    label,
    ...(typeof hideReplies === "boolean" && { hideReplies }),
    ...(kinds && { kinds }),
    ...(typeof hidden === "boolean" && { hidden }),
  };
}

export function readFeedTabs(value: unknown): FeedTab[] | undefined {
  const tabs = listOf(readFeedTab)(value);
  return tabs?.length ? tabs : undefined;
}

/** The form in which notification tabs are written now. */
export const NOTIFICATION_TABS_VERSION = 3;

/** Filters that came later, the tabs that the client gives them to, and the first version of the list that has them. */
const ADDED_FILTERS: { filter: NotificationFilter; tabs: string[]; since: number }[] = [
  { filter: "highlights", tabs: ["all"], since: 1 },
  { filter: "pollResponses", tabs: ["all", "reactions"], since: 2 },
  { filter: "highlights", tabs: ["mentions"], since: 3 },
];

function readNotificationTab(value: unknown, version: number): NotificationTab | undefined {
  if (!isObject(value) || !Array.isArray(value.filters)) return undefined;
  const { id, label, hidden, filters } = value;
  if (typeof id !== "string" || !id || typeof label !== "string" || !label) return undefined;
  const builtinTab = DEFAULT_NOTIFICATION_TABS.find((tab) => tab.id === id);
  const added = ADDED_FILTERS.filter(
    ({ tabs, since }) => version < since && tabs.includes(builtinTab?.id ?? ""),
  );
  return {
    id,
    ...(builtinTab && { builtin: builtinTab.builtin }),
    label: builtinTab?.label ?? label,
    filters: NOTIFICATION_FILTERS.filter(
      (filter) => filters.includes(filter) || added.some((one) => one.filter === filter),
    ),
    hidden: hidden === true,
  };
}

/** Lists of which no tab could be seen, or without the tab for everything, give way to the default. */
export function readNotificationTabs(
  value: unknown,
  version = NOTIFICATION_TABS_VERSION,
): NotificationTab[] | undefined {
  const tabs = listOf((tab) => readNotificationTab(tab, version))(value) ?? [];
  const isUsable =
    new Set(tabs.map(({ id }) => id)).size === tabs.length &&
    tabs.some(({ builtin }) => builtin === "all") &&
    tabs.some(({ hidden }) => !hidden);
  return isUsable ? tabs : undefined;
}
