import { untrack } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { FeedViewPost } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HiddenFeedItems, HiddenFeedItemsStore } from "../../dataLayer/hiddenFeedItemsStore.ts";
import type { PluginHandler } from "../pluginHandler.ts";
import { isRecord } from "../readers.ts";
import { replaceVerdicts } from "./verdicts.ts";

/** How long a page of a feed is held back for one filter. */
const PAGE_LIMIT_MS = 3000;
/** What is shown already can wait longer, but one filter that hangs must not keep the others' verdicts back. */
const REFRESH_LIMIT_MS = 10_000;
/** A filter that asks for a refresh whenever it is called would otherwise take all of the page's time. */
const REQUEST_PAUSE_MS = 1000;

interface FeedPage {
  feed: readonly FeedViewPost[];
}
interface Verdicts {
  hidden: HiddenFeedItems;
  /** Those of filters that have let the limit pass. */
  overdue: Promise<unknown>[];
}

/** Hides from feeds what plugins want hidden. */
export class PluginFeedFilters {
  readonly #filters: Iterable<PluginHandler>;
  readonly #dataLayer: DataLayer;
  readonly #hiddenItems: HiddenFeedItemsStore;
  /** The newest refresh of each feed; an older one that ends later writes nothing. */
  readonly #refreshes = new Map<string, symbol>();
  /** Feeds that are about to be judged again. */
  readonly #dueFeeds = new Set<string>();
  /** What plugins want judged again; null stands for all feeds. */
  readonly #requested = new Set<string | null>();
  #isPausing = false;

  constructor(filters: Iterable<PluginHandler>, dataLayer: DataLayer, hiddenItems: HiddenFeedItemsStore) {
    this.#filters = filters;
    this.#dataLayer = dataLayer;
    this.#hiddenItems = hiddenItems;
  }

  /**
   * The posts that any filter wants hidden; no filter can show what another one hid. All are asked at once, so that
   * a slow one doesn't hold back the others' verdicts.
   */
  async getFilteredFeedItems(feedUri: string, page: FeedPage): Promise<HiddenFeedItems> {
    return (await this.#judge(feedUri, page, REFRESH_LIMIT_MS)).hidden;
  }

  async #judge(feedUri: string, { feed }: FeedPage, limitMs: number): Promise<Verdicts> {
    const hidden: Record<string, boolean> = {};
    const overdue: Promise<unknown>[] = [];
    const ask = async (filter: PluginHandler) => {
      try {
        const answer = await filter.callWithin(limitMs, feedUri, feed);
        if (!isRecord(answer)) return;
        for (const [uri, isShown] of Object.entries(answer)) if (isShown === false) hidden[uri] = false;
      } catch (error) {
        console.error(`Plugin ${filter.pluginId} feed filter raised an exception`, error);
        if (filter.overdueAnswer) overdue.push(filter.overdueAnswer);
      }
    };
    await Promise.all([...this.#filters].map(ask));
    return { hidden, overdue };
  }

  /** For a page that waits to be shown. Filters that need longer judge it once they are free again. */
  async judgePage(feedUri: string, page: FeedPage): Promise<HiddenFeedItems> {
    const { hidden, overdue } = await this.#judge(feedUri, page, PAGE_LIMIT_MS);
    for (const answer of overdue) void answer.then(() => this.#refreshSoon(feedUri));
    return hidden;
  }

  /** Once, however many pages have waited for the same answer. */
  async #refreshSoon(feedUri: string): Promise<void> {
    if (this.#dueFeeds.has(feedUri)) return;
    this.#dueFeeds.add(feedUri);
    // By then the page is part of its feed.
    await wait(0);
    this.#dueFeeds.delete(feedUri);
    await this.refreshFeedFilters(feedUri);
  }

  /** At a plugin's wish: at once, and what is wanted meanwhile after a pause. */
  async requestRefresh(feedURI: string | null): Promise<void> {
    this.#requested.add(feedURI);
    if (this.#isPausing) return;
    this.#isPausing = true;
    while (this.#requested.size > 0) {
      const uris = this.#requested.has(null) ? [null] : [...this.#requested];
      this.#requested.clear();
      for (const uri of uris) void this.refreshFeedFilters(uri);
      await wait(REQUEST_PAUSE_MS);
    }
    this.#isPausing = false;
  }

  /** Judges what is loaded again: one feed, or all of them. */
  async refreshFeedFilters(feedURI?: string | null): Promise<void> {
    const { $feeds } = this.#dataLayer.dataStore;
    const uris = feedURI ? [feedURI] : untrack(() => [...$feeds.keys()]);
    await Promise.all(
      uris.map(async (uri) => {
        const stored = untrack(() => $feeds.get(uri));
        if (!stored) return;
        const run = Symbol(uri);
        this.#refreshes.set(uri, run);
        const hidden = await this.getFilteredFeedItems(uri, stored);
        if (this.#refreshes.get(uri) !== run) return;
        this.#refreshes.delete(uri);
        replaceVerdicts(this.#hiddenItems, uri, stored.feed, hidden);
      }),
    );
  }
}
