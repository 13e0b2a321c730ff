/*
 * Offers a search field with a panel of matching people below it. Typing sets the input signal and
 * asks the data layer for matches; an effect redraws from the signals and from the derived
 * results, so loading never draws by itself. Enter or the panel's first row goes to the search
 * page, while a click on a person is noted and leaves the way there to the row's link. Both empty
 * the field afterwards. The data layer has to be set before the element is connected, or
 * connecting throws.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { getDisplayName } from "../dataHelpers.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { linkToProfile } from "../navigation.ts";
import { effect, Signal } from "../signals.ts";
import { avatarTemplate } from "../templates/avatar.ts";
import { closeIconTemplate, searchIconTemplate } from "../templates/icons.ts";
import type { Profile } from "../wire.ts";
import { Component } from "./component.ts";
import { Connection } from "./connection.ts";
import "./container-link.ts";

const TYPEAHEAD_LIMIT = 8;

/** The search field of the side column, with the people whose names begin like what is typed. */
export class SidebarSearch extends Component {
  dataLayer: DataLayer | null = null;
  isAuthenticated = false;
  $inputValue = new Signal.State("");
  $showTypeahead = new Signal.State(false);
  #isInitialized = false;
  #connection = new Connection();

  connectedCallback(): void {
    // The callback may run when the element has already been taken out again; starting an effect
    // then would leave it without an end.
    if (this.#isInitialized || !this.isConnected) return;
    const { dataLayer } = this;
    if (!dataLayer) throw new Error("sidebar-search requires a dataLayer property");
    this.#isInitialized = true;
    // New signals for each connection, so an element that is put back starts empty. They are set
    // before the effect starts, as the effect must follow these and not the earlier ones.
    this.$inputValue = new Signal.State("");
    this.$showTypeahead = new Signal.State(false);
    this.#connection.add(effect(() => render(this.#template(dataLayer), this)));
  }

  disconnectedCallback(): void {
    this.#connection.end();
    this.#isInitialized = false;
  }

  commitSearch(): void {
    // Read before the reset, which empties the signal that it comes from. Typing " cats & dogs "
    // leads to /search?q=cats+%26+dogs.
    const query = this.#query;
    if (!query) return;
    if (this.isAuthenticated) {
      // Not awaited: a failure to keep the search is logged and doesn't hold up the navigation.
      this.dataLayer?.mutations
        .addRecentSearch(query)
        .catch((error: unknown) => console.warn("Could not keep the recent search", error));
    }
    this.reset();
    this.#field?.blur();
    void window.router.go(`/search?${new URLSearchParams({ q: query })}`);
  }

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
    // Resetting comes first. Focusing may run the focus handler, which then finds an empty query
    // and leaves the panel closed.
    this.reset();
    this.#field?.focus();
  }

  reset(): void {
    this.$inputValue.set("");
    this.$showTypeahead.set(false);
    // Asks with an empty query, just as deleting the text by hand does.
    void this.#loadTypeahead("");
  }

  get #field(): HTMLInputElement | null {
    return this.querySelector("input");
  }

  /**
   * Without the spaces around it. Spaces alone count as nothing typed: the panel stays closed and
   * Enter does nothing.
   */
  get #query(): string {
    return this.$inputValue.get().trim();
  }

  /**
   * Catches its own errors, so callers can leave the promise alone without an unhandled rejection.
   */
  async #loadTypeahead(query: string): Promise<void> {
    try {
      await this.dataLayer?.requests.loadSidebarSearchTypeahead(query, { limit: TYPEAHEAD_LIMIT });
    } catch (error) {
      console.warn("Typeahead search failed", error);
    }
  }

  #handleInput(event: Event): void {
    event.stopPropagation();
    if (!(event.target instanceof HTMLInputElement)) return;
    this.$inputValue.set(event.target.value);
    this.$showTypeahead.set(this.#query !== "");
    void this.#loadTypeahead(this.#query);
  }

  #handleKeyDown(event: KeyboardEvent): void {
    // Keeps typing from reaching key handlers on the elements around this one, such as shortcuts.
    event.stopPropagation();
    // The keys of an input method choose and drop characters.
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    // Replaces what the browser itself does with these two keys in a search field. Other keys have
    // returned above and keep their usual effect.
    event.preventDefault();
    if (event.key === "Enter") this.commitSearch();
    else this.handleClear();
  }

  /** The focus may go on into the results. */
  #handleFocusOut(event: FocusEvent): void {
    // The related target is null when the focus leaves the page or goes nowhere, and the panel
    // closes then as well.
    if (!(event.relatedTarget instanceof Node && this.contains(event.relatedTarget))) {
      this.$showTypeahead.set(false);
    }
  }

  #template(dataLayer: DataLayer): TemplateResult {
    // Signals read while drawing are what the effect follows. The value is bound with live, which
    // compares with the field itself instead of the last drawn value: text typed and cleared
    // between two drawings would otherwise stay, as both drawings have the same value.
    const value = this.$inputValue.get();
    return html`<search class="sidebar-search" @focusout=${(event: FocusEvent) => this.#handleFocusOut(event)}>
      <div class="sidebar-search-field">
        ${searchIconTemplate()}
        <input
          type="search"
          name="sidebar-search"
          aria-label="Search"
          placeholder="Search"
          autocapitalize="none"
          autocomplete="off"
          autocorrect="off"
          spellcheck="false"
          enterkeyhint="search"
          .value=${live(value)}
          @input=${(event: Event) => this.#handleInput(event)}
          @focus=${() => this.$showTypeahead.set(this.#query !== "")}
          @keydown=${(event: KeyboardEvent) => this.#handleKeyDown(event)}
          @keyup=${(event: Event) => event.stopPropagation()}
        />
        ${
          value
            ? html`<button type="button" class="icon-button" aria-label="Clear search" @click=${() => this.handleClear()}>
                ${closeIconTemplate()}
              </button>`
            : nothing
        }
      </div>
      ${this.$showTypeahead.get() ? this.#typeaheadTemplate(dataLayer) : nothing}
    </search>`;
  }

  #typeaheadTemplate(dataLayer: DataLayer): TemplateResult {
    // Without results yet, the spinner shows. An empty list is a result: just the row for the
    // query itself remains.
    const profiles = dataLayer.derived.$sidebarSearchTypeaheadResults.get();
    // A press would take the focus from the field, and the panel would be gone before the click lands.
    return html`<div class="sidebar-search-results" @mousedown=${(event: Event) => event.preventDefault()}>
      <button type="button" class="sidebar-search-row sidebar-search-query" @click=${() => this.commitSearch()}>
        ${searchIconTemplate()}<span>${this.#query}</span>
      </button>
      ${
        profiles
          ? profiles.map((profile) => this.#profileTemplate(profile))
          : html`<div class="loading"><div class="spinner" role="status" aria-label="Loading"></div></div>`
      }
    </div>`;
  }

  /**
   * The click handler notes the person and empties the field; the link's own href does the
   * navigating.
   */
  #profileTemplate(profile: Profile): TemplateResult {
    return html`<container-link
      class="sidebar-search-row"
      href=${linkToProfile(profile)}
      @click=${() => this.handleSelectProfile(profile.did)}
    >
      ${avatarTemplate({ author: profile, clickAction: "none" })}
      <span class="sidebar-search-text">
        <span class="sidebar-search-name" dir="auto">${getDisplayName(profile)}</span>
        <span class="sidebar-search-handle">@${profile.handle}</span>
      </span>
    </container-link>`;
  }
}
SidebarSearch.register();
