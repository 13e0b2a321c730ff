/*
 * Shows the user's lists in a sheet, each with a button that puts one account on the list or takes
 * it off. Connecting starts a fresh load, while rows that are already stored can be drawn. A
 * change waits for that load and is then compared with the membership it brought, so that an
 * outdated row doesn't decide. Rows, request status and errors are read from the data layer, and
 * the store here adds which lists are being changed. The profile and the data layer have to be set
 * before connecting, because the load begins there.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { formatHandle, isModerationList } from "../../core/dataHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import { ReactiveStore, SignalSet, untrack } from "../../core/signals.ts";
import type { ListView, ListWithMembership, Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { ProfileInteractionHandler } from "../../interactionHandlers/profiles.ts";
import { explainFailure } from "../../network/api.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { loadingTemplate } from "../../ui/controls/loading.ts";
import { feedsListItemTemplate } from "../../ui/lists/feedRows.ts";
import { loadMoreHandler } from "../../ui/lists/paging.ts";
import { cornerCloseButtonTemplate } from "../../ui/sheets/sheetHeader.ts";
import { membershipButtonTemplate } from "./membershipButton.ts";
import "../../ui/lists/infinite-scroll-container.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";

const LOAD_FAILURE = "Could not load your lists.";
/**
 * Has to match the id under which the data layer records this request, as status and errors are
 * looked up by it.
 */
const getRequestId = ({ did }: Profile) => `loadListsWithMembershipForActor-${did}`;

class AddToListsStore extends ReactiveStore {
  /** Lists whose change is under way. */
  readonly $pendingByListUri = new SignalSet<string>();
}

/** Every list of the user, with whether an account is on it. */
export class AddToListsDialog extends SheetElement {
  profile: Profile | null = null;
  dataLayer: DataLayer | null = null;
  profileInteractionHandler: Pick<
    ProfileInteractionHandler,
    "handleAddToList" | "handleRemoveFromList"
  > | null = null;
  protected readonly closingEvent = "dialog-closed";
  readonly #store = new AddToListsStore("add-to-lists-dialog");
  /** Resolves to whether the lists have come. */
  #loading: Promise<boolean> | null = null;

  override connectedCallback(): void {
    super.connectedCallback();
    // The promise stays after the first load, so connecting the same dialog again doesn't start
    // another one.
    if (!this.#loading && this.isConnected) void this._load();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return { allowOppositeStretch: true, scrollContainer: this.dialog.querySelector(".add-to-lists-rows") };
  }

  /**
   * Without a profile or a data layer this resolves with nothing loaded. A failed request rejects:
   * #loadAnew turns that into false, while _loadMore passes it on to its caller.
   */
  async #loadPage(options: { reload?: boolean } = {}): Promise<void> {
    if (this.profile) {
      await this.dataLayer?.requests.loadListsWithMembershipForActor(this.profile.did, options);
    }
  }

  _load(): Promise<boolean> {
    // Stored at once and not when the answer comes, so that a change made meanwhile waits for this
    // load and not for an older one.
    this.#loading = this.#loadAnew();
    return this.#loading;
  }

