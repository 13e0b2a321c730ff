import type { FeedViewPost } from "../../core/wire.ts";

/** What a filter looks at: bookmarks and feeds share these items. */
export type FeedItem = FeedViewPost;

/** One rule about what a feed leaves out. */
export class FeedFilter {
  /** The items that stay, in their order. */
  filterFeedItems(_items: readonly FeedItem[]): FeedItem[] {
    throw new Error("Not implemented");
  }

  static compose(...filters: FeedFilter[]): ComposedFeedFilter {
    return new ComposedFeedFilter(filters);
  }
}

/** Applies its filters in order, each to what the one before has left. */
export class ComposedFeedFilter extends FeedFilter {
  readonly #filters: readonly FeedFilter[];

  constructor(filters: readonly FeedFilter[]) {
    super();
    this.#filters = filters;
  }

  override filterFeedItems(items: readonly FeedItem[]): FeedItem[] {
    return this.#filters.reduce<FeedItem[]>((left, filter) => filter.filterFeedItems(left), [...items]);
  }
}
