import { NOTIFICATION_FILTERS, type NotificationFilter } from "../../../services/constants/tabs.ts";

/** Takes the filter out, or puts it at its place in the order that all tabs keep. */
export function toggleFilter(
  filters: readonly NotificationFilter[],
  toggled: NotificationFilter,
): NotificationFilter[] {
  return NOTIFICATION_FILTERS.filter((filter) => filters.includes(filter) !== (filter === toggled));
}
