import { filterStatuses } from "../../core/content/filters.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { takeUnseen } from "../../core/util/takeUnseen.ts";
import { PagedList } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
import { dedupeBoosts } from "./dedupeBoosts.ts";
import { groupBoosts, groupContext, isGroup, listPosts, type TimelineEntry } from "./grouping.ts";
import type { TimelineProps } from "./Timeline.tsx";

/** Where posts come from and how they are arranged: all that a list needs of its page */
type Source = Pick<
  TimelineProps,
  "fetchItems" | "checkForUpdates" | "dedupeBoosts" | "boostsCarousel" | "filterContext" | "view"
>;

/** A list that can end its load, or repeat a failed one, also after its page has gone. It holds nothing else of that. */
export interface Feed {
  list: PagedList<TimelineEntry>;
  /** The current one knows which posts have come. */
  sources: Restartable<Source>;
  /** What the next reload takes */
  newest: Source;
}

export const pickSource = (props: TimelineProps): Source => ({
  fetchItems: props.fetchItems,
  checkForUpdates: props.checkForUpdates,
  dedupeBoosts: props.dedupeBoosts,
  boostsCarousel: props.boostsCarousel,
  filterContext: props.filterContext,
  view: props.view,
});

function arrange(
  page: readonly TimelineEntry[],
  before: readonly TimelineEntry[],
  source: Source,
  instance: string,
): readonly TimelineEntry[] {
  // What came on top meanwhile has moved some of them on to this page. Pinned posts stand in their own place, too.
  const held = new Set(listPosts(before).flatMap(({ id, _pinned }) => (_pinned ? [] : [id])));
  const posts = page.filter((entry): entry is StoredStatus => !isGroup(entry) && !entry._pinned);
  const isMedia = source.view === "media";
  const pinned = page.filter((entry) => isGroup(entry) || entry._pinned);
  const others = takeUnseen(posts, held);
  const shown = filterStatuses(
    source.dedupeBoosts ? dedupeBoosts(others, instance) : others,
    source.filterContext,
  ) as readonly StoredStatus[];
  // Pictures stand side by side, each for itself.
  if (isMedia) return [...pinned, ...shown];
  return [...pinned, ...groupContext(source.boostsCarousel ? groupBoosts(shown) : shown, instance)];
}

export function createFeed(source: Source, instance: string): Feed {
  const sources = new Restartable(() => feed.newest, source);
  const list = new PagedList<TimelineEntry>({
    fetchItems: (isFirst) => sources.read(isFirst, ({ fetchItems }) => fetchItems(isFirst)),
    arrange: (page, before) => arrange(page, before, feed.newest, instance),
  });
  const feed: Feed = { list, sources, newest: source };
  return feed;
}
