/*
 * Runs the search page: typing asks for suggestions, and only a commit makes the text a query,
 * which goes into the address and loads the active tab. The text, query and tab are signals that
 * draw reads, so setting one is enough to have the page redrawn. The results lie in the data
 * layer, which several pages share, so a page records itself as the last searcher when it
 * searches, and loads anew if it is shown after another one did. A tab is loaded when first needed
 * and kept until the query changes or its load fails.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import "../components/tab-bar.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, untrack } from "../signals.ts";
import { headerTemplate } from "../templates/header.ts";
import { searchIconTemplate } from "../templates/icons.ts";
import { getScrollBehavior, raf } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import { searchFieldTemplate, typeaheadTemplate } from "./search/field.ts";
import {
  hydrateAndPruneRecentProfiles,
  isRecentProfileVisible,
  recentSearchesTemplate,
} from "./search/recents.ts";
import { searchResultsTemplate } from "./search/results.ts";
import { getStatusKey, readTab, SEARCH_TABS, type SearchTab, TAB_LOADERS } from "./search/tabs.ts";

const TYPEAHEAD_LIMIT = 8;

/**
 * What one page remembers by itself. The input value is the text as it stands in the field, blanks
 * included, while the committed query is trimmed and is the one that results are loaded and drawn
 * for; the two differ while someone is typing.
 */
class SearchState extends ReactiveStore {
  $activeTab = new Signal.State<SearchTab>("top");
  $inputValue: Signal.State<string>;
  $committedQuery: Signal.State<string>;
  $showTypeahead = new Signal.State(false);
  $recentProfilesLoading = new Signal.State(true);

  constructor(query: string) {
    super("searchView");
    this.$inputValue = new Signal.State(query);
    this.$committedQuery = new Signal.State(query);
  }
}

/** The results belong to the page that searched last: there is one place for them, and several pages may be kept. */
const lastSearchers = new WeakMap<DataLayer, SearchState>();

/**
 * A missing q and one made of blanks both come out as an empty query, which callers take as no
 * search.
 */
const readAddress = () => {
  const parameters = new URLSearchParams(window.location.search);
  return { query: (parameters.get("q") ?? "").trim(), tabName: parameters.get("tab") };
};

/**
 * Replaces the current history entry, so searching several times adds no steps to the back button.
 * Other parameters, such as tab, stay as they are.
 */
function setAddressQuery(query: string): void {
  const url = new URL(window.location.href);
  if (query) url.searchParams.set("q", query);
  else url.searchParams.delete("q");
  window.history.replaceState(null, "", url);
}

