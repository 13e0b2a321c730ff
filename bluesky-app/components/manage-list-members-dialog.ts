import { html, nothing, render, type TemplateResult } from "lit-html";
import { getDisplayName } from "../dataHelpers.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { resetScrollOnBlur } from "../dialogHelpers.ts";
import type { DragToDismissOptions } from "../dragHelpers.ts";
import { ReactiveStore, Signal, SignalSet, untrack } from "../signals.ts";
import { closeIconTemplate, searchIconTemplate } from "../templates/icons.ts";
import { membershipButtonTemplate } from "../templates/membershipButton.ts";
import { profileFeedTemplate } from "../templates/profileFeed.ts";
import type { ListView, Profile } from "../wire.ts";
import { SheetElement } from "./sheet-element.ts";

const MAX_MEMBER_PAGES = 6;
/** Of the user's lists, while looking for one. */
const MAX_LIST_PAGES = 50;
const SEARCH_LIMIT = 12;
const MAX_QUERY_LENGTH = 50;

class ManageListMembersStore extends ReactiveStore {
  /** As typed. */
  readonly $query = new Signal.State("");
  /** Accounts whose change is under way. */
  readonly $pendingDids = new SignalSet<string>();
  /** Also after a failure. */
  readonly $membersLoaded = new Signal.State(false);
  readonly $membersFailed = new Signal.State(false);
}

/** Finds people and puts them on one of the user's lists, or takes them off. */
export class ManageListMembersDialog extends SheetElement {
  dataLayer: DataLayer | null = null;
  list: ListView | null = null;
  protected readonly closingEvent = "dialog-closed";
  readonly #store = new ManageListMembersStore("manage-list-members-dialog");
  #hasBegun = false;

