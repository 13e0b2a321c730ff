/*
 * Edits the name, description and picture of an existing list and sends out what differs from it.
 * setList has to come first: it fills the fields and keeps the list as the state that later
 * comparisons start from. Until then nothing counts as changed, and so nothing can be saved.
 */
import type { TemplateResult } from "lit-html";
import { cdnImageUrl } from "../../core/dataHelpers.ts";
import type { ListView } from "../../core/wire.ts";
import type { SaveCallbacks } from "../forms/form-sheet.ts";
import { ListFormSheet } from "./list-form-sheet.ts";

export interface ListSaveDetail extends SaveCallbacks {
  /** Only the texts that were changed. A null `avatarBlob` leaves the stored picture, unless it is removed. */
  listUpdates: { name?: string; description?: string; avatarBlob: Blob | null; removeAvatar: boolean };
}

/** Edits what a list is called and how it looks, and hands that over as "list-save". */
export class EditListDetailsDialog extends ListFormSheet {
  protected readonly closingEvent = "edit-list-details-closed";
  protected readonly texts = {
    title: "Edit list details",
    saveLabel: "Save",
    discardTitle: "Discard changes?",
    discardMessage: "Are you sure you want to discard your changes?",
    failure: "Failed to save list. Please try again.",
    refusedLog: "Failed to update list:",
    brokenLog: "Error saving list:",
  };
  #list: ListView | null = null;
  protected override get subject(): string {
    return this.#list?.uri ?? "";
  }

  /**
   * The list is stored first because subject reads its uri, and startAfresh comes last, when the
   * fields and the picture already describe this list.
   */
  setList(list: ListView, freshness?: { isNewest: boolean }): void {
    this.#list = list;
    this.name = list.name ?? "";
    this.description = list.description ?? "";
    this.avatar.reset(list.avatar ? cdnImageUrl(list.avatar) : null);
    this.startAfresh(freshness);
  }

  protected _isDirty(): boolean {
    const list = this.#list;
    if (!list) return false;
    // A missing text counts as an empty one, as in setList; otherwise a list without a description
    // would look changed as soon as it was opened.
    return (
      this.name !== (list.name ?? "") ||
      this.description !== (list.description ?? "") ||
      this.avatar.hasChanged
    );
  }

  /**
   * Besides the shared limits something must have changed, so an untouched form can't be saved.
   */
  protected override _canSave(): boolean {
    return this._isDirty() && super._canSave();
  }

  protected fieldsTemplate(): TemplateResult {
    return this.listFieldsTemplate();
  }

  protected async createSaveEvent(callbacks: SaveCallbacks): Promise<CustomEvent<ListSaveDetail>> {
    const { name, description, avatar } = this;
    const { name: nameBefore = "", description: descriptionBefore = "" } = this.#list ?? {};
    // Example: "Cats" renamed to "Dogs" with the same description gives only the name. A cleared
    // description is sent as an empty text and not left out. The comparison is done before the
    // wait for the picture, so later typing doesn't change it.
    const texts = {
      ...(name !== nameBefore && { name }),
      ...(description !== descriptionBefore && { description }),
    };
    const avatarBlob = await avatar.compress();
    const listUpdates = { ...texts, avatarBlob, removeAvatar: avatar.isRemoved };
    return new CustomEvent("list-save", { detail: { listUpdates, ...callbacks } });
  }
}
EditListDetailsDialog.register();
