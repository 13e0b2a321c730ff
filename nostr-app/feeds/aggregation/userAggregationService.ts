/*
 * Groups a feed's events by author, keeps the groups by feed id, and remembers when the reader
 * last looked at each author. A caller gets an id from `getFeedId`, groups with `aggregateByUser`
 * and stores the result with `saveAggregations`; only then can `getAggregation` and `markAsViewed`
 * find the events. Changes are told through string channels, one for each kind of change, feed and
 * person. Listeners get no data and read the new value themselves.
 */
import type { NostrEvent } from "nostr-tools/core";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { getEventTimestamp, sortEventsByTimestamp } from "../../services/events/eventOrder.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";

/** What one person has posted in a feed. */
export interface UserAggregation {
  pubkey: string;
  /** The newest first. */
  events: NostrEvent[];
  count: number;
  /** Seconds. */
  lastEventTime: number;
}

const MAX_FEEDS = 20;
const MAX_VIEWED = 10_000;
/** The same list each time, for those who compare. */
const NOTHING: NostrEvent[] = [];
/** They say how much to ask for, not what. */
const BOUNDS = ["since", "until", "limit"];

/**
 * Relays `b`, `a` with authors `x` and limit 5 give `a,b#authors:["x"]`. Only relays and field
 * names are sorted: the order of the values within a field still counts.
 */
function describeRequest({ urls, filter }: SubRequest): string {
  const fields = Object.entries(filter)
    .filter(([name, value]) => !BOUNDS.includes(name) && value !== undefined)
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([name, value]) => `${name}:${JSON.stringify(value)}`);
  // Sorts a copy, since `sort` would reorder the caller's own array.
  return `${[...urls].sort().join(",")}#${fields.join("|")}`;
}

/** The feeds that show a row for each person: who is in them, and whom the reader has looked at. In memory only. */
export function createUserAggregationService() {
  const aggregationStore = new BoundedMap<string, Map<string, NostrEvent[]>>({ maxSize: MAX_FEEDS });
  const lastViewedMap = new BoundedMap<string, number>({ maxSize: MAX_VIEWED });
  const listenersMap = new Map<string, Set<() => void>>();

  /** Returns what ends the listening. */
  function subscribe(channel: string, listener: () => void): () => void {
    const listeners = listenersMap.get(channel) ?? new Set();
    listenersMap.set(channel, listeners.add(listener));
    return () => {
      listeners.delete(listener);
      // Ending twice must do no harm: by then the channel may have a new set with other listeners,
      // which has to stay.
      if (listeners.size === 0 && listenersMap.get(channel) === listeners) listenersMap.delete(channel);
    };
  }
  function notify(channel: string): void {
    // Goes through a copy, so that a listener may subscribe or unsubscribe while it is being
    // called.
    for (const listener of [...(listenersMap.get(channel) ?? [])]) listener();
  }
  const toKey = (feedId: string, pubkey: string) => `${feedId}:${pubkey}`;
  const getAggregation = (feedId: string, pubkey: string): NostrEvent[] =>
    aggregationStore.get(feedId)?.get(pubkey) ?? NOTHING;
  const notifyAggregationChange = (feedId: string, pubkey: string) =>
    notify(`aggregation:${toKey(feedId, pubkey)}`);
  const notifyViewedTimeChange = (feedId: string, pubkey: string) =>
    notify(`viewedTime:${toKey(feedId, pubkey)}`);

  return {
    subscribe,
    notify,
    notifyAggregationChange,
    notifyViewedTimeChange,
    subscribeAggregationChange: (feedId: string, pubkey: string, listener: () => void) =>
      subscribe(`aggregation:${toKey(feedId, pubkey)}`, listener),
    subscribeViewedTimeChange: (feedId: string, pubkey: string, listener: () => void) =>
      subscribe(`viewedTime:${toKey(feedId, pubkey)}`, listener),

    /** Who has posted last comes first. */
    aggregateByUser(events: NostrEvent[]): UserAggregation[] {
      const seenKeys = new Set<string>();
      const eventsByUser = new Map<string, NostrEvent[]>();
      for (const event of events) {
        // The first event with a key wins, and later ones are left out of both the list and the
        // count.
        const key = getEventKey(event);
        if (seenKeys.has(key)) continue;
        seenKeys.add(key);
        const ofUser = eventsByUser.get(event.pubkey);
        if (ofUser) ofUser.push(event);
        else eventsByUser.set(event.pubkey, [event]);
      }
      const aggregations = [...eventsByUser].map(([pubkey, unsorted]) => {
        const sorted = sortEventsByTimestamp(unsorted);
        const lastEventTime = sorted[0] ? getEventTimestamp(sorted[0]) : 0;
        return { pubkey, events: sorted, count: sorted.length, lastEventTime };
      });
      // The sort is stable: people with equal times stay in the order in which `events` first
      // names them.
      return aggregations.sort((a, b) => b.lastEventTime - a.lastEventTime);
    },

    saveAggregations(feedId: string, aggregations: UserAggregation[]): void {
      // Replaces all that was kept for the feed. This comes before the notices, so that a listener
      // who reads at once gets the new events. Only the people in the new list are notified.
      aggregationStore.set(feedId, new Map(aggregations.map(({ pubkey, events }) => [pubkey, events])));
      for (const { pubkey } of aggregations) notifyAggregationChange(feedId, pubkey);
    },
    getAggregation,
    // Tells no listener; `void` drops the result of `delete`.
    clearAggregations: (feedId: string): void => void aggregationStore.delete(feedId),

    /** Equal for equal feeds, however their relays, fields and kinds are ordered. */
    getFeedId(subRequests: SubRequest[], kinds: readonly number[] = []): string {
      // Numbers need the comparison, as the default sort goes by text and would put 10 before 6.
      const sortedKinds = [...kinds].sort((a, b) => a - b);
      const text = `${subRequests.map(describeRequest).join(";;")}::${sortedKinds.join(",")}`;
      let hash = 0;
      for (let index = 0; index < text.length; index++) {
        // `Math.imul` and `| 0` keep the sum a signed 32-bit number, however long the text is. For
        // `#::` it goes 35, 1143, 35491, which is `rdv` in base 36. The sign is dropped at the
        // end, so the id has no minus.
        hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
      }
      return Math.abs(hash).toString(36);
    },

    markAsViewed(feedId: string, pubkey: string): void {
      // The first event is the newest, as `aggregateByUser` has sorted them. When nothing is saved
      // for this person, the clock alone decides.
      const [newest] = getAggregation(feedId, pubkey);
      // Clocks differ: what is dated ahead of this one has been viewed, too.
      const viewedAt = Math.max(Math.floor(Date.now() / 1000), newest ? getEventTimestamp(newest) : 0);
      lastViewedMap.set(toKey(feedId, pubkey), viewedAt);
      notifyViewedTimeChange(feedId, pubkey);
    },
    markAsUnviewed(feedId: string, pubkey: string): void {
      // Without an entry `getLastViewedTime` gives 0 again.
      lastViewedMap.delete(toKey(feedId, pubkey));
      notifyViewedTimeChange(feedId, pubkey);
    },
    /** Seconds; 0 when the reader has not looked. */
    getLastViewedTime: (feedId: string, pubkey: string): number =>
      lastViewedMap.get(toKey(feedId, pubkey)) ?? 0,
  };
}

export type UserAggregationService = ReturnType<typeof createUserAggregationService>;

/**
 * The instance that the app's modules share; its state lasts as long as the page is loaded.
 */
export const userAggregationService = createUserAggregationService();
