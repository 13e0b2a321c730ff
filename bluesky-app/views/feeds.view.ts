/*
 * Shows the pinned feeds and lets the reader drag, move and unpin them. Changes go into a draft of
 * order and removals, laid over the stored items for each draw, so the store stays as it is until
 * saving. Saving sends the resulting list of values as a whole and then drops the draft; a failed
 * save keeps it. The draft is also dropped whenever the page is shown or hidden.
 */
import { html, render, type TemplateResult } from "lit-html";
import type { HydratedPinnedItem } from "../dataLayer/derived.ts";
import { bindPageTitle, bindToPage, onPageHide, onPageShow, pageEffect } from "../router.ts";
import { ReactiveStore, Signal, SignalArray, SignalSet, untrack } from "../signals.ts";
import { feedsFeedTemplate } from "../templates/feedRows.ts";
import { headerTemplate } from "../templates/header.ts";
import { settingsIconTemplate } from "../templates/icons.ts";
import { requestErrorTemplate } from "../templates/loadError.ts";
import { showToast } from "../toasts.ts";
import { enableReorder, raf } from "../utils.ts";
import type { ScreenCall } from "../viewContext.ts";
import { pinnedItemTemplate } from "./feeds/rows.ts";

const TITLE = "Feeds";

class FeedsState extends ReactiveStore {
  /** The saved-feeds values of the rows as they were dragged; empty for the stored order. */
  $draftOrder = new SignalArray<string>();
  /**
   * Kept apart from the order, so a row can be unpinned without any dragging.
   */
  $draftUnpinned = new SignalSet<string>();
  $isEditing = new Signal.State(false);
  $isSaving = new Signal.State(false);
}