  async #loadAnew(): Promise<boolean> {
    try {
      await this.#loadPage({ reload: true });
      return true;
    } catch (error) {
      console.error("Failed to load the user's lists", error);
      return false;
    }
  }

  /** Whether the rows are those of now. What had failed may have come by itself since. */
  async #isUpToDate(): Promise<boolean> {
    if (await this.#loading) return true;
    // Reached only when the kept load has failed. If the request has since ended without an error,
    // for example after a retry, the rows count as current; otherwise everything is loaded again
    // and that result decides.
    const status = this.profile && this.dataLayer?.requests.getStatus(getRequestId(this.profile));
    return (status && !status.error && !status.loading) || this._load();
  }

  _loadMore(): Promise<void> {
    return this.#loadPage();
  }

  /**
   * The given entry is the row as it was drawn at the click: with a listItem the account is to be
   * taken off, without one it is to be added.
   */
  async _onToggle({ list, listItem }: ListWithMembership): Promise<void> {
    const { $pendingByListUri } = this.#store;
    const { profile, profileInteractionHandler: handler } = this;
    // No await lies between this check and the add below, so a quick second click finds the uri in
    // the set and returns. Changes to different lists can run side by side.
    if (!profile || untrack(() => $pendingByListUri.has(list.uri))) return;
    $pendingByListUri.add(list.uri);
    try {
      // The rows of an earlier visit can be out of date, and an answer still on its way would undo the change.
      if (!(await this.#isUpToDate())) {
        showToast(LOAD_FAILURE, { style: "error" });
        return;
      }
      // Looked up again after the wait, since the load may have brought another membership than
      // the clicked row showed.
      const latest = untrack(() => this.#getLists())?.listsWithMembership.find(
        (entry) => entry.list.uri === list.uri,
      );
      // Example: the row offered to add, but the fresh entry already has a listItem. What the user
      // wanted is already so, and nothing is sent. A list that isn't among the loaded entries goes
      // ahead by what the row showed.
      if (latest && Boolean(latest.listItem) !== Boolean(listItem)) return;
      if (listItem) await handler?.handleRemoveFromList(profile, list, listItem.uri);
      else await handler?.handleAddToList(profile, list);
    } catch {
      // The handler has told the user.
    } finally {
      // Also runs after the early returns above, so the button doesn't stay pending when nothing
      // was sent.
      $pendingByListUri.delete(list.uri);
    }
  }

  /**
   * Reads a signal: while drawing, this makes the dialog follow the lists, which is why _onToggle
   * wraps the call in untrack. The result is empty without a profile or a data layer.
   */
  #getLists() {
    return this.profile && this.dataLayer?.derived.$listsWithMembershipByActor.get(this.profile.did);
  }

  protected draw(): void {
    this.dialog.classList.add("add-to-lists-dialog");
    this.dialog.setAttribute("aria-labelledby", "add-to-lists-title");
    render(
      html`${cornerCloseButtonTemplate(() => this.close())}
        <h2 id="add-to-lists-title" tabindex="-1" autofocus>Add to Lists</h2>
        <p class="sheet-subtitle">${this.profile ? formatHandle(this.profile) : nothing}</p>
        <div class="add-to-lists-rows sheet-scroll-region">${this.#contentTemplate()}</div>`,
      this.dialog,
    );
  }

  #contentTemplate(): TemplateResult | typeof nothing {
    const { dataLayer, profile } = this;
    if (!dataLayer || !profile) return nothing;
    const lists = this.#getLists();
    const { requests } = dataLayer;
    const requestId = getRequestId(profile);
    const reason = explainFailure(requests.statusStore.getError(requestId), LOAD_FAILURE);
    const failure = requestErrorTemplate(requests, requestId, reason);
    // What stands after the rows, or in their place as long as there are none: the error if the
    // request failed, otherwise the loading sign.
    const end = failure ?? loadingTemplate();
    if (!lists) return end;
    const entries = lists.listsWithMembership;
    // An empty page with a cursor isn't the end, as more may follow. Only without a cursor does it
    // mean that there are no lists, and even then a failure is shown first.
    if (entries.length === 0 && !lists.cursor) {
      return failure ?? html`<p class="empty-state">You haven't created any lists yet.</p>`;
    }
    const userDid = dataLayer.derived.$currentUserDid.get();
    // Rows are keyed by the list's uri, so a row keeps its elements when others come or go around
    // it. Without a cursor the container is disabled and asks for no more pages.
    return html`<infinite-scroll-container
        lookahead="400px"
        page=${lists.cursor ?? nothing}
        ?disabled=${!lists.cursor}
        @load-more=${loadMoreHandler(lists.cursor, () => this._loadMore())}
        >${repeat(
          entries,
          ({ list }) => list.uri,
          (entry) => this.#rowTemplate(entry, userDid),
        )}</infinite-scroll-container
      >${lists.cursor || failure ? end : nothing}`;
  }

  #rowTemplate(entry: ListWithMembership, userDid: string | null): TemplateResult {
    const { list, listItem } = entry;
    const row = feedsListItemTemplate({
      href: null,
      avatar: list.avatar,
      fallbackAvatar: "/img/list-avatar-fallback.svg",
      title: list.name,
      creatorLine: describeCreator(list, userDid),
      rightItem: membershipButtonTemplate({
        isMember: Boolean(listItem),
        isPending: this.#store.$pendingByListUri.has(list.uri),
        subject: list.name,
        // Holds the entry of this draw, so _onToggle learns what the user saw and not what has
        // come since.
        onToggle: () => this._onToggle(entry),
      }),
    });
    return html`<div data-list-uri=${list.uri} data-list-purpose=${isModerationList(list) ? "mod" : "curate"}>
      ${row}
    </div>`;
  }
}
AddToListsDialog.register();

/**
 * Gives, for example, "User list by you". A missing creator never counts as the user, even for a
 * null userDid, since undefined and null differ under ===.
 */
function describeCreator(list: ListView, userDid: string | null): string {
  const kind = isModerationList(list) ? "Moderation list" : "User list";
  return `${kind} by ${list.creator?.did === userDid ? "you" : formatHandle(list.creator ?? {})}`;
}
