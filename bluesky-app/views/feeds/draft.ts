/*
 * Holds the reader's unsaved arrangement of the pinned feeds: an order, a set of removals, and the
 * flags for editing and saving. Reading lays the draft over the stored items, so those can change
 * meanwhile without a reset. Drags and moves both end in `handleReorder`, and saving sends the
 * combined list, then clears the draft if that worked.
 */
import { showToast } from "../../core/page/toasts.ts";
import { ReactiveStore, Signal, SignalArray, SignalSet, untrack } from "../../core/signals.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";

/** What the draft doesn't know, pinned elsewhere meanwhile, stays: it follows the others. */
function orderItems(items: readonly HydratedPinnedItem[], draft: readonly string[]): HydratedPinnedItem[] {
  const placeOf = ({ uri }: HydratedPinnedItem) => {
    // With the draft c, a and the stored a, b, c the places are 1, 2, 0, which gives c, a, b. The
    // stable sort keeps unknown items in stored order.
    const place = draft.indexOf(uri);
    return place === -1 ? draft.length : place;
  };
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The pinned feeds as the reader is arranging them; nothing of it counts until it is saved. */
export class PinnedFeedsDraft extends ReactiveStore {
  readonly #dataLayer: DataLayer;
  /** The saved-feeds values of the rows as they were dragged; empty for the stored order. */
  readonly $draftOrder = new SignalArray<string>();
  readonly $draftUnpinned = new SignalSet<string>();
  readonly $isEditing = new Signal.State(false);
  readonly $isSaving = new Signal.State(false);

  constructor(dataLayer: DataLayer) {
    super("feedsView");
    this.#dataLayer = dataLayer;
  }

  getOrderedItems(): HydratedPinnedItem[] | null {
    const items = this.#dataLayer.derived.$hydratedPinnedItems.get();
    // Null stands for items that aren't loaded, an empty list for none left.
    if (!items) return null;
    const ordered = orderItems(items, this.$draftOrder.slice());
    return ordered.filter(({ uri }) => !this.$draftUnpinned.has(uri));
  }

  #readOrderedValues(): string[] | null {
    return untrack(() => this.getOrderedItems()?.map(({ uri }) => uri) ?? null);
  }

  resetEditingState(): void {
    this.$draftOrder.clear();
    this.$draftUnpinned.clear();
    this.$isEditing.set(false);
  }

  cancelEditing(): void {
    // While a save runs the draft has to stay, in case it fails.
    if (!untrack(() => this.$isSaving.get())) this.resetEditingState();
  }

  async handleSave(): Promise<void> {
    if (untrack(() => this.$isSaving.get())) return;
    const hasChanges = untrack(() => this.$draftOrder.length > 0 || this.$draftUnpinned.size > 0);
    if (hasChanges) {
      // Read before the request starts, so dragging during the save doesn't change what is sent.
      const values = this.#readOrderedValues();
      if (!values) return;
      this.$isSaving.set(true);
      try {
        await this.#dataLayer.mutations.setPinnedItems(values);
        showToast("Feeds updated!");
      } catch (error) {
        console.error("Couldn't save the feeds", error);
        showToast("Couldn't save changes", { style: "error" });
        // Leaves the draft and the editing mode for another try; `finally` still ends the saving
        // state.
        return;
      } finally {
        this.$isSaving.set(false);
      }
    }
    this.resetEditingState();
  }

  handleReorder(values: readonly string[]): void {
    const stored = untrack(() => this.#dataLayer.derived.$hydratedPinnedItems.get()) ?? [];
    const isStoredOrder =
      stored.length === values.length && stored.every(({ uri }, place) => uri === values[place]);
    // An empty draft means the stored order, so dragging everything back leaves nothing to save.
    if (isStoredOrder) this.$draftOrder.clear();
    else this.$draftOrder.replace(values);
  }

  /** Tells whether there was a place to move to. */
  move(value: string, step: -1 | 1): boolean {
    const values = this.#readOrderedValues() ?? [];
    const from = values.indexOf(value);
    const to = from + step;
    // In a list of three, moving the first by -1 or the last by 1 is refused, as is a value no
    // longer listed.
    if (from === -1 || to < 0 || to >= values.length) return false;
    this.handleReorder(values.toSpliced(from, 1).toSpliced(to, 0, value));
    return true;
  }
}
