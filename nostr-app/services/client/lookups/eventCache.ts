import type { NostrEvent } from "nostr-tools/core";
import { getReplaceableCoordinateFromEvent, isReplaceableKind } from "../../events/coordinates.ts";
import { compareEvents } from "../../events/eventOrder.ts";
import { BoundedMap } from "../../util/boundedMap.ts";
import type { Loader } from "../../util/loader.ts";

export const REPLACEABLE_CACHE_SIZE = 5000;

/** The events that this page has met. */
export function createEventCache(eventLoader: Loader<string, NostrEvent | undefined>) {
  const replaceableEventCacheMap = new BoundedMap<string, NostrEvent>({ maxSize: REPLACEABLE_CACHE_SIZE });

  return {
    /** Replaces what is known under the event's id, so an event from another event's content must be verified first. */
    addEventToCache(event: NostrEvent): void {
      eventLoader.replace(event.id, event);
      if (!isReplaceableKind(event.kind)) return;
      const coordinate = getReplaceableCoordinateFromEvent(event);
      const known = replaceableEventCacheMap.get(coordinate);
      if (!known || compareEvents(event, known) > 0) replaceableEventCacheMap.set(coordinate, event);
    },
    // The name is spelt so everywhere.
    getReplaeableEventFromCache: (coordinate: string) => replaceableEventCacheMap.get(coordinate),
  };
}
