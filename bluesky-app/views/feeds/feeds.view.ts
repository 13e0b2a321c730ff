/*
 * Lists the pinned feeds and lets the reader reorder or unpin them. Changes go into a draft first;
 * drawing reads the rows from that draft, and Save hands it on to be stored. Buttons, arrow keys
 * and dragging all end in the same draft, so one redraw covers all three. Since a redraw may
 * replace the list element or change the mode, the drag binding is taken down and set up again
 * after every draw.
 */
import { html, render, type TemplateResult } from "lit-html";
import { settingsIconTemplate } from "../../core/icons.ts";
import { bindPageTitle, bindToPage, onPageHide, onPageShow, pageEffect } from "../../core/router.ts";
import { enableReorder, raf } from "../../core/utils.ts";
import { headerTemplate } from "../../ui/controls/header.ts";
import { requestErrorTemplate } from "../../ui/controls/loadError.ts";
import { feedsFeedTemplate } from "../../ui/lists/feedRows.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { PinnedFeedsDraft } from "./draft.ts";
import { pinnedItemTemplate } from "./rows.ts";

const TITLE = "Feeds";

/** The reader's home tabs: which there are, and in which order. */
export async function feedsView({ root, layout, context }: ScreenCall): Promise<void> {
  const { auth, dataLayer } = context;
  await auth.requireAuth();
  const { derived, requests } = dataLayer;
  const draft = new PinnedFeedsDraft(dataLayer);
  // Ends the drag binding of the latest draw; null while dragging is off.
  let stopReordering: (() => void) | null = null;

  /** A row that changes places loses the focus. */
  async function handleMove(value: string, step: -1 | 1): Promise<void> {
    // A move that changes nothing, as the draft reports it, leaves the focus where it is.
    if (!draft.move(value, step)) return;
    // The draft has changed but the page is drawn later; the handle is looked up a frame on, when
    // its row has its new place.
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

  /** Only matters while something is missing: a list that is whole needs no news of a failed renewal. */
  function failureTemplate(): TemplateResult | null {
    // Pinned addresses come from the preferences, loaded ones from the data layer. With
    // "following", "birds" and a list pinned but the list not loaded, the check fails and the
    // error template is asked for; with all three loaded it returns null.
    const known = derived.$hydratedPinnedItems.get()?.map(({ uri }) => uri);
    const pinned = derived.$preferences.get()?.getPinnedFeeds() ?? [];
    if (known && pinned.every(({ value }) => known.includes(value))) return null;
    return requestErrorTemplate(requests, "loadPinnedItems", "Error loading feeds");
  }

  function headerButtonsTemplate(): TemplateResult {
    const isSaving = draft.$isSaving.get();
    if (!draft.$isEditing.get()) {
      // A single feed can be neither moved nor unpinned, so editing needs two. Items still loading
      // count as none.
      const canEdit = (derived.$hydratedPinnedItems.get()?.length ?? 0) >= 2;
      return html`<button
        type="button"
        class="icon-button"
        aria-label="Edit feeds"
        ?disabled=${!canEdit}
        @click=${() => draft.$isEditing.set(true)}
      >${settingsIconTemplate()}</button>`;
    }
    return html`<button
        type="button"
        class="rounded-button small-button"
        ?disabled=${isSaving}
        @click=${() => draft.cancelEditing()}
      >Cancel</button>
      <button
        type="button"
        class="rounded-button small-button primary-button"
        ?disabled=${isSaving}
        @click=${() => void draft.handleSave()}
      >${isSaving ? html`Saving<span class="spinner" aria-hidden="true"></span>` : "Save"}</button>`;
  }

  function draw(): void {
    const items = draft.getOrderedItems();
    const isEditing = draft.$isEditing.get();
    const isSaving = draft.$isSaving.get();
    const options = {
      currentUserDid: derived.$currentUserDid.get(),
      isEditing,
      isSaving,
      canUnpin: (items?.length ?? 0) >= 2,
      // The row goes from the draft alone; the stored pins change on Save.
      onUnpin: (value: string) => draft.$draftUnpinned.add(value),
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
            failure: failureTemplate(),
          })}
        </main>
      </div>`,
      root,
    );
    const list = root.querySelector<HTMLElement>(".feeds-list");
    // The old binding ends before a new one starts, or handlers would pile up with every draw.
    // This comes after render because the list may not exist earlier.
    stopReordering?.();
    stopReordering = null;
    // While a save is running the order must not change under it, so dragging is off just like the
    // buttons.
    if (!isEditing || isSaving || !list) return;
    stopReordering = enableReorder(list, {
      itemSelector: ".feeds-list-item",
      handleSelector: ".feeds-list-item-drag-handle",
      // The new order is read from the rows as they now lie in the page; a row without a pinned
      // value is left out.
      onReorder: (rows) => draft.handleReorder(rows.flatMap((row) => row.dataset.pinnedValue ?? [])),
    }).cleanup;
  }

  onPageShow(root, ({ action }) => {
    // Clearing the draft when shown as well as when hidden means a visit starts outside editing
    // mode, even on a restored page, which loads nothing.
    draft.resetEditingState();
    if (action !== "restore") loadPinnedItems();
  });
  onPageHide(root, () => draft.resetEditingState());
  bindPageTitle(root, () => TITLE);
  pageEffect(root, draw);
  bindToPage(root, layout, "active-nav-click", loadPinnedItems);
}
