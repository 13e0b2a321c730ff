import type { NostrEvent } from "nostr-tools/core";
import { LongFormArticle } from "nostr-tools/kinds";
import { getFirstTagValue } from "./tags.ts";

type Dated = Pick<NostrEvent, "id" | "created_at">;

/** A device's clock may be a day slow; what is dated further ahead wants to stay on top. */
const MAX_SECONDS_AHEAD = 2 * 24 * 60 * 60;

export function isTooFarAhead({ created_at }: Pick<NostrEvent, "created_at">): boolean {
  return created_at > Date.now() / 1000 + MAX_SECONDS_AHEAD;
}

/** Positive when `a` is newer. Of one second, the event with the smaller id counts as the newer one. */
export function compareEvents(a: Dated, b: Dated): number {
  if (a.created_at !== b.created_at) return a.created_at - b.created_at;
  if (a.id === b.id) return 0;
  return a.id < b.id ? 1 : -1;
}

/** Sorts the given array. */
export function sortEventsNewestFirst<T extends Dated>(events: T[]): T[] {
  return events.sort((a, b) => compareEvents(b, a));
}

/** Sorts the given array. */
export function getLatestEvent<T extends Dated>(events: T[]): T | undefined {
  return events.sort((a, b) => b.created_at - a.created_at)[0];
}

/** Seconds: the date that people are shown. An article keeps that of its first publication. */
export function getEventTimestamp(event: Pick<NostrEvent, "kind" | "tags" | "created_at">): number {
  if (event.kind !== LongFormArticle) return event.created_at;
  const publishedAt = getFirstTagValue(event, "published_at") ?? "";
  const timestamp = /^\d+$/.test(publishedAt) ? Number(publishedAt) : Number.NaN;
  return Number.isSafeInteger(timestamp) && timestamp <= event.created_at ? timestamp : event.created_at;
}

interface TimedItem<T> {
  item: T;
  event: NostrEvent;
  timestamp: number;
}

/** Negative when `a` stands above `b` in a timeline. */
function compareTimedItems<T>(a: TimedItem<T>, b: TimedItem<T>): number {
  return b.timestamp - a.timestamp || compareEvents(b.event, a.event);
}

/**
 * Puts the items in the order of a timeline, newest first. They must come newest first by `created_at`: only articles,
 * dated by their publication, move. Gives the list itself when it already is in order.
 */
export function sortItemsByTimestamp<T>(items: T[], getEvent: (item: T) => NostrEvent): T[] {
  const timed = items.map((item) => {
    const event = getEvent(item);
    return { item, event, timestamp: getEventTimestamp(event) };
  });
  const isInOrder = timed.every((item, index) => {
    const previous = timed[index - 1];
    return !previous || compareTimedItems(previous, item) <= 0;
  });
  if (isInOrder) return items;

  const isMoved = ({ event, timestamp }: TimedItem<T>) => timestamp !== event.created_at;
  const articles = timed.filter(isMoved).sort(compareTimedItems);
  let next = 0;
  const merged: T[] = [];
  for (const item of timed) {
    if (isMoved(item)) continue;
    for (
      let article = articles[next];
      article && compareTimedItems(article, item) < 0;
      article = articles[++next]
    ) {
      merged.push(article.item);
    }
    merged.push(item.item);
  }
  return [...merged, ...articles.slice(next).map(({ item }) => item)];
}

export function sortEventsByTimestamp(events: NostrEvent[]): NostrEvent[] {
  return sortItemsByTimestamp(events, (event) => event);
}

export function splitEventsBySince(
  events: NostrEvent[],
  since?: number,
): { recentEvents: NostrEvent[]; historicalEvents: NostrEvent[] } {
  if (since === undefined) return { recentEvents: events, historicalEvents: [] };
  const isRecent = (event: NostrEvent) => getEventTimestamp(event) > since;
  return {
    recentEvents: events.filter(isRecent),
    historicalEvents: events.filter((event) => !isRecent(event)),
  };
}

/** How many of the items, newest first, reach from the top to the last one that is not older than `since`. */
export function countItemsSince<T>(
  items: T[],
  since: number | undefined,
  getEvent: (item: T) => NostrEvent,
): number {
  if (since === undefined) return items.length;
  return items.findLastIndex((item) => getEventTimestamp(getEvent(item)) >= since) + 1;
}
