import { onPageHide, onPageShow } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";

/** So near to the top nobody has a place to lose, and the newer posts are welcome. */
const MAX_OFFSET_PX = 200;

type FeedStore = DataLayer["dataStore"]["$feeds"];

/**
 * Several pages can show one feed, and each loads it anew when it is opened. Who comes back to their place in this one
 * finds the posts that were there before; feeds that wait behind other tabs keep theirs as well. Call it before the
 * drawing is set up, which would show the other page's posts for a moment.
 */
export function keepFeeds(
  root: HTMLElement,
  { hiddenFeedItemsStore }: Pick<DataLayer, "hiddenFeedItemsStore">,
  $feeds: FeedStore,
  getKeys: () => readonly string[],
  isShown: (key: string) => boolean = () => true,
): void {
  const readFeeds = () =>
    getKeys().map((key) => ({
      key,
      page: $feeds.get(key),
      hidden: hiddenFeedItemsStore.get(key),
      wasShown: isShown(key),
    }));
  let kept: ReturnType<typeof readFeeds> = [];
  onPageHide(root, () => {
    kept = untrack(readFeeds);
  });
  onPageShow(root, () => {
    for (const { key, page, hidden, wasShown } of kept.splice(0)) {
      if (wasShown && window.scrollY <= MAX_OFFSET_PX) continue;
      const last = page?.feed.at(-1);
      // Further pages and single changes leave it in the list.
      if (!page || !last || untrack(() => $feeds.get(key))?.feed.includes(last)) continue;
      $feeds.set(key, page);
      hiddenFeedItemsStore.merge(key, hidden);
    }
  });
}
