import { scrollToTop } from "../../core/page/heldPlace.ts";
import type { PageShowDetail } from "../../core/router.ts";
import { Signal, untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { TabOffsets } from "../shared/scrolling.ts";
import type { DrawnFeeds } from "./drawnFeeds.ts";
import type { HomeFeeds } from "./feeds.ts";
import type { SeenPostObservers } from "./seenPosts.ts";

interface Collaborators {
  feeds: HomeFeeds;
  drawnFeeds: DrawnFeeds;
  seenPosts: SeenPostObservers | null;
  mutations: DataLayer["mutations"];
}

/** The reader's way from feed to feed: each is found where it was left. */
export class FeedTabs {
  readonly #with: Collaborators;
  readonly #feedScrollState = new TabOffsets();
  #uriAtHide: string | null = null;
  readonly $isReloadingFeed = new Signal.State(false);

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  #readSelectedUri(): string {
    return untrack(() => this.#with.feeds.getSelectedUri());
  }

  async scrollAndReloadFeed(): Promise<void> {
    scrollToTop();
    this.$isReloadingFeed.set(true);
    try {
      await this.#with.feeds.loadPage(this.#readSelectedUri(), { reload: true });
    } finally {
      this.$isReloadingFeed.set(false);
    }
  }

  async handleTabClick(uri: string): Promise<void> {
    const { feeds, drawnFeeds, mutations, seenPosts } = this.#with;
    const before = this.#readSelectedUri();
    if (uri === before) {
      await this.scrollAndReloadFeed();
      return;
    }
    this.#feedScrollState.store(before);
    drawnFeeds.$materializedFeedUris.add(before);
    mutations.setSelectedFeedUri(uri);
    feeds.retrySelectedFeed();
    feeds.reloadFeedWithoutOthers();
    await this.#feedScrollState.restore(uri);
    seenPosts?.check(uri);
  }

  handlePageHide(): void {
    // Left twice when the reader turns back before the next page has come; only the first time counts.
    this.#uriAtHide ??= this.#readSelectedUri();
  }

  /** Another screen may have chosen another feed; the offset that was restored belongs to the old one. */
  async handlePageShow({ scrollY }: PageShowDetail): Promise<void> {
    this.#with.feeds.reloadFeedWithoutOthers();
    const selectedUri = this.#readSelectedUri();
    const uriBefore = this.#uriAtHide;
    this.#uriAtHide = null;
    if (uriBefore === null) return;
    this.#with.feeds.retrySelectedFeed();
    if (uriBefore === selectedUri) return;
    this.#feedScrollState.store(uriBefore, scrollY);
    await this.#feedScrollState.restore(selectedUri);
  }
}
