/*
 * Draws the search page into its root and passes what the reader does on to a `Searching` store,
 * which holds the typed text, the committed query and the chosen tab. `draw` reads the store's
 * signals and settles on one of three modes: placeholder, typeahead or results. Field, tabs and
 * suggestions hand their events to the store, and the signals it sets lead to the next drawing. A
 * page that is shown again first lets the store resume, because the results it draws live in the
 * shared data layer.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import "../../ui/controls/tab-bar.ts";
import { linkToProfile } from "../../core/navigation.ts";
import { bindPageTitle, bindToPage, onPageShow, pageEffect } from "../../core/router.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { searchFieldTemplate, typeaheadTemplate } from "../../ui/controls/searchField.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { placeholderTemplate } from "./placeholder.ts";
import { searchResultsTemplate } from "./results.ts";
import { logFailure, Searching } from "./searching.ts";
import { SEARCH_TABS, type SearchTab } from "./tabs.ts";

/** People, posts and feeds of the network; visitors search for people only. */
export function searchView({ root, layout, context }: ScreenCall): void {
  const { dataLayer, isAuthenticated } = context;
  const searching = new Searching(context);
  const getField = () => root.querySelector("input");

  function handleCommit(): void {
    // A blank field commits nothing and keeps the focus, so that typing can go on.
    if (searching.commitSearch()) getField()?.blur();
  }
  function handleClear(): void {
    searching.resetSearchState();
    getField()?.focus();
  }
  function handleRecentProfileRecord(did: string): void {
    // For visitors a click on a suggestion just follows its link; nothing is recorded.
    if (!isAuthenticated) return;
    dataLayer.mutations.addRecentSearchProfile(did).catch(logFailure("Could not keep the recent profile"));
  }

  const fieldTemplate = () => html`<search class="search-field">
    ${searchFieldTemplate({
      name: "search",
      value: searching.$inputValue.get(),
      placeholder: isAuthenticated ? "Search for users, posts, and feeds" : "Search for users",
      onInput: (value) => searching.handleInput(value),
      onCommit: handleCommit,
      onClear: handleClear,
    })}
  </search>`;

  const tabsTemplate = () => html`<tab-bar
    full-width
    .tabs=${SEARCH_TABS}
    active-tab=${searching.$activeTab.get()}
    @tab-click=${(event: CustomEvent<SearchTab>) => void searching.handleTabChange(event.detail)}
  ></tab-bar>`;

  const suggestionsTemplate = (query: string) => html`<div class="search-typeahead">
    ${typeaheadTemplate({
      query,
      profiles: dataLayer.derived.$searchTypeaheadResults.get(),
      onCommit: handleCommit,
      linkTemplate: (profile, content) => html`<a
        class="sidebar-search-row"
        href=${linkToProfile(profile)}
        @click=${() => handleRecentProfileRecord(profile.did)}
        >${content}</a
      >`,
    })}
  </div>`;

  /** Tabs that were looked at stay drawn, so that their posts keep their heights and the reader's place. */
  function resultsTemplate(isShown: boolean): TemplateResult[] | typeof nothing {
    const query = searching.$committedQuery.get();
    const activeTab = searching.getActiveTab();
    if (!query) return nothing;
    const contentTemplate = (tab: SearchTab) =>
      searchResultsTemplate(tab, { context, query, onLoadMore: () => searching.loadMore(tab) });
    // `loadedTabs` is a plain set, not a signal, so the active tab is tested on its own. With
    // "top" visited and "latest" active, both are drawn and "top" is hidden, while "profiles" and
    // "feeds" stay empty containers.
    return SEARCH_TABS.map(
      ({ value: tab }) => html`<div class="feed-container" ?hidden=${!isShown || tab !== activeTab}>
        ${tab === activeTab || searching.loadedTabs.has(tab) ? contentTemplate(tab) : nothing}
      </div>`,
    );
  }

  function draw(): void {
    const query = searching.$inputValue.get().trim();
    // The mode follows the typed text, not the committed query. Blanks alone give the placeholder;
    // "cat" gives the typeahead while it is open and the results once it is committed. Outside the
    // results mode, results of a committed query are still drawn, but hidden.
    const mode = !query ? "placeholder" : searching.$showTypeahead.get() ? "typeahead" : "results";
    if (mode === "typeahead") dataLayer.requests.statusStore.follow("loadSearchTypeahead");
    render(
      html`<div id="search-view">
        ${headerTemplate({
          title: "Search",
          leftButton: "menu",
          onClickMenuButton: () => layout?.openSidebar(),
          bottomItemTemplate: () =>
            html`${fieldTemplate()} ${mode === "results" && isAuthenticated ? tabsTemplate() : nothing}`,
        })}
        <main>
          ${mode === "placeholder" ? placeholderTemplate({ context, searching, handleCommit, handleRecentProfileRecord }) : nothing}
          ${mode === "typeahead" ? suggestionsTemplate(query) : nothing} ${resultsTemplate(mode === "results")}
        </main>
      </div>`,
      root,
    );
  }

  // Before the drawing, which would show the other page's results for a moment.
  onPageShow(root, () => searching.resume());
  bindPageTitle(root, () => "Search");
  pageEffect(root, draw);
  // Runs the same loading as the first opening: with a query in the address, the visited tabs are
  // forgotten and the active one is fetched anew.
  bindToPage(root, layout, "active-nav-click", () => searching.loadPageData());
  searching.loadPageData();
}
