import type { NostrEvent } from "nostr-tools/core";
import { compareEvents } from "../../events/eventOrder.ts";

/** The newest `count`, and with the last one all others of its second: the next page begins before that. */
export function takeNewest(events: NostrEvent[], count: number): NostrEvent[] {
  const last = events[count - 1];
  return last
    ? events.filter((event, index) => index < count || event.created_at === last.created_at)
    : events;
}

/**
 * Merges two lists that come newest first; an event of both is taken once. The limit only ends what is taken from one
 * list after the other has run out.
 */
export function mergeTwoTimelines(
  a: NostrEvent[],
  b: NostrEvent[],
  limit = Number.POSITIVE_INFINITY,
): NostrEvent[] {
  if (a.length === 0) return [...b];
  if (b.length === 0) return [...a];
  const merged: NostrEvent[] = [];
  let nextA = 0;
  let nextB = 0;
  for (let one = a[nextA], other = b[nextB]; one && other; one = a[nextA], other = b[nextB]) {
    const order = compareEvents(one, other);
    merged.push(order >= 0 ? one : other);
    if (order >= 0) nextA += 1;
    if (order <= 0) nextB += 1;
  }
  const whole = [...merged, ...a.slice(nextA), ...b.slice(nextB)];
  return takeNewest(whole, Math.max(limit, merged.length));
}

export function mergeTimelines(timelines: NostrEvent[][], limit?: number): NostrEvent[] {
  return timelines.reduce((merged, timeline) => mergeTwoTimelines(merged, timeline, limit), []);
}