/** What the draft doesn't know, pinned elsewhere meanwhile, stays: it follows the others. */
function orderItems(items: readonly HydratedPinnedItem[], draft: readonly string[]): HydratedPinnedItem[] {
  const placeOf = ({ uri }: HydratedPinnedItem) => {
    // Stored a, b, c with the draft b, a gives the places 1, 0, 2 and so b, a, c. Several unknown
    // items share the last place, and as the sort is stable they keep their stored order.
    const place = draft.indexOf(uri);
    return place === -1 ? draft.length : place;
  };
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The reader's home tabs: which there are, and in which order. */
export async function feedsView({ root, layout, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const { derived, requests, mutations } = dataLayer;
  const state = new FeedsState("feedsView");
  // Ends the drag handling of the last drawn list; null while none is set up.
  let stopReordering: (() => void) | null = null;

  // Null means not loaded, which is different from an empty list: the failure text and the save
  // both depend on it.
  const getOrderedItems = (): HydratedPinnedItem[] | null => {
    const items = derived.$hydratedPinnedItems.get();
    return (
      items &&
      orderItems(items, state.$draftOrder.slice()).filter(({ uri }) => !state.$draftUnpinned.has(uri))
    );
  };
  // For use in event handlers, which want the values of the moment and no dependency on the
  // signals.
  const readOrderedValues = () => untrack(() => getOrderedItems()?.map(({ uri }) => uri) ?? null);

  function resetEditingState(): void {
    state.$draftOrder.clear();
    state.$draftUnpinned.clear();
    state.$isEditing.set(false);
  }
  function cancelEditing(): void {
    // A running save keeps its draft, which is still needed if it fails.
    if (!untrack(() => state.$isSaving.get())) resetEditingState();
  }

  async function handleSave(): Promise<void> {
    if (untrack(() => state.$isSaving.get())) return;
    // Without changes nothing is sent, and Save merely ends the editing.
    const hasChanges = untrack(() => state.$draftOrder.length > 0 || state.$draftUnpinned.size > 0);
    if (hasChanges) {
      const values = readOrderedValues();
      // Without loaded items there is no list to send; the draft and the editing mode stay.
      if (!values) return;
      state.$isSaving.set(true);
      try {
        await mutations.setPinnedItems(values);
        showToast("Feeds updated!");
      } catch (error) {
        console.error("Couldn't save the feeds", error);
        showToast("Couldn't save changes", { style: "error" });
        // Skips the reset at the end, so the reader's arrangement is still there for another try.
        // `finally` runs all the same and frees the buttons.
        return;
      } finally {
        state.$isSaving.set(false);
      }
    }
    resetEditingState();
  }

  function handleReorder(values: readonly string[]): void {
    const stored = untrack(() => derived.$hydratedPinnedItems.get()) ?? [];
    // Rows dragged back to where they were leave no draft, and saving then sends nothing. After an
    // unpinning the lengths differ, so the order is kept as a draft.
    const isStoredOrder =
      stored.length === values.length && stored.every(({ uri }, place) => uri === values[place]);
    if (isStoredOrder) state.$draftOrder.clear();
    else state.$draftOrder.replace(values);
  }

  /** A row that changes places loses the focus. */
  async function handleMove(value: string, step: -1 | 1): Promise<void> {
    const values = readOrderedValues() ?? [];
    const from = values.indexOf(value);
    const to = from + step;
    // A value that is gone, or a step past either end, changes nothing.
    if (from === -1 || to < 0 || to >= values.length) return;
    // Moving c by -1 in a, b, c: taking it out leaves a, b, and putting it in at 1 gives a, c, b.
    // `to` needs no correction, since it is the place in the finished list.
    handleReorder(values.toSpliced(from, 1).toSpliced(to, 0, value));
    // The row has to be drawn in its new place before its handle can take the focus.
    await raf();
    root
      .querySelector<HTMLElement>(`[data-pinned-value="${CSS.escape(value)}"] .feeds-list-item-drag-handle`)
      ?.focus();
  }

  const loadPinnedItems = () => {
    requests
      .loadPinnedItems()
      .catch((error: unknown) => console.warn("[feeds] could not load the pinned feeds", error));
  };

  function headerButtonsTemplate(): TemplateResult {
    const isSaving = state.$isSaving.get();
    if (!state.$isEditing.get()) {
      // A single feed can be neither reordered nor unpinned, so there would be nothing to edit.
      const canEdit = (derived.$hydratedPinnedItems.get()?.length ?? 0) >= 2;
      return html`<button
        type="button"
        class="icon-button"
        aria-label="Edit feeds"
        ?disabled=${!canEdit}
        @click=${() => state.$isEditing.set(true)}
      >${settingsIconTemplate()}</button>`;
    }
    return html`<button
        type="button"
        class="rounded-button small-button"
        ?disabled=${isSaving}
        @click=${cancelEditing}
      >Cancel</button>
      <button
        type="button"
        class="rounded-button small-button primary-button"
        ?disabled=${isSaving}
        @click=${() => void handleSave()}
      >${isSaving ? html`Saving<span class="spinner" aria-hidden="true"></span>` : "Save"}</button>`;
  }

  function draw(): void {
    // Rows unpinned in the draft are already left out here. `canUnpin` counts the rest, so the
    // last remaining row can't be unpinned.
    const items = getOrderedItems();
    const isEditing = state.$isEditing.get();
    const isSaving = state.$isSaving.get();
    const options = {
      currentUserDid: derived.$currentUser.get()?.did,
      isEditing,
      isSaving,
      canUnpin: (items?.length ?? 0) >= 2,
      onUnpin: (value: string) => state.$draftUnpinned.add(value),
      onMove: (value: string, step: -1 | 1) => void handleMove(value, step),
    };
    render(
      html`<div id="feeds-view">
        ${headerTemplate({ title: TITLE, rightItemTemplate: headerButtonsTemplate })}
        <main>
          <h2 class="list-heading">Pinned Feeds</h2>
          ${feedsFeedTemplate({
            items,
            keyOf: ({ uri }) => uri,
            renderItem: (item) => pinnedItemTemplate(item, options),
            isEditing,
            failure: items ? null : requestErrorTemplate(requests, "loadPinnedItems", "Error loading feeds"),
          })}
        </main>
      </div>`,
      root,
    );
    const list = root.querySelector<HTMLElement>(".feeds-list");
    // Every draw sets up the dragging anew. The former handlers go first, or they would add up on
    // a list that outlives the draw.
    stopReordering?.();
    stopReordering = null;
    if (!isEditing || isSaving || !list) return;
    stopReordering = enableReorder(list, {
      itemSelector: ".feeds-list-item",
      handleSelector: ".feeds-list-item-drag-handle",
      // A row without a value adds nothing, so no `undefined` gets into the draft.
      onReorder: (rows) => handleReorder(rows.flatMap((row) => row.dataset.pinnedValue ?? [])),
    }).cleanup;
  }

  onPageShow(root, ({ action }) => {
    resetEditingState();
    // A page restored from history shows what is stored, without a new request.
    if (action !== "restore") loadPinnedItems();
  });
  onPageHide(root, resetEditingState);
  bindPageTitle(root, () => TITLE);
  pageEffect(root, draw);
  bindToPage(root, layout, "active-nav-click", loadPinnedItems);
}
