/*
 * Serves as the base of sheets that pick people: the typed text lives in a store that the subclass
 * supplies, while the profiles are read from the data layer's signals. Connecting starts the
 * loading of suggestions once, and typing starts a search. Neither returns its profiles; a
 * subclass reads them through `getSuggested` and `foundTemplate` when it draws.
 */
import { html, type TemplateResult } from "lit-html";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { ReactiveStore, Signal } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { askUntilAnswered } from "../../network/api.ts";
import { sheetSearchFieldTemplate } from "../../ui/controls/searchField.ts";
import { AskingSheet, DISCARD_CHANGES } from "../../ui/sheets/asking-sheet.ts";

const SEARCH_LIMIT = 12;

export class PeopleSearchStore extends ReactiveStore {
  /** As typed. */
  readonly $query = new Signal.State("");
}

/** A sheet that finds people by name, and until then offers those whom the user follows. */
export abstract class PeopleSearchSheet extends AskingSheet {
  dataLayer: DataLayer | null = null;
  protected readonly closingEvent = "dialog-closed";
  protected readonly discardQuestion = DISCARD_CHANGES;
  protected abstract readonly store: PeopleSearchStore;
  #hasBegun = false;

  override connectedCallback(): void {
    super.connectedCallback();
    // Moving the element connects it again, and the flag keeps that from loading twice. If the
    // element has already left the page, the flag stays unset, so a later connection still loads.
    if (this.#hasBegun || !this.isConnected) return;
    this.#hasBegun = true;
    this.loadAtStart();
  }

  protected loadAtStart(): void {
    void this._loadSuggestions();
  }

  /**
   * When a single DOM call moves the element, `isConnected` is already true again here, and the
   * current search stays.
   */
  override disconnectedCallback(): void {
    super.disconnectedCallback();
    // Other dialogs search with the same results.
    if (!this.isConnected) this.#search("");
  }

  override open(): void {
    // Read before `super.open()`, so that a repeated call on an open sheet does not take the focus
    // again.
    const isFirst = !this.dialog.open;
    super.open();
    if (!isFirst) return;
    this.#focusSearch();
    resetScrollOnBlur(this.dialog, this.#results);
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      ...super.getDragOptions(),
      scrollContainer: this.#results,
      ignoreTouchTarget: (touched) => touched.closest("button, input") !== null,
    };
  }

  /** A search alone is soon typed again. */
  protected _isDirty(): boolean {
    return false;
  }

  /**
   * Throws while no data layer is set. `#search` uses the field with `?.` instead, because it also
   * runs on removal.
   */
  protected get data(): DataLayer {
    if (!this.dataLayer) throw new Error(`${this.localName} requires a dataLayer property`);
    return this.dataLayer;
  }
  get #results(): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(".sheet-search-results");
  }
  #focusSearch(): void {
    this.dialog.querySelector<HTMLElement>(".sheet-search input")?.focus({ preventScroll: true });
  }
  protected scrollToFirst(): void {
    if (this.#results) this.#results.scrollTop = 0;
  }

  async _loadSuggestions(): Promise<void> {
    // `data` is read inside the `try`, so a missing data layer is logged and not thrown. The
    // follows are stored by DID, hence the user has to be known first.
    try {
      const { declarative } = this.data;
      const { did } = await askUntilAnswered(() => declarative.ensureCurrentUser());
      await declarative.ensureProfileFollows(did);
    } catch (error) {
      console.error("Failed to load suggested profiles", error);
    }
  }

  /** Whom the user follows; null while that is not known. */
  protected getSuggested(): readonly Profile[] | null {
    // Null means still waiting. A failed load gives an empty list instead, so that a subclass does
    // not wait for good.
    const { derived, requests } = this.data;
    const did = derived.$currentUserDid.get();
    if (!did) return null;
    if (requests.statusStore.$statuses.get(`loadProfileFollows-${did}`).error) return [];
    return derived.$profileFollows.get(did)?.follows ?? null;
  }

  _onSearchInput(text: string): void {
    // The store keeps the blanks and the search does not: " ann " stays in the field while "ann"
    // is looked up.
    this.store.$query.set(text);
    this.#search(text.trim());
    this.scrollToFirst();
  }

  protected clearSearch(): void {
    this._onSearchInput("");
    this.draw();
    this.#focusSearch();
  }

  #search(query: string): void {
    // Not awaited, as the results arrive through `$chatRecipientSearchResults`.
    const search = this.dataLayer?.requests.loadChatRecipientSearch(query, { limit: SEARCH_LIMIT });
    // The failure stays readable in the request's status.
    search?.catch((error: unknown) => console.warn("Failed to search for people", error));
  }

  protected searchFieldTemplate(placeholder: string): TemplateResult {
    return sheetSearchFieldTemplate({
      type: "text",
      label: "Search for people",
      value: this.store.$query.get(),
      placeholder,
      onInput: (text) => this._onSearchInput(text),
      onClear: () => this.clearSearch(),
    });
  }

  /** `listTemplate` draws who was found; null while that is on its way. */
  protected foundTemplate(listTemplate: (profiles: Profile[] | null) => TemplateResult): TemplateResult {
    // The error is checked first, so results of an earlier search are not shown after a failed
    // one.
    const { derived, requests } = this.data;
    return requests.statusStore.$statuses.get("loadChatRecipientSearch").error
      ? html`<p class="empty-state" role="alert">We're having network issues, try again</p>`
      : listTemplate(derived.$chatRecipientSearchResults.get());
  }
}
