import { ReactiveStore, SignalSet, untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { IdleWork } from "../shared/idle.ts";

/** They fill the window; the posts below them must not hold them up. */
const FIRST_POST_COUNT = 5;
const MAX_REST_DELAY_MS = 200;

type HydratedFeed = ReturnType<DataLayer["derived"]["$hydratedFeeds"]["get"]>;

/** How much of each feed stands in the page: first what is read, the rest when there is nothing better to do. */
export class DrawnFeeds extends ReactiveStore {
  readonly #derived: DataLayer["derived"];
  readonly #materializing = new IdleWork();
  readonly #completing = new IdleWork();
  /** Hidden feeds whose contents are drawn already, so that a change of tab is instant. */
  readonly $materializedFeedUris = new SignalSet<string>();
  /** Feeds of which more than the first posts are drawn. */
  readonly $completeFeedUris = new SignalSet<string>();

  constructor({ derived }: DataLayer) {
    super("homeView");
    this.#derived = derived;
  }

  /** Nobody sees a hidden feed load, and two hundred of them would fill the page with what stands for posts. */
  isReady(uri: string): boolean {
    return this.$materializedFeedUris.has(uri) && this.#derived.$hydratedFeeds.get(uri) !== null;
  }

  isDrawnWhole(uri: string): boolean {
    return (
      this.$completeFeedUris.has(uri) ||
      (this.#derived.$hydratedFeeds.get(uri)?.feed.length ?? 0) <= FIRST_POST_COUNT
    );
  }

  takeFirstPosts(feed: HydratedFeed): HydratedFeed {
    return feed && { ...feed, feed: feed.feed.slice(0, FIRST_POST_COUNT) };
  }

  scheduleMaterializeFeeds(items: readonly HydratedPinnedItem[]): void {
    const uris = items
      .map(({ uri }) => uri)
      .filter((uri) => !untrack(() => this.$materializedFeedUris.has(uri)));
    if (uris.length === 0) return;
    this.#materializing.schedule(() => {
      for (const uri of uris) this.$materializedFeedUris.add(uri);
    });
  }

  /** One feed at a time, so that no single frame has to draw them all; the one that is read comes first. */
  scheduleCompleteFeeds(feeds: readonly HydratedPinnedItem[], selectedUri: string): void {
    const isWaiting = (uri: string) =>
      !this.$completeFeedUris.has(uri) &&
      (uri === selectedUri || this.$materializedFeedUris.has(uri)) &&
      this.#derived.$hydratedFeeds.get(uri) !== null;
    const next = untrack(() => [selectedUri, ...feeds.map(({ uri }) => uri)].find(isWaiting));
    if (next === undefined) return;
    this.#completing.schedule(() => this.$completeFeedUris.add(next), { timeoutMs: MAX_REST_DELAY_MS });
  }

  cancel(): void {
    this.#materializing.cancel();
    this.#completing.cancel();
  }
}
