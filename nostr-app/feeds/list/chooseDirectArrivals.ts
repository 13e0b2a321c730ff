import type { NostrEvent } from "nostr-tools/core";
import {
  getEventTimestamp,
  sortEventsByTimestamp,
  splitEventsBySince,
} from "../../services/events/eventOrder.ts";
import { isInFuture } from "./feedTimeline.ts";
import type { NoteListItem } from "./noteItems.ts";

interface Shown {
  events: NostrEvent[];
  items: NoteListItem[];
  areAlgoRelays: boolean;
}

/** What takes its place in the list while somebody reads further down: all that does not belong at its top. */
export function chooseDirectArrivals(
  arrivals: NostrEvent[],
  { events, items, areAlgoRelays }: Shown,
): NostrEvent[] {
  if (areAlgoRelays) return [];
  const isPast = (event: NostrEvent) => !isInFuture(event);
  const top = items.find(({ event }) => isPast(event))?.event ?? sortEventsByTimestamp(events).find(isPast);
  return splitEventsBySince(arrivals, top && getEventTimestamp(top)).historicalEvents;
}
