import { FOLLOWING_FEED_URI } from "../../core/config.ts";
import { hasOnlyOwnPosts } from "../../core/dataHelpers.ts";
import { Signal, untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { PAGE_OPTIONS } from "./firstFeed.ts";

const MAX_PRELOADED_FEEDS = 5;

export const logFeedFailure = (error: unknown) => console.error("[home] could not load the feed", error);

const getRequestId = (feedUri: string) => `loadNextFeedPage-${feedUri}`;

/** Which feeds the start page has, which of them is read, and the loading of their posts. */
export class HomeFeeds {
  readonly #dataLayer: DataLayer;
  #isPreloading = false;
  /** What is read in place of the selected feed while that one has no tab. */
  #standIn: { uri: string; selectedUri: string } | null = null;
  /** Null until they are known. */
  readonly $items: Signal.Computed<readonly HydratedPinnedItem[] | null>;
  readonly $selectedItem: Signal.Computed<HydratedPinnedItem | null>;
  readonly #$feedContextsByFeedUri: Signal.Computed<Map<string, Map<string, string | null>>>;

  constructor(dataLayer: DataLayer) {
    const { derived } = dataLayer;
    this.#dataLayer = dataLayer;
    this.$items = derived.$hydratedPinnedItems;
    this.$selectedItem = new Signal.Computed(() => {
      const items = this.$items.get() ?? [];
      const selectedUri = derived.$selectedFeedUri.get();
      return items.find(({ uri }) => uri === selectedUri) ?? items[0] ?? null;
    });
    this.#$feedContextsByFeedUri = new Signal.Computed(() => {
      const items = this.$items.get() ?? [];
      return new Map(
        items.map(({ uri }) => {
          const feed = derived.$hydratedFeeds.get(uri)?.feed ?? [];
          return [uri, new Map(feed.map(({ post, feedContext }) => [post.uri, feedContext ?? null]))];
        }),
      );
    });
  }

  getSelectedUri(): string {
    const { derived } = this.#dataLayer;
    return this.$selectedItem.get()?.uri ?? derived.$selectedFeedUri.get() ?? FOLLOWING_FEED_URI;
  }

  /** Before each drawing: whoever has begun to read a stand-in stays with it when the selected feed's tab comes. */
  keepStandIn(): void {
    const selectedUri = this.#dataLayer.derived.$selectedFeedUri.get();
    const uri = this.$selectedItem.get()?.uri;
    if (this.#standIn && uri === this.#standIn.selectedUri) {
      this.#dataLayer.mutations.setSelectedFeedUri(this.#standIn.uri);
    }
    this.#standIn = uri && selectedUri && uri !== selectedUri ? { uri, selectedUri } : null;
  }

  forgetStandIn(): void {
    this.#standIn = null;
  }

  /** What its maker's server sent with a post, and wants back with what is told of it. */
  getFeedContext(feedUri: string, postUri: string): string | null {
    return untrack(() => this.#$feedContextsByFeedUri.get().get(feedUri)?.get(postUri) ?? null);
  }

  loadPage(uri: string, options: { reload?: boolean } = {}): Promise<unknown> {
    const item = untrack(() => this.$items.get()?.find((other) => other.uri === uri));
    const type = item?.type ?? (uri === FOLLOWING_FEED_URI ? "timeline" : "feed");
    return this.#dataLayer.requests.loadNextFeedPage({ type, uri }, { ...PAGE_OPTIONS, ...options });
  }

  /** As soon as it is known what is selected: the timeline before anything is known of the tabs. */
  loadSelectedFeed(): void {
    const uri = this.getSelectedUri();
    if (uri !== FOLLOWING_FEED_URI && this.$items.get() === null) return;
    untrack(() => {
      if (this.#isMissing(uri)) this.loadPage(uri).catch(logFeedFailure);
    });
  }

  /** For whoever comes to it: loaded beforehand it may have failed long ago. */
  retrySelectedFeed(): void {
    const uri = untrack(() => this.getSelectedUri());
    if (!this.#dataLayer.hasCachedFeed(uri)) void this.#dataLayer.requests.tryAgain(getRequestId(uri));
  }

  /** Whoever comes back after following their first people finds what these have written. */
  reloadFeedWithoutOthers(): void {
    untrack(() => {
      const uri = this.getSelectedUri();
      const page = this.#dataLayer.dataStore.$feeds.get(uri);
      const { loading } = this.#dataLayer.requests.getStatus(getRequestId(uri));
      if (loading || !page || !hasOnlyOwnPosts(page, this.#dataLayer.derived.$currentUserDid.get())) return;
      // Only its beginning would come back, and the reader may be further down.
      if (page.feed.length > PAGE_OPTIONS.limit) return;
      this.loadPage(uri, { reload: true }).catch(logFeedFailure);
    });
  }

  async preloadHiddenFeeds(): Promise<void> {
    const items = this.$items.get() ?? [];
    if (this.#isPreloading) return;
    this.#isPreloading = true;
    try {
      const selectedUri = untrack(() => this.getSelectedUri());
      const others = items.filter(({ uri }) => uri !== selectedUri).slice(0, MAX_PRELOADED_FEEDS);
      for (const { uri } of others) if (untrack(() => this.#isMissing(uri))) await this.loadPage(uri);
    } catch (error) {
      console.warn("Error preloading feeds:", error);
    } finally {
      this.#isPreloading = false;
    }
  }

  #isMissing(uri: string): boolean {
    const { loading, error } = this.#dataLayer.requests.getStatus(getRequestId(uri));
    return !loading && !error && !this.#dataLayer.hasCachedFeed(uri);
  }
}
