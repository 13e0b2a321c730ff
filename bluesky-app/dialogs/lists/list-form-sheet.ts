/*
 * Holds the name, description and picture of a list form, together with their limits and input
 * fields. Typing writes straight into the plain fields here, which the subclasses compare and read
 * when they build their save event. A subclass places the inputs through listFieldsTemplate and
 * can put a part of its own after the picture.
 */
import { html, type TemplateResult } from "lit-html";
import { graphemeCount } from "../../core/utils.ts";
import { FormPicture } from "../forms/form-sheet/formPicture.ts";
import { FormSheet } from "../forms/form-sheet.ts";

const MAX_NAME_LENGTH = 64;
const MAX_DESCRIPTION_LENGTH = 300;
const MAX_NAME_BYTES = 64;

/** What the forms of a new list and of an existing one have in common. */
export abstract class ListFormSheet extends FormSheet {
  protected name = "";
  protected description = "";
  protected readonly avatar = new FormPicture("Avatar", {
    aspectRatio: 1,
    shape: "rounded-square",
    fallbackUrl: "/img/list-avatar-fallback.svg",
  });

  /**
   * A name of nothing but blanks counts as empty.
   */
  protected _isNameEmpty(): boolean {
    return this.name.trim() === "";
  }

  /**
   * The limits are inclusive and count graphemes: a name of 64 passes and one of 65 doesn't, and
   * an emoji made of several code points counts once. Nothing can be saved again while a save is
   * running.
   */
  protected _canSave(): boolean {
    return (
      !this.isSaving &&
      !this._isNameEmpty() &&
      graphemeCount(this.name) <= MAX_NAME_LENGTH &&
      graphemeCount(this.description) <= MAX_DESCRIPTION_LENGTH
    );
  }

  /**
   * The ids start with the element's own tag name, so the fields of different dialogs don't share
   * an id.
   */
  protected listFieldsTemplate({
    namePlaceholder,
    afterAvatar,
  }: {
    namePlaceholder?: string;
    afterAvatar?: TemplateResult;
  } = {}): TemplateResult {
    return html`<div class="field">
        <span class="field-label">List Avatar</span>
        ${this.pictureTemplate(this.avatar)}
      </div>
      ${afterAvatar}
      ${this.textFieldTemplate({
        id: `${this.localName}-name`,
        label: "List Name",
        value: this.name,
        maxGraphemes: MAX_NAME_LENGTH,
        maxBytes: MAX_NAME_BYTES,
        placeholder: namePlaceholder,
        onInput: (value) => {
          this.name = value;
        },
      })}
      ${this.textFieldTemplate({
        id: `${this.localName}-description`,
        label: "Description",
        value: this.description,
        maxGraphemes: MAX_DESCRIPTION_LENGTH,
        isLong: true,
        onInput: (value) => {
          this.description = value;
        },
      })}`;
  }
}
