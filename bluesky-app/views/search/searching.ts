/*
 * Keeps the state of one search page in signals and decides when requests go out. A query comes in
 * from the address through `loadPageData`, or from the field through `handleInput` and then
 * `commitSearch`. `loadTabIfNeeded` fetches a tab on its first visit for that query, and
 * `loadMore` goes on from the cursor in the data layer. The results lie in that shared layer, so a
 * module-wide map notes which page asked last, and `resume` loads again if it was another one.
 */
import { scrollToTop } from "../../core/page/heldPlace.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { ViewContext } from "../../viewContext.ts";
import { TabOffsets } from "../shared/scrolling.ts";
import { hydrateAndPruneRecentProfiles } from "./recents.ts";
import { getStatusKey, readTab, SEARCH_TABS, type SearchTab, TAB_LOADERS } from "./tabs.ts";

const TYPEAHEAD_LIMIT = 8;

/** The results belong to the page that searched last: there is one place for them, and several pages may be kept. */
const lastSearchers = new WeakMap<DataLayer, Searching>();

/**
 * For `?q=cat%20` the text is "cat " and the query "cat". Without `q` both are empty, and without
 * `tab` the name is null.
 */
const readAddress = () => {
  const parameters = new URLSearchParams(window.location.search);
  const text = parameters.get("q") ?? "";
  return { text, query: text.trim(), tabName: parameters.get("tab") };
};

function setAddressQuery(query: string): void {
  const url = new URL(window.location.href);
  if (query) url.searchParams.set("q", query);
  else url.searchParams.delete("q");
  // Replaces the history entry instead of adding one, so that going back does not step through
  // former queries. The state object of the entry is handed on, or it would be lost.
  window.history.replaceState(window.history.state, "", url);
}

/**
 * Takes the message first and returns the handler, so that the result fits straight into a
 * `catch`.
 */
export const logFailure = (message: string) => (error: unknown) => console.warn(message, error);

/** What is typed and searched for on one page, and the loading of what is found. */
export class Searching extends ReactiveStore {
  readonly #dataLayer: DataLayer;
  readonly #isAuthenticated: boolean;
  readonly $activeTab = new Signal.State<SearchTab>("top");
  readonly $inputValue: Signal.State<string>;
  readonly $committedQuery: Signal.State<string>;
  readonly $showTypeahead = new Signal.State(false);
  readonly $recentProfilesLoading = new Signal.State(true);
  /**
   * Tabs already asked for under the committed query, including those still under way or failed.
   */
  readonly loadedTabs = new Set<SearchTab>();
  readonly #tabScrollState = new TabOffsets<SearchTab>();

  constructor({ dataLayer, isAuthenticated }: ViewContext) {
    super("searchView");
    this.#dataLayer = dataLayer;
    this.#isAuthenticated = isAuthenticated;
    const { text, query } = readAddress();
    // With the blank at its end, after which one goes on typing.
    this.$inputValue = new Signal.State(text);
    this.$committedQuery = new Signal.State(query);
  }

  /** Visitors search for people only. */
  getActiveTab(): SearchTab {
    return this.#isAuthenticated ? this.$activeTab.get() : "profiles";
  }

