import { html, nothing, render, type TemplateResult } from "lit-html";
import { getDisplayName } from "../../core/dataHelpers.ts";
import { Signal, SignalSet, untrack } from "../../core/signals.ts";
import type { ListView, Profile } from "../../core/wire.ts";
import { showFailedWrite } from "../../interactionHandlers/writeAction.ts";
import { profileFeedTemplate } from "../../ui/people/profileFeed.ts";
import { sheetHeaderTemplate } from "../../ui/sheets/sheetHeader.ts";
import { PeopleSearchSheet, PeopleSearchStore } from "../people/people-search-sheet.ts";
import { membershipButtonTemplate } from "./membershipButton.ts";

const MAX_MEMBER_PAGES = 6;
/** Of the user's lists, while looking for one. */
const MAX_LIST_PAGES = 50;

class ManageListMembersStore extends PeopleSearchStore {
  /** Accounts whose change is under way. */
  readonly $pendingDids = new SignalSet<string>();
  /** Also after a failure. */
  readonly $membersLoaded = new Signal.State(false);
}

/** Finds people and puts them on one of the user's lists, or takes them off. */
export class ManageListMembersDialog extends PeopleSearchSheet {
  list: ListView | null = null;
  protected readonly store = new ManageListMembersStore("manage-list-members-dialog");

  protected override loadAtStart(): void {
    super.loadAtStart();
    void this._loadAllMembers();
  }

  get #listUri(): string {
    return this.list?.uri ?? "";
  }

  async _loadAllMembers(): Promise<void> {
    const { requests, dataStore } = this.data;
    const hasMore = () => Boolean(untrack(() => dataStore.$listMembers.get(this.#listUri))?.cursor);
    try {
      await requests.loadListMembers(this.#listUri, { reload: true });
      for (let page = 1; page < MAX_MEMBER_PAGES && hasMore(); page++) {
        await requests.loadListMembers(this.#listUri);
      }
    } catch (error) {
      console.error("Failed to load list members", error);
    }
    this.store.$membersLoaded.set(true);
  }

  /** Whether accounts that are missing from the loaded members are certainly not on the list. */
  #knowsAllMembers(): boolean {
    const { requests, dataStore } = this.data;
    const { error } = requests.statusStore.$statuses.get(`loadListMembers-${this.#listUri}`);
    return !error && !dataStore.$listMembers.get(this.#listUri)?.cursor;
  }

  /** The list's items by the account that they stand for. */
  get _memberDidToUri(): Map<string, string> {
    const items = this.data.dataStore.$listMembers.get(this.#listUri)?.items ?? [];
    return new Map(items.map(({ subject, uri }) => [subject.did, uri]));
  }

  #findListEntry(did: string) {
    const lists = this.data.derived.$listsWithMembershipByActor.get(did);
    return lists?.listsWithMembership.find(({ list }) => list.uri === this.#listUri);
  }

  #getMembershipUri(did: string, members: Map<string, string>): string | null {
    const known = members.get(did);
    if (known || this.#knowsAllMembers()) return known ?? null;
    return this.#findListEntry(did)?.listItem?.uri ?? null;
  }

  /** Asks the server about one account: a second item would keep it on the list after its removal. */
  async #isOnListAlready(did: string): Promise<boolean> {
    const { requests, derived } = this.data;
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
    const { $pendingDids } = this.store;
    const { did } = profile;
    if (!list || untrack(() => $pendingDids.has(did))) return;
    const { mutations } = this.data;
    const membershipUri = untrack(() => this.#getMembershipUri(did, this._memberDidToUri));
    $pendingDids.add(did);
    try {
      if (membershipUri) await mutations.removeProfileFromList(profile, list, membershipUri);
      else if (!untrack(() => this.#knowsAllMembers()) && (await this.#isOnListAlready(did))) return;
      else await mutations.addProfileToList(profile, list);
      this.dispatchEvent(new CustomEvent("members-changed"));
    } catch (error) {
      showFailedWrite(membershipUri ? "Failed to remove from list" : "Failed to add to list", error);
    } finally {
      $pendingDids.delete(did);
    }
  }

  protected draw(): void {
    const { dialog } = this;
    const query = this.store.$query.get();
    dialog.classList.add("bottom-sheet-fullscreen", "search-dialog", "manage-list-members-dialog");
    dialog.setAttribute("aria-labelledby", "manage-list-members-title");
    render(
      html`${sheetHeaderTemplate({
        titleId: "manage-list-members-title",
        title: "Add people to list",
        onClose: () => this.close(),
      })}
        ${this.searchFieldTemplate("Search")}
        <div class="sheet-search-results sheet-scroll-region">
          ${
            query.trim()
              ? this.foundTemplate((found) => this.profileListTemplate(found, { emptyMessage: "No results" }))
              : this.#suggestionsTemplate()
          }
        </div>`,
      dialog,
    );
  }

  #suggestionsTemplate(): TemplateResult {
    const suggested = this.getSuggested();
    const list = this.profileListTemplate(suggested, { emptyMessage: "Search for someone to add" });
    return suggested?.length ? html`<h3 class="sheet-section-title">Suggested</h3>${list}` : list;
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
    if (!this.store.$membersLoaded.get()) return nothing;
    return membershipButtonTemplate({
      isMember: this.#getMembershipUri(profile.did, members) !== null,
      isPending: this.store.$pendingDids.has(profile.did),
      subject: getDisplayName(profile),
      onToggle: () => this._onToggle(profile),
    });
  }
}
ManageListMembersDialog.register();
