import {
  DEFAULT_NOTIFICATION_TABS,
  NOTIFICATION_FILTERS,
  type NotificationFilter,
  type NotificationTab,
} from "../../../services/constants/tabs.ts";
import { randomString } from "../../../services/util/randomString.ts";

/** Takes the filter out, or puts it at its place in the order that all tabs keep. */
export function toggleFilter(
  filters: readonly NotificationFilter[],
  toggled: NotificationFilter,
): NotificationFilter[] {
  return NOTIFICATION_FILTERS.filter((filter) => filters.includes(filter) !== (filter === toggled));
}

export function changeTab(
  tabs: readonly NotificationTab[],
  id: string,
  change: Partial<NotificationTab>,
): NotificationTab[] {
  return tabs.map((tab) => (tab.id === id ? { ...tab, ...change } : tab));
}

export function createTab(tab: Pick<NotificationTab, "label" | "filters">): NotificationTab {
  return { id: `custom-${randomString(8)}`, ...tab };
}

export const createDefaultTabs = (): NotificationTab[] => structuredClone([...DEFAULT_NOTIFICATION_TABS]);

/** There must always be one tab to look at. */
export function isOnlyVisibleTab(tabs: readonly NotificationTab[], { id }: NotificationTab): boolean {
  return tabs.every((tab) => (tab.id === id ? !tab.hidden : tab.hidden));
}
