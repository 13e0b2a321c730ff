import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getStatus, saveStatus, statusKey, updateStatus } from "../../core/state/statuses.ts";
import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { toPlain } from "../../core/util/toPlain.ts";
import { isGroup, listPosts, type TimelineEntry } from "./grouping.ts";
import { getPlaceID, type WindowPlace } from "./timelineWindow.ts";

/** What stood where, in pixels below the upper edge of the column */
export interface ScrollAnchor {
  itemId: string;
  offset: number;
}

export interface StoredWindow {
  place: WindowPlace;
  updatedAt: number;
  scrollAnchor?: ScrollAnchor;
}

/** A fifth of what a site may store. Long posts would take the room of sign-ins and unsent words. */
const LONGEST = 1_000_000;

const STALE_MS = 900_000;
const BATCH_SIZE = 20;

const getKey = (id: string) => `timeline2-${id}`;

export const isStale = ({ updatedAt }: StoredWindow): boolean => Date.now() - updatedAt > STALE_MS;

const isEntry = (value: unknown): value is TimelineEntry =>
  isRecord(value) && ("items" in value ? Array.isArray(value.items) : isRecord(value.account));

const isAnchor = (value: unknown): value is ScrollAnchor =>
  isRecord(value) && typeof value.itemId === "string" && typeof value.offset === "number";

const readText = (value: unknown) => (typeof value === "string" ? value : undefined);

/** What was on the screen when the page was last open, with its posts put back in their place */
export function readWindow(id: string, instance: string): StoredWindow | undefined {
  const kept = store.account.get(getKey(id), isRecord);
  const entries = Array.isArray(kept?.items) ? kept.items.filter(isEntry) : [];
  if (!kept || entries.length === 0) return undefined;
  for (const post of listPosts(entries)) {
    saveStatus(post, instance, { override: false, sync: true, skipThreading: true, skipUnfurling: true });
  }
  const stored = {
    updatedAt: typeof kept.updatedAt === "number" ? kept.updatedAt : 0,
    scrollAnchor: isAnchor(kept.scrollAnchor) ? kept.scrollAnchor : undefined,
  };
  return {
    ...stored,
    place: {
      entries,
      minID: readText(kept.minID),
      maxID: readText(kept.maxID),
      showNewer: kept.showNewer === true || Date.now() - stored.updatedAt > STALE_MS,
      showOlder: kept.showOlder !== false,
    },
  };
}

/** As much of the window as there is room for, from the post that its reader sees. The rest can be asked for again. */
function fitIn(place: WindowPlace, seenKey: string | undefined, instance: string): WindowPlace {
  const { entries, minID, maxID, showNewer, showOlder } = place;
  const lengths = entries.map((entry) => JSON.stringify(entry).length);
  if (lengths.reduce((sum, length) => sum + length, 0) <= LONGEST) return place;
  const isSeen = (entry: TimelineEntry) =>
    listPosts([entry]).some(({ id, reblog }) =>
      [id, reblog?.id].some((one) => one && statusKey(one, instance) === seenKey),
    );
  const start = Math.max(0, entries.findIndex(isSeen));
  let end = start;
  for (let room = LONGEST; end < entries.length; end++) {
    room -= lengths[end] ?? 0;
    if (room < 0) break;
  }
  const fitting = entries.slice(start, end);
  return {
    entries: fitting,
    minID: start > 0 ? getPlaceID(fitting[0]) : minID,
    maxID: end < entries.length ? getPlaceID(fitting.at(-1)) : maxID,
    showNewer: showNewer || start > 0,
    showOlder: showOlder || end < entries.length,
  };
}

/** Keeps the window with its posts as they are by now: a like given since stays given. */
export function keepWindow(
  id: string,
  instance: string,
  { place, updatedAt, scrollAnchor }: StoredWindow,
): void {
  const renew = (post: StoredStatus): StoredStatus => {
    const newest = getStatus(post.id, instance) ?? post;
    return newest.reblog ? { ...newest, reblog: renew(newest.reblog) } : newest;
  };
  const entries = place.entries.map((entry) =>
    isGroup(entry) ? { ...entry, items: entry.items.map(renew) } : renew(entry),
  );
  const { entries: items, ...rest } = fitIn({ ...place, entries }, scrollAnchor?.itemId, instance);
  if (items.length === 0) store.account.del(getKey(id));
  else store.account.set(getKey(id), toPlain({ ...rest, items, updatedAt, scrollAnchor }));
}

/** Asks which posts of an old window are still there, and how they are now. */
export async function verifyPosts(entries: readonly TimelineEntry[], instance: string): Promise<void> {
  // Others may answer with an empty list, and everything would pass for deleted.
  if (!supportsFeature("@mastodon/fetch-multiple-statuses")) return;
  const ids = listPosts(entries).map(({ id }) => id);
  for (let start = 0; start < ids.length; start += BATCH_SIZE) {
    const asked = ids.slice(start, start + BATCH_SIZE);
    try {
      const found = await clientApi().masto.v1.statuses.fetch({ id: asked });
      for (const post of found) saveStatus(post, instance, { sync: true });
      const present = new Set(found.map(({ id }) => id));
      for (const id of asked) if (!present.has(id)) updateStatus(id, instance, { _deleted: true });
    } catch {
      // The next ones may be answered.
    }
  }
}
