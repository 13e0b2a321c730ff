/*
 * Cuts a list of events into labelled runs, giving each event the first period whose local start
 * it has reached.
 */
import type { NostrEvent } from "nostr-tools/core";

/** Message keys. */
export const notificationTimeGroupLabels = {
  today: "Today",
  week: "This week",
  month: "This month",
  earlier: "Earlier",
} as const;

export interface TimeGroup {
  key: keyof typeof notificationTimeGroupLabels;
  label: string;
  items: NostrEvent[];
}

/** Splits events, newest first, by the days of this device's time zone. Weeks begin on Sunday. */
export function groupNotificationsByTime(events: NostrEvent[], now = new Date()): TimeGroup[] {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  // The order matters, since the first start that has passed wins. On Thursday 1 October the week
  // starts on day 1 - 4 = -3, which Date turns into 27 September.
  const starts = [
    { key: "today", startsAt: new Date(year, month, day) },
    { key: "week", startsAt: new Date(year, month, day - now.getDay()) },
    { key: "month", startsAt: new Date(year, month, 1) },
  ] as const;

  const groups: TimeGroup[] = [];
  for (const event of events) {
    const start = starts.find(({ startsAt }) => event.created_at * 1000 >= startsAt.getTime());
    const key = start?.key ?? "earlier";
    const last = groups.at(-1);
    // Only the last group is compared, so unsorted events could produce the same key twice.
    if (last?.key === key) last.items.push(event);
    else groups.push({ key, label: notificationTimeGroupLabels[key], items: [event] });
  }
  return groups;
}
