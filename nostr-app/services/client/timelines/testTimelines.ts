import type { NostrEvent } from "nostr-tools/core";
import { createTestSubscriptions } from "../testSubscriptions.ts";
import { createTimelines } from "./timelines.ts";

/** Timelines whose relays are played by the test, which answers in `asked`. */
export function createTestTimelines() {
  const cache = new Map<string, NostrEvent>();
  const { asked, subscribe, query } = createTestSubscriptions();
  const timelines = createTimelines({
    subscribe,
    query,
    fetchEvent: async (id) => cache.get(id),
    addEventToCache: (event) => void cache.set(event.id, event),
    getEventHints: () => [],
    database: { putEvents: async () => {} },
  });
  return { asked, timelines };
}