/** People, posts and feeds of the network; visitors search for people only. */
export function searchView({ root, layout, context }: ScreenCall): void {
  const { dataLayer, isAuthenticated } = context;
  const { derived, requests, mutations } = dataLayer;
  const state = new SearchState(readAddress().query);
  const tabScrollState = new Map<SearchTab, number>();
  // Tabs whose first page was asked for under the committed query, including those still on their
  // way. It also decides which hidden tabs stay drawn.
  const loadedTabs = new Set<SearchTab>();

  // Read without tracking, so that an effect that happens to call these does not come to depend on
  // the query or the tab.
  const readQuery = () => untrack(() => state.$committedQuery.get());
  // Visitors have the profiles tab whatever the address or the signal says, so code that loads or
  // scrolls must ask here and not read the signal.
  const readActiveTab = () => (isAuthenticated ? untrack(() => state.$activeTab.get()) : "profiles");
  const logFailure = (message: string) => (error: unknown) => console.warn(message, error);

  /** A tab that failed is loaded anew by the next commit or visit. */
  async function runLoader(tab: SearchTab, cursor?: string): Promise<void> {
    const query = readQuery();
    const { loader, limit } = TAB_LOADERS[tab];
    // Set before the request starts, so that a page shown in the meantime already knows that the
    // shared results are no longer its own.
    lastSearchers.set(dataLayer, state);
    let hasFailed = false;
    try {
      await requests[loader](query, cursor ? { limit, cursor } : { limit });
    } catch (error) {
      console.error("Failed to load search results", error);
      hasFailed = true;
    }
    // A loader may also record its failure in the status store without throwing, so both ways are
    // looked at.
    hasFailed ||= requests.statusStore.getError(getStatusKey(tab, query)) !== null;
    // The query may have changed during the wait. If "dogs" fails after "birds" was committed, the
    // mark now stands for "birds" and must stay, or that tab would be loaded twice.
    if (hasFailed && query === readQuery()) loadedTabs.delete(tab);
  }

  function loadTabIfNeeded(tab: SearchTab): void {
    if (!readQuery() || loadedTabs.has(tab)) return;
    // Marked before the answer arrives, so that a second call during the load does not send the
    // same request again.
    loadedTabs.add(tab);
    void runLoader(tab);
  }

  async function loadMore(tab: SearchTab): Promise<void> {
    const cursor = untrack(() => {
      if (tab === "top") return derived.$postSearchCursorTop.get();
      if (tab === "latest") return derived.$postSearchCursorLatest.get();
      return tab === "feeds" ? derived.$feedSearchCursor.get() : derived.$profileSearchCursor.get();
    });
    // Without a cursor there is no further page, and the call ends without a request.
    if (cursor) await runLoader(tab, cursor);
  }

  function loadTypeahead(query: string): void {
    lastSearchers.set(dataLayer, state);
    requests
      .loadSearchTypeahead(query, { limit: TYPEAHEAD_LIMIT })
      .catch(logFailure("Typeahead search failed"));
  }

  function forgetTabs(): void {
    loadedTabs.clear();
    tabScrollState.clear();
  }

  // Empties the page and the shared results. The loaders are called directly, since
  // loadTabIfNeeded turns an empty query away. The active tab is left as it is.
  function resetSearchState(): void {
    state.$inputValue.set("");
    state.$committedQuery.set("");
    state.$showTypeahead.set(false);
    forgetTabs();
    setAddressQuery("");
    loadTypeahead("");
    // Visitors never fill the other tabs, so only the profiles loader is called for them.
    for (const tab of isAuthenticated ? SEARCH_TABS.map(({ value }) => value) : (["profiles"] as const)) {
      requests[TAB_LOADERS[tab].loader]("").catch(logFailure("Could not clear the results"));
    }
  }

  function handleInput(value: string): void {
    const query = value.trim();
    if (!query) {
      resetSearchState();
      // Puts back the blanks that the reset has just removed; otherwise a space typed first would
      // vanish from the field.
      state.$inputValue.set(value);
      return;
    }
    state.$inputValue.set(value);
    state.$showTypeahead.set(true);
    loadTypeahead(query);
  }

  function commitSearch(): void {
    const query = untrack(() => state.$inputValue.get()).trim();
    if (!query) return;
    if (isAuthenticated)
      mutations.addRecentSearch(query).catch(logFailure("Could not keep the recent search"));
    state.$showTypeahead.set(false);
    // Compared before the signal is set, since afterwards both would be equal. Committing "dogs"
    // twice keeps the loaded tabs and sends nothing new, unless the tab had failed and so lost its
    // mark.
    const hasChanged = query !== readQuery();
    state.$committedQuery.set(query);
    setAddressQuery(query);
    if (hasChanged) forgetTabs();
    loadTabIfNeeded(readActiveTab());
    root.querySelector("input")?.blur();
  }

  async function handleTabChange(tab: SearchTab): Promise<void> {
    const before = readActiveTab();
    if (tab === before) {
      if (window.scrollY > 0) window.scrollTo({ top: 0, behavior: getScrollBehavior() });
      return;
    }
    // The position must be taken before the tab changes, because the redraw hides this tab's
    // container and the height of the page changes with it.
    tabScrollState.set(before, window.scrollY);
    state.$activeTab.set(tab);
    loadTabIfNeeded(tab);
    // The chosen tab has to be drawn before the page is tall enough to scroll to its old place. A
    // tab without a stored place starts at the top.
    await raf();
    window.scrollTo({ top: tabScrollState.get(tab) ?? 0, behavior: "instant" });
  }

  function handleRecentProfileRecord(did: string): void {
    if (!isAuthenticated) return;
    mutations.addRecentSearchProfile(did).catch(logFailure("Could not keep the recent profile"));
  }

  async function loadRecentProfiles(): Promise<void> {
    try {
      if (isAuthenticated) await hydrateAndPruneRecentProfiles(dataLayer);
    } finally {
      // Set after a failure too, and for visitors, since placeholders for profiles that did not
      // arrive are drawn only while this is true.
      state.$recentProfilesLoading.set(false);
    }
  }

  // Takes the query and tab from the address, at the start and when the active navigation item is
  // clicked. The tab is set first, because the load that follows reads it. Without a query in the
  // address, the text and results stay. With one, the tabs are loaded anew even if the query is
  // the same.
  function loadPageData(): void {
    const { query, tabName } = readAddress();
    if (tabName) state.$activeTab.set(readTab(tabName));
    if (query) {
      state.$inputValue.set(query);
      state.$showTypeahead.set(false);
      state.$committedQuery.set(query);
      forgetTabs();
      loadTabIfNeeded(readActiveTab());
    }
    loadRecentProfiles().catch(logFailure("Could not tidy the recent profiles"));
  }

  function placeholderTemplate(): TemplateResult {
    const queries = isAuthenticated ? derived.$recentSearchTerms.get().map(({ q }) => q) : [];
    const isLoading = state.$recentProfilesLoading.get();
    const profiles = (isAuthenticated ? (derived.$recentSearchProfiles.get() ?? []) : []).filter(
      ({ profile }) => isRecentProfileVisible(profile) || (profile === null && isLoading),
    );
    if (queries.length > 0 || profiles.length > 0) {
      return recentSearchesTemplate({
        queries,
        profiles,
        onSelectQuery: (query) => {
          // commitSearch takes its query from the input value, so this has to come first.
          state.$inputValue.set(query);
          commitSearch();
        },
        onRemoveQuery: (query) =>
          mutations.removeRecentSearch(query).catch(logFailure("Could not remove the recent search")),
        onSelectProfile: handleRecentProfileRecord,
        onRemoveProfile: (did) =>
          mutations.removeRecentSearchProfile(did).catch(logFailure("Could not remove the recent profile")),
      });
    }
    return html`<div class="empty-state search-placeholder">
      ${searchIconTemplate()}
      ${
        isAuthenticated
          ? html`<p>Start typing to search for users, posts, and feeds.</p>`
          : html`<p>Start typing to search for users.</p>
              <p>Sign in to search for posts.</p>`
      }
    </div>`;
  }

  /** Tabs that were looked at stay drawn, so that their posts keep their heights and the reader's place. */
  function resultsTemplate(isShown: boolean): unknown {
    // Read before the early return, so that the drawing depends on both signals even while there
    // is no query.
    const query = state.$committedQuery.get();
    const activeTab = isAuthenticated ? state.$activeTab.get() : "profiles";
    if (!query) return nothing;
    return SEARCH_TABS.map(
      ({ value: tab }) => html`<div class="feed-container" ?hidden=${!isShown || tab !== activeTab}>
        ${
          tab === activeTab || loadedTabs.has(tab)
            ? searchResultsTemplate(tab, {
                context,
                query,
                onLoadMore: () => loadMore(tab),
              })
            : nothing
        }
      </div>`,
    );
  }

  function draw(): void {
    const value = state.$inputValue.get();
    const query = value.trim();
    // The text in the field decides first: blanks alone give the placeholder, even if suggestions
    // were showing. The results are drawn in each mode, but hidden outside of their own.
    const mode = !query ? "placeholder" : state.$showTypeahead.get() ? "typeahead" : "results";
    render(
      html`<div id="search-view">
        ${headerTemplate({
          title: "Search",
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          bottomItemTemplate: () => html`${searchFieldTemplate({
            value,
            placeholder: isAuthenticated ? "Search for users, posts, and feeds" : "Search for users",
            onInput: handleInput,
            onCommit: commitSearch,
            onClear: () => {
              resetSearchState();
              root.querySelector("input")?.focus();
            },
          })}
          ${
            mode === "results" && isAuthenticated
              ? html`<tab-bar
                  full-width
                  .tabs=${SEARCH_TABS}
                  active-tab=${state.$activeTab.get()}
                  @tab-click=${(event: CustomEvent<SearchTab>) => void handleTabChange(event.detail)}
                ></tab-bar>`
              : nothing
          }`,
        })}
        <main>
          ${mode === "placeholder" ? placeholderTemplate() : nothing}
          ${
            mode === "typeahead"
              ? typeaheadTemplate({
                  query,
                  profiles: derived.$searchTypeaheadResults.get(),
                  onCommit: commitSearch,
                  onSelectProfile: handleRecentProfileRecord,
                })
              : nothing
          }
          ${resultsTemplate(mode === "results")}
        </main>
      </div>`,
      root,
    );
  }

  // Before the drawing, which would show the other page's results for a moment.
  onPageShow(root, () => {
    if (lastSearchers.get(dataLayer) === state) return;
    // Suggestions are shared like the results, so those on display are asked for again with this
    // page's text.
    if (untrack(() => state.$showTypeahead.get())) {
      loadTypeahead(untrack(() => state.$inputValue.get()).trim());
    }
    // Only the marks go. The scroll places stay, since the query is still the same.
    loadedTabs.clear();
    loadTabIfNeeded(readActiveTab());
  });
  bindPageTitle(root, () => "Search");
  pageEffect(root, draw);
  bindToPage(root, layout, "active-nav-click", loadPageData);
  loadPageData();
}
