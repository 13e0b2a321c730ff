import type { NostrEvent } from "nostr-tools/core";
import type { NotificationFilter } from "../../../services/constants/tabs.ts";
import { getNotificationType } from "./notificationKinds.ts";

/** More than this is told as "9+". */
export const MAX_COUNT = 10;
/** Clocks differ, but what is dated further ahead would stay new for ever. */
const MAX_SECONDS_AHEAD = 15 * 60;

/** Whether the user has not seen it yet. `seenAt` is in seconds. */
export function isNewNotification({ created_at }: NostrEvent, seenAt: number): boolean {
  return created_at > seenAt && created_at <= Date.now() / 1000 + MAX_SECONDS_AHEAD;
}

interface NewNotificationRules {
  pubkey: string;
  seenAt: number;
  /** Of the user's first tab: only what it shows counts. */
  filters: readonly NotificationFilter[];
  isAccepted: (event: NostrEvent) => Promise<boolean>;
}

/** How many of the events are news to the user, up to `MAX_COUNT`. */
export async function countNewNotifications(
  events: NostrEvent[],
  { pubkey, seenAt, filters, isAccepted }: NewNotificationRules,
): Promise<number> {
  const candidates = events.filter((event) => {
    const type = getNotificationType(event, pubkey);
    return isNewNotification(event, seenAt) && type !== null && filters.includes(type);
  });
  let count = 0;
  for (let start = 0; start < candidates.length && count < MAX_COUNT; start += MAX_COUNT) {
    const answers = await Promise.all(candidates.slice(start, start + MAX_COUNT).map(isAccepted));
    count += answers.filter(Boolean).length;
  }
  return Math.min(count, MAX_COUNT);
}
