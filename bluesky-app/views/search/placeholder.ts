/*
 * Draws the search page as it is before anything is typed. Visitors get a hint; those signed in
 * get their recent searches and profiles, or a hint if there are none. Choosing a recent query
 * writes it into the shared input value and commits it, as if it had been typed.
 */
import { html, type TemplateResult } from "lit-html";
import { searchIconTemplate } from "../../core/icons.ts";
import type { ViewContext } from "../../viewContext.ts";
import { isRecentProfileVisible, recentSearchesTemplate } from "./recents.ts";
import { logFailure, type Searching } from "./searching.ts";

interface PlaceholderOptions {
  context: ViewContext;
  searching: Searching;
  handleCommit: () => unknown;
  handleRecentProfileRecord: (did: string) => unknown;
}

/** While nothing is typed: what was searched for before, or what can be. */
export function placeholderTemplate(options: PlaceholderOptions): TemplateResult {
  const { searching, handleCommit, handleRecentProfileRecord } = options;
  const { isAuthenticated, dataLayer } = options.context;
  // Visitors leave before any of the signals for recent searches is read.
  if (!isAuthenticated) {
    return hintTemplate(html`<p>Start typing to search for users.</p>
      <p>Sign in to search for posts.</p>`);
  }
  const { derived, mutations } = dataLayer;
  const queries = derived.$recentSearchTerms.get().map(({ q }) => q);
  const isLoading = searching.$recentProfilesLoading.get();
  // An entry without a profile may still be loading, so it is kept as a placeholder until the
  // loading ends, and dropped after that. Blocked accounts are dropped at once.
  const profiles = (derived.$recentSearchProfiles.get() ?? []).filter(
    ({ profile }) => isRecentProfileVisible(profile) || (profile === null && isLoading),
  );
  if (queries.length === 0 && profiles.length === 0) {
    return hintTemplate(html`<p>Start typing to search for users, posts, and feeds.</p>`);
  }
  return recentSearchesTemplate({
    queries,
    profiles,
    onSelectQuery: (query) => {
      // The commit is given no query, so the text has to be in place before it is called.
      searching.$inputValue.set(query);
      handleCommit();
    },
    onRemoveQuery: (query) =>
      mutations.removeRecentSearch(query).catch(logFailure("Could not remove the recent search")),
    onSelectProfile: handleRecentProfileRecord,
    onRemoveProfile: (did) =>
      mutations.removeRecentSearchProfile(did).catch(logFailure("Could not remove the recent profile")),
  });
}

const hintTemplate = (text: TemplateResult): TemplateResult =>
  html`<div class="empty-state search-placeholder">${searchIconTemplate()} ${text}</div>`;