  /**
   * Read without tracking, so that an effect calling the loading code does not come to depend on
   * the tab.
   */
  #readActiveTab(): SearchTab {
    return untrack(() => this.getActiveTab());
  }
  #readQuery(): string {
    return untrack(() => this.$committedQuery.get());
  }

  // Loading

  loadPageData(): void {
    const { text, query, tabName } = readAddress();
    // Set before the loading below, which asks for the active tab. For visitors that remains
    // "profiles", whatever the address names.
    if (tabName) this.$activeTab.set(readTab(tabName));
    if (query) {
      this.$inputValue.set(text);
      this.$showTypeahead.set(false);
      this.$committedQuery.set(query);
      // Otherwise a tab visited for the former query would count as loaded, and its results would
      // not be fetched.
      this.#forgetTabs();
      this.loadTabIfNeeded(this.#readActiveTab());
    }
    this.#loadRecentProfiles().catch(logFailure("Could not tidy the recent profiles"));
  }

  async #loadRecentProfiles(): Promise<void> {
    try {
      // Visitors skip the work but still pass through `finally`, so the loading flag falls for
      // them too, as it does after a failure.
      if (this.#isAuthenticated) await hydrateAndPruneRecentProfiles(this.#dataLayer);
    } finally {
      this.$recentProfilesLoading.set(false);
    }
  }

  /** For a page that is shown again: another query may have led there, and another page may have searched meanwhile. */
  resume(): void {
    const { query } = readAddress();
    // An address without a query does not count as a change: the page then keeps the query it has.
    if (query && query !== this.#readQuery()) {
      this.loadPageData();
      return;
    }
    // No other page has asked since, so the shared results are still those of this one.
    if (lastSearchers.get(this.#dataLayer) === this) return;
    if (untrack(() => this.$showTypeahead.get())) {
      this.#loadTypeahead(untrack(() => this.$inputValue.get()).trim());
    }
    // The scroll offsets are kept, unlike in `#forgetTabs`, because the query is still the same.
    this.loadedTabs.clear();
    this.loadTabIfNeeded(this.#readActiveTab());
  }

  loadTabIfNeeded(tab: SearchTab): void {
    const query = this.#readQuery();
    if (!query) return;
    if (this.loadedTabs.has(tab)) {
      // Only what has failed.
      void this.#dataLayer.requests.tryAgain(getStatusKey(tab, query));
      return;
    }
    // Noted before the answer arrives, so that a second call meanwhile does not start the loader
    // again.
    this.loadedTabs.add(tab);
    void this.#runLoader(tab);
  }

  async loadMore(tab: SearchTab): Promise<void> {
    const { derived } = this.#dataLayer;
    const cursors = {
      top: derived.$postSearchCursorTop,
      latest: derived.$postSearchCursorLatest,
      profiles: derived.$profileSearchCursor,
      feeds: derived.$feedSearchCursor,
    };
    // Without a cursor there is nothing to go on from, and no request is made.
    const cursor = untrack(() => cursors[tab].get());
    if (cursor) await this.#runLoader(tab, cursor);
  }

  async #runLoader(tab: SearchTab, cursor?: string): Promise<void> {
    const { requests } = this.#dataLayer;
    const query = this.#readQuery();
    const { loader, limit } = TAB_LOADERS[tab];
    lastSearchers.set(this.#dataLayer, this);
    try {
      await requests[loader](query, cursor ? { limit, cursor } : { limit });
    } catch (error) {
      console.error("Failed to load search results", error);
    }
  }

  #loadTypeahead(query: string): void {
    lastSearchers.set(this.#dataLayer, this);
    this.#dataLayer.requests
      .loadSearchTypeahead(query, { limit: TYPEAHEAD_LIMIT })
      .catch(logFailure("Typeahead search failed"));
  }

  #forgetTabs(): void {
    this.loadedTabs.clear();
    this.#tabScrollState.clear();
  }

  // What the reader types

  handleInput(value: string): void {
    const query = value.trim();
    if (!query) {
      // The reset empties the field's signal as well, so the typed blanks are put back after it.
      this.resetSearchState();
      this.$inputValue.set(value);
      return;
    }
    this.$inputValue.set(value);
    // The committed query and its results stay untouched until the next commit; they are merely
    // hidden behind the suggestions.
    this.$showTypeahead.set(true);
    this.#loadTypeahead(query);
  }

  /** Tells whether there was anything to search for. */
  commitSearch(): boolean {
    const query = untrack(() => this.$inputValue.get()).trim();
    if (!query) return false;
    if (this.#isAuthenticated) {
      this.#dataLayer.mutations.addRecentSearch(query).catch(logFailure("Could not keep the recent search"));
    }
    this.$showTypeahead.set(false);
    // Compared before the new query is set, since afterwards both would be equal. Committing "cat"
    // twice keeps the visited tabs and their offsets, and `loadTabIfNeeded` then does no more than
    // try a failed request again.
    const hasChanged = query !== this.#readQuery();
    this.$committedQuery.set(query);
    setAddressQuery(query);
    if (hasChanged) this.#forgetTabs();
    this.loadTabIfNeeded(this.#readActiveTab());
    return true;
  }

  resetSearchState(): void {
    this.$inputValue.set("");
    this.$committedQuery.set("");
    this.$showTypeahead.set(false);
    this.#forgetTabs();
    setAddressQuery("");
    this.#loadTypeahead("");
    // The loaders are run with an empty query to clear what they found before. Visitors use the
    // people search alone, so just that one is cleared for them.
    const tabs = this.#isAuthenticated ? SEARCH_TABS.map(({ value }) => value) : (["profiles"] as const);
    for (const tab of tabs) {
      this.#dataLayer.requests[TAB_LOADERS[tab].loader]("").catch(logFailure("Could not clear the results"));
    }
  }

  /** Each tab is found where it was left; a press on the chosen one leads to its top. */
  async handleTabChange(tab: SearchTab): Promise<void> {
    const before = this.#readActiveTab();
    if (tab === before) {
      scrollToTop();
      return;
    }
    // Stored while the old tab is still the active one; once the signal changes, the scroll
    // position no longer belongs to it.
    this.#tabScrollState.store(before);
    this.$activeTab.set(tab);
    this.loadTabIfNeeded(tab);
    await this.#tabScrollState.restore(tab);
  }
}
