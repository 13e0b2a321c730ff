/*
 * Loads a list of events in one lookup, with a request for each id, and gives them as a map by
 * event id. Deleted events are left out after the lookup, so that a deletion shows without asking
 * relays again.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { isFalseZapReceipt } from "../../services/events/isFalseZapReceipt.ts";
import { clientService } from "../../services/singletons.ts";
import { useDeletedEvent } from "../contexts/DeletedEventContext.ts";
import { useLookup } from "./useLookup.ts";

export type EventsById = ReadonlyMap<string, NostrEvent>;

const NO_EVENTS: EventsById = new Map();

async function fetchEvents(ids: readonly string[]): Promise<EventsById> {
  const events = await Promise.all(
    ids.map(async (id) => {
      // A failed request counts as a missing event: otherwise one bad id would reject the whole
      // batch.
      const event = await clientService.fetchEvent(id).catch(() => undefined);
      return event && !(await isFalseZapReceipt(event)) ? event : undefined;
    }),
  );
  return new Map(events.filter((event) => event !== undefined).map((event) => [event.id, event]));
}

/**
 * Several events, by their own ids. Give the same list object until it changes: the events of the last one stay until
 * those of the next are there.
 */
export function useFetchEvents(eventIds: readonly string[]) {
  const { isEventDeleted } = useDeletedEvent();
  // Repeated ids count once: for [a, a, b] two events are enough.
  const { isFetching, latest } = useLookup(
    eventIds.length > 0 ? eventIds : undefined,
    fetchEvents,
    (events) => events.size >= new Set(eventIds).size,
  );
  const loaded = (eventIds.length > 0 && latest?.value) || NO_EVENTS;
  const eventsById = useMemo(() => {
    const kept = [...loaded].filter(([, event]) => !isEventDeleted(event));
    // The same map comes back when nothing is deleted, so that memos depending on it don't run
    // again.
    return kept.length === loaded.size ? loaded : new Map(kept);
  }, [loaded, isEventDeleted]);
  return { isFetching, eventsById };
}
