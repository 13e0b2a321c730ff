import type { NostrEvent } from "nostr-tools/core";
import { compareEvents } from "../../events/eventOrder.ts";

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
  const rest = [...a.slice(nextA), ...b.slice(nextB)];
  return [...merged, ...rest.slice(0, Math.max(limit - merged.length, 0))];
}

export function mergeTimelines(timelines: NostrEvent[][], limit?: number): NostrEvent[] {
  return timelines.reduce((merged, timeline) => mergeTwoTimelines(merged, timeline, limit), []);
}
