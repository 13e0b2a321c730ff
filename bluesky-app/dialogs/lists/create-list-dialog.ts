/*
 * Collects the kind, name, description and picture of a new list and sends them out as an event,
 * along with the callbacks for the outcome. The chosen kind and the key of the last try are also
 * kept outside the dialog, so a dialog opened after the page ended midway can take them up. The
 * closing event clears both, so they outlast only a dialog that never got to close.
 */
import { html, type TemplateResult } from "lit-html";
import { keepUnsent, readUnsent } from "../../core/utils.ts";
import { generateTid } from "../../network/atproto.ts";
import type { SaveCallbacks } from "../forms/form-sheet.ts";
import { ListFormSheet } from "./list-form-sheet.ts";

const CURATE_LIST_PURPOSE = "app.bsky.graph.defs#curatelist";
const MOD_LIST_PURPOSE = "app.bsky.graph.defs#modlist";
type ListPurpose = typeof CURATE_LIST_PURPOSE | typeof MOD_LIST_PURPOSE;

const PURPOSES: readonly { purpose: ListPurpose; label: string }[] = [
  { purpose: CURATE_LIST_PURPOSE, label: "User list" },
  { purpose: MOD_LIST_PURPOSE, label: "Moderation list" },
];

export interface ListCreateDetail extends SaveCallbacks {
  listData: {
    /** The same at every try. */
    rkey: string;
    purpose: ListPurpose;
    name: string;
    description: string;
    avatarBlob: Blob | null;
  };
}

const KEPT_PURPOSE = "field/create-list-purpose/";
const KEPT_TRY = "field/create-list-try/";

/** Describes a new list, and hands it over as "list-create". */
export class CreateListDialog extends ListFormSheet {
  protected readonly closingEvent = "create-list-closed";
  protected readonly texts = {
    title: "New list",
    saveLabel: "Create",
    discardTitle: "Discard list?",
    discardMessage: "Are you sure you want to discard this list?",
    failure: "Failed to create list. Please try again.",
    refusedLog: "Failed to create list:",
    brokenLog: "Error creating list:",
  };
  /** Comes back with the texts: a list's kind can't be changed later. */
  #purpose = readUnsent<ListPurpose>(KEPT_PURPOSE) ?? CURATE_LIST_PURPOSE;

  /**
   * Made once for each dialog, so a try repeated after a failure goes out under the same key.
   */
  #rkey = generateTid();
  /** The page can end before the answer comes, and the list may be there by now. */
  #earlierTry = readUnsent<{ rkey: string; name: string }>(KEPT_TRY);

  override open(): void {
    super.open();
    this.addEventListener(
      this.closingEvent,
      () => {
        for (const name of [KEPT_PURPOSE, KEPT_TRY] as const) keepUnsent(name, null);
      },
      { once: true },
    );
    // The id is the one that listFieldsTemplate gives the name field, so both have to change
    // together.
    this.dialog.querySelector<HTMLElement>(`#${this.localName}-name`)?.focus({ preventScroll: true });
  }

  /**
   * Another kind alone doesn't make the form dirty. A name of one blank does, although it can't be
   * saved.
   */
  protected _isDirty(): boolean {
    return this.name !== "" || this.description !== "" || this.avatar.framed !== null;
  }

  protected fieldsTemplate(): TemplateResult {
    // The kind is a plain field and no signal, so the change handler has to draw by itself after
    // storing it.
    const afterAvatar = html`<fieldset class="field">
      <legend class="field-label">List Type</legend>
      <div class="pill-choice">
        ${PURPOSES.map(
          ({ purpose, label }) =>
            html`<label
              ><input
                type="radio"
                name="create-list-purpose"
                value=${purpose}
                .checked=${purpose === this.#purpose}
                ?disabled=${this.isSaving}
                @change=${() => {
                  this.#purpose = purpose;
                  keepUnsent(KEPT_PURPOSE, purpose);
                  this.draw();
                }}
              />${label}</label
            >`,
        )}
      </div>
    </fieldset>`;
    return this.listFieldsTemplate({ namePlaceholder: "e.g. My List", afterAvatar });
  }

  protected async createSaveEvent(callbacks: SaveCallbacks): Promise<CustomEvent<ListCreateDetail>> {
    // Taken before the picture is compressed, so that text typed during the wait doesn't get into
    // this try.
    const { name, description } = this;
    const avatarBlob = await this.avatar.compress();
    // Under another name it is meant to be another list: the earlier one stands among the others.
    if (this.#earlierTry?.name === name) this.#rkey = this.#earlierTry.rkey;
    this.#earlierTry = null;
    // Written before the event exists, so the key is already kept if the page ends while the
    // answer is on its way.
    keepUnsent(KEPT_TRY, { rkey: this.#rkey, name });
    const listData = { rkey: this.#rkey, purpose: this.#purpose, name, description, avatarBlob };
    return new CustomEvent("list-create", { detail: { listData, ...callbacks } });
  }
}
CreateListDialog.register();
