/*
 * Keeps the typed text and the visibility of the results in two signals, and draws the field and
 * the panel from them. Typing sets the signals and asks the data layer for people, whose answer
 * comes back through a derived signal that the panel reads. Enter, a click on a person and
 * clearing all end in reset(); the first two also remember the choice for signed-in readers.
 * SidePane calls prepare() before the first drawing and ties that drawing to the pane's stay in
 * the page.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { linkToProfile } from "../../core/navigation.ts";
import { Signal } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { searchFieldTemplate, typeaheadTemplate } from "../../ui/controls/searchField.ts";
import { SidePane } from "./side-pane.ts";

const TYPEAHEAD_LIMIT = 8;

/** The search field of the side column, with the people whose names begin like what is typed. */
export class SidebarSearch extends SidePane {
  /**
   * A plain field, not a signal: nothing that is drawn here depends on it. It is read at the
   * moment a search or a person is to be remembered.
   */
  isAuthenticated = false;
  $inputValue = new Signal.State("");
  $showTypeahead = new Signal.State(false);

  /**
   * New signals instead of reset(), which would send a request before anything was typed. The
   * handlers look the signals up through this, so they meet the new ones.
   */
  protected prepare(): void {
    this.$inputValue = new Signal.State("");
    this.$showTypeahead = new Signal.State(false);
  }

  commitSearch(): void {
    // Read before reset(), which empties the signal behind it.
    const query = this.#query;
    if (!query) return;
    if (this.isAuthenticated) {
      this.dataLayer?.mutations
        .addRecentSearch(query)
        .catch((error: unknown) => console.warn("Could not keep the recent search", error));
    }
    this.reset();
    this.#field?.blur();
    // URLSearchParams does the encoding: "fog & sea" becomes "fog+%26+sea", so the ampersand
    // doesn't begin another parameter.
    void window.router.go(`/search?${new URLSearchParams({ q: query })}`);
  }

  /**
   * Doesn't navigate: the clicked link does that through its own href. What is left to do here is
   * to remember the person and put the field back.
   */
  handleSelectProfile(did: string): void {
    if (this.isAuthenticated) {
      this.dataLayer?.mutations
        .addRecentSearchProfile(did)
        .catch((error: unknown) => console.warn("Could not keep the recent profile", error));
    }
    this.reset();
    this.#field?.blur();
  }

  handleClear(): void {
    this.reset();
    this.#field?.focus();
  }

  reset(): void {
    this.$inputValue.set("");
    this.$showTypeahead.set(false);
    // Passes on the empty query just as deleting the text by hand would, so the data layer hears
    // of both in the same way.
    void this.#loadTypeahead("");
  }

  get #field(): HTMLInputElement | null {
    return this.querySelector("input");
  }

  /**
   * Without the white space around it, so a field of blanks counts as empty. The field itself is
   * drawn from $inputValue and keeps its spaces while the reader types.
   */
  get #query(): string {
    return this.$inputValue.get().trim();
  }

  /**
   * Catches its own failures, which is why the callers can drop the promise. The field goes on
   * working without suggestions.
   */
  async #loadTypeahead(query: string): Promise<void> {
    try {
      await this.dataLayer?.requests.loadSidebarSearchTypeahead(query, { limit: TYPEAHEAD_LIMIT });
    } catch (error) {
      console.warn("Typeahead search failed", error);
    }
  }

  #handleInput(value: string): void {
    // Has to come first, since the next two lines read #query, which is derived from it.
    this.$inputValue.set(value);
    this.$showTypeahead.set(this.#query !== "");
    void this.#loadTypeahead(this.#query);
  }

  /** The focus may go on into the results. */
  #handleFocusOut(event: FocusEvent): void {
    // relatedTarget is null when the focus goes to no element at all, as after a click on bare
    // page; the panel closes then too.
    if (!(event.relatedTarget instanceof Node && this.contains(event.relatedTarget))) {
      this.$showTypeahead.set(false);
    }
  }

  protected draw(dataLayer: DataLayer): void {
    render(
      html`<search class="sidebar-search" @focusout=${(event: FocusEvent) => this.#handleFocusOut(event)}>
        ${searchFieldTemplate({
          name: "sidebar-search",
          value: this.$inputValue.get(),
          placeholder: "Search",
          onInput: (value) => this.#handleInput(value),
          onCommit: () => this.commitSearch(),
          onClear: () => this.handleClear(),
          onFocus: () => this.$showTypeahead.set(this.#query !== ""),
        })}
        ${this.$showTypeahead.get() ? this.#resultsTemplate(dataLayer) : nothing}
      </search>`,
      this,
    );
  }

  /**
   * Runs inside the effect that draws, and only while the panel shows. The signals read here
   * therefore cause no drawing while it is closed.
   */
  #resultsTemplate(dataLayer: DataLayer): TemplateResult {
    dataLayer.requests.statusStore.follow("loadSidebarSearchTypeahead");
    // A press would take the focus from the field, and the panel would be gone before the click lands.
    return html`<div class="sidebar-search-results" @mousedown=${(event: Event) => event.preventDefault()}>
      ${typeaheadTemplate({
        query: this.#query,
        profiles: dataLayer.derived.$sidebarSearchTypeaheadResults.get(),
        onCommit: () => this.commitSearch(),
        linkTemplate: (profile, content) => html`<a
          class="sidebar-search-row"
          href=${linkToProfile(profile)}
          @click=${() => this.handleSelectProfile(profile.did)}
          >${content}</a
        >`,
      })}
    </div>`;
  }
}
// Runs on import. Until an element class is registered, the browser neither upgrades its tag nor
// lets it be constructed with new.
SidebarSearch.register();
