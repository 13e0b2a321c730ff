import { untrack } from "../../core/signals.ts";
import type { FeedViewPost } from "../../core/wire.ts";
import type { HiddenFeedItems, HiddenFeedItemsStore } from "../../dataLayer/hiddenFeedItemsStore.ts";

/** Writes the verdicts on these posts and leaves those on all others: more may have been loaded meanwhile. */
export function replaceVerdicts(
  hiddenItems: HiddenFeedItemsStore,
  feedURI: string,
  judged: readonly FeedViewPost[],
  hidden: HiddenFeedItems,
): void {
  const verdicts = { ...untrack(() => hiddenItems.get(feedURI)) };
  for (const { post } of judged) delete verdicts[post.uri];
  hiddenItems.replace(feedURI, { ...verdicts, ...hidden });
}