  override connectedCallback(): void {
    super.connectedCallback();
    if (this.#hasBegun || !this.isConnected) return;
    this.#hasBegun = true;
    void this._loadSuggestions();
    void this._loadAllMembers();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    // Other dialogs search with the same results.
    if (!this.isConnected) this.#search("");
  }

  override open(): void {
    const isFirst = !this.dialog.open;
    super.open();
    if (!isFirst) return;
    this.#focusSearch();
    resetScrollOnBlur(this.dialog, this.#results);
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      scrollContainer: this.#results,
      ignoreTouchTarget: (touched) => touched.closest("button, input") !== null,
    };
  }

  get #data(): DataLayer {
    if (!this.dataLayer) throw new Error("manage-list-members-dialog requires a dataLayer property");
    return this.dataLayer;
  }
  get #listUri(): string {
    return this.list?.uri ?? "";
  }
  get #results(): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(".sheet-search-results");
  }
  #focusSearch(): void {
    this.dialog.querySelector<HTMLElement>(".sheet-search input")?.focus({ preventScroll: true });
  }

  async _loadSuggestions(): Promise<void> {
    try {
      const { declarative } = this.#data;
      const { did } = await declarative.ensureCurrentUser();
      await declarative.ensureProfileFollows(did);
    } catch (error) {
      console.error("Failed to load suggested profiles", error);
    }
  }

  async _loadAllMembers(): Promise<void> {
    const { requests, dataStore } = this.#data;
    const hasMore = () => Boolean(untrack(() => dataStore.$listMembers.get(this.#listUri))?.cursor);
    try {
      await requests.loadListMembers(this.#listUri, { reload: true });
      for (let page = 1; page < MAX_MEMBER_PAGES && hasMore(); page++) {
        await requests.loadListMembers(this.#listUri);
      }
    } catch (error) {
      console.error("Failed to load list members", error);
      this.#store.$membersFailed.set(true);
    }
    this.#store.$membersLoaded.set(true);
  }

  _onSearchInput(text: string): void {
    this.#store.$query.set(text);
    this.#search(text.trim());
    if (this.#results) this.#results.scrollTop = 0;
  }

  #search(query: string): void {
    const search = this.dataLayer?.requests.loadChatRecipientSearch(query, { limit: SEARCH_LIMIT });
    search?.catch((error: unknown) => console.warn("Failed to search for people", error));
  }

  /** Whether accounts that are missing from the loaded members are certainly not on the list. */
  #knowsAllMembers(): boolean {
    return !this.#store.$membersFailed.get() && !this.#data.dataStore.$listMembers.get(this.#listUri)?.cursor;
  }

  /** The list's items by the account that they stand for. */
  get _memberDidToUri(): Map<string, string> {
    const items = this.#data.dataStore.$listMembers.get(this.#listUri)?.items ?? [];
    return new Map(items.map(({ subject, uri }) => [subject.did, uri]));
  }

  #findListEntry(did: string) {
    const lists = this.#data.derived.$listsWithMembershipByActor.get(did);
    return lists?.listsWithMembership.find(({ list }) => list.uri === this.#listUri);
  }

  #getMembershipUri(did: string, members: Map<string, string>): string | null {
    const known = members.get(did);
    if (known || this.#knowsAllMembers()) return known ?? null;
    return this.#findListEntry(did)?.listItem?.uri ?? null;
  }

  /** Asks the server about one account: a second item would keep it on the list after its removal. */
  async #isOnListAlready(did: string): Promise<boolean> {
    const { requests, derived } = this.#data;
    for (let page = 0; page < MAX_LIST_PAGES; page++) {
      await requests.loadListsWithMembershipForActor(did, { reload: page === 0 });
      const entry = untrack(() => this.#findListEntry(did));
      if (entry) return Boolean(entry.listItem);
      if (!untrack(() => derived.$listsWithMembershipByActor.get(did))?.cursor) return false;
    }
    throw new Error("The list is not among the user's first lists");
  }

  async _onToggle(profile: Profile): Promise<void> {
    const { list } = this;
    const { $pendingDids } = this.#store;
    const { did } = profile;
    if (!list || untrack(() => $pendingDids.has(did))) return;
    const { mutations } = this.#data;
    const membershipUri = untrack(() => this.#getMembershipUri(did, this._memberDidToUri));
    $pendingDids.add(did);
    try {
      if (membershipUri) await mutations.removeProfileFromList(profile, list, membershipUri);
      else if (!untrack(() => this.#knowsAllMembers()) && (await this.#isOnListAlready(did))) return;
      else await mutations.addProfileToList(profile, list);
      this.dispatchEvent(new CustomEvent("members-changed"));
    } catch (error) {
      console.error("Failed to change who is on the list", error);
    } finally {
      $pendingDids.delete(did);
    }
  }

  protected draw(): void {
    const { dialog } = this;
    const query = this.#store.$query.get();
    dialog.classList.add("bottom-sheet-fullscreen", "search-dialog", "manage-list-members-dialog");
    dialog.setAttribute("aria-labelledby", "manage-list-members-title");
    render(
      html`<header class="search-dialog-header">
          <h2 id="manage-list-members-title">Add people to list</h2>
          <button type="button" class="icon-button" aria-label="Close" @click=${() => this.close()}>
            ${closeIconTemplate()}
          </button>
        </header>
        <div class="sheet-search">
          ${searchIconTemplate()}
          <input
            type="text"
            inputmode="search"
            enterkeyhint="search"
            placeholder="Search"
            aria-label="Search for people"
            maxlength=${MAX_QUERY_LENGTH}
            autocomplete="off"
            autocorrect="off"
            autocapitalize="off"
            spellcheck="false"
            .value=${query}
            @input=${(event: InputEvent & { target: HTMLInputElement }) => this._onSearchInput(event.target.value)}
          />
          ${
            query
              ? html`<button type="button" class="icon-button" aria-label="Clear search" @click=${() => this.#clear()}>
                  ${closeIconTemplate()}
                </button>`
              : nothing
          }
        </div>
        <div class="sheet-search-results sheet-scroll-region">
          ${query.trim() ? this.#foundTemplate() : this.#suggestionsTemplate()}
        </div>`,
      dialog,
    );
  }

  #clear(): void {
    this._onSearchInput("");
    this.#focusSearch();
  }

  #foundTemplate(): TemplateResult {
    const { derived, requests } = this.#data;
    if (requests.statusStore.$statuses.get("loadChatRecipientSearch").error) {
      return html`<p class="empty-state" role="alert">We're having network issues, try again</p>`;
    }
    return this.profileListTemplate(derived.$chatRecipientSearchResults.get(), {
      emptyMessage: "No results",
    });
  }

  #suggestionsTemplate(): TemplateResult {
    const suggested = this.#getSuggested();
    const list = this.profileListTemplate(suggested, { emptyMessage: "Search for someone to add" });
    return suggested?.length ? html`<h3 class="sheet-section-title">Suggested</h3>${list}` : list;
  }

  /** Whom the user follows; null while that is not known. */
  #getSuggested(): readonly Profile[] | null {
    const { derived, requests } = this.#data;
    const did = derived.$currentUser.get()?.did;
    if (!did) return null;
    if (requests.statusStore.$statuses.get(`loadProfileFollows-${did}`).error) return [];
    return derived.$profileFollows.get(did)?.follows ?? null;
  }

  profileListTemplate(
    profiles: readonly Profile[] | null,
    { emptyMessage }: { emptyMessage: string },
  ): TemplateResult {
    const members = this._memberDidToUri;
    return profileFeedTemplate({
      profiles,
      compact: true,
      clickAction: "none",
      emptyMessage,
      rightItemTemplate: (profile) => this.toggleButtonTemplate(profile, members),
    });
  }

  toggleButtonTemplate(profile: Profile, members: Map<string, string>): TemplateResult | typeof nothing {
    if (!this.#store.$membersLoaded.get()) return nothing;
    return membershipButtonTemplate({
      isMember: this.#getMembershipUri(profile.did, members) !== null,
      isPending: this.#store.$pendingDids.has(profile.did),
      subject: getDisplayName(profile),
      onToggle: () => this._onToggle(profile),
    });
  }
}
ManageListMembersDialog.register();
