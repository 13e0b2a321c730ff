/*
 * Draws the sheet from its state and draws it anew after each change. A subclass supplies the
 * fields, the check whether saving is possible and the event that hands the entries over; this
 * class runs the rest. The body shows either the fields or, while a picture is being framed, the
 * cropper. Entries are also kept outside the page as they change, put back at the first opening
 * and forgotten when the sheet closes. Saving runs from `_save` through the subclass's event to
 * the opener, whose callback closes the sheet or shows the failure.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { cameraIconTemplate } from "../../core/icons.ts";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import {
  classnames,
  getByteLength,
  graphemeCount,
  readFileAsDataUrl,
  showStandIn,
} from "../../core/utils.ts";
import { explainWayOut } from "../../network/api.ts";
import { menuGroupTemplate, openContextMenu } from "../../ui/menus/menus.ts";
import { offerSignIn } from "../../ui/modals/signInAgain.ts";
import { AskingSheet } from "../../ui/sheets/asking-sheet.ts";
import type { FormPicture } from "./form-sheet/formPicture.ts";
import { KeptEntries } from "./form-sheet/keptEntries.ts";
import { ImageCropper } from "./image-cropper.ts";

/** Who saves calls exactly one of the two. */
export interface SaveCallbacks {
  /**
   * Closes the sheet. Without either call it stays busy, with its fields read-only and its Cancel
   * button disabled.
   */
  successCallback: () => void;
  errorCallback: (error: unknown) => void;
}

interface FormTexts {
  title: string;
  saveLabel: string;
  discardTitle: string;
  discardMessage: string;
  failure: string;
  /** Begin the lines of the log: the opener could not save, or the form could not hand over. */
  refusedLog: string;
  brokenLog: string;
}

interface TextField {
  id: string;
  label: string;
  value: string;
  /**
   * Typing beyond it is possible and turns the counter red; it is the subclass's `_canSave` that
   * must refuse such a text.
   */
  maxGraphemes: number;
  /** Servers count the letters in UTF-8, too; most take ten times as many bytes as characters. */
  maxBytes?: number;
  isLong?: boolean;
  placeholder?: string;
  /**
   * Must store the value where the next `fieldsTemplate` call reads it, because a draw follows at
   * once.
   */
  onInput: (value: string) => void;
}

/**
 * A sheet with texts and pictures that are saved together. It writes nothing itself: its opener gets what was
 * entered in an event and answers through one of two callbacks. Until then nothing that was entered goes away
 * without a question.
 */
export abstract class FormSheet extends AskingSheet {
  /**
   * A subclass sets this as a field, which happens after this class's constructor has run, so the
   * constructor can't read it.
   */
  protected abstract readonly texts: FormTexts;
  /** Tells apart what forms of one kind are about. */
  protected get subject(): string {
    return "";
  }
  /** Until then it shows what is known, and takes nothing: other devices may have written something else. */
  #hasNewest = true;
  /**
   * Shown below the fields, and hidden during framing. A new save or new content clears it.
   */
  #error: string | null = null;
  /**
   * While this is set, the cropper stands in place of the fields. `source` is the chosen file as a
   * data URL.
   */
  #cropping: { picture: FormPicture; source: string } | null = null;
  /**
   * One file input serves every picture, so this remembers which one it was opened for.
   */
  #pictureToPick: FormPicture | null = null;
  /** As they were last drawn */
  readonly #pictures = new Set<FormPicture>();
  /** Settles once they are as an earlier page has left them. */
  #broughtPictures: Promise<unknown> = Promise.resolve();
  /**
   * Stays true for the life of the element, so content that arrives a second time doesn't repeat
   * the toast.
   */
  #hasToldOfReturn = false;
  /** As they were last drawn, by id */
  readonly #fields = new Map<string, TextField>();
  readonly #kept = new KeptEntries({
    kind: this.localName,
    // Functions, because both answers change after construction.
    getSubject: () => this.subject,
    isOpen: () => this.isMeantOpen,
  });

  protected abstract _canSave(): boolean;
  protected abstract fieldsTemplate(): TemplateResult;
  /** Makes the event that hands over what was entered. */
  protected abstract createSaveEvent(callbacks: SaveCallbacks): Promise<Event>;
  /**
   * The most helpful answer wins: first what the network error itself suggests, then a text with
   * too many bytes, then the form's general message.
   */
  protected getFailureText(error: unknown): string {
    const wayOut = explainWayOut(error);
    if (wayOut) return wayOut;
    // The counter can be content while the bytes are not. A limit of 64 characters allows 640
    // bytes by default, yet 64 family emoji of 25 bytes each take 1600.
    const excess = [...this.#fields.values()].find(
      ({ value, maxGraphemes, maxBytes = 10 * maxGraphemes }) => getByteLength(value) > maxBytes,
    );
    if (!excess) return this.texts.failure;
    // Turns a label such as "Display Name" into "Display name" for the start of the sentence.
    const name = excess.label.charAt(0) + excess.label.slice(1).toLowerCase();
    return `${name} is too long. Please shorten it.`;
  }

  constructor() {
    super();
    this.dialog.classList.add("bottom-sheet-fullscreen", "no-handle", "form-dialog");
    // Listening in the capture phase puts this ahead of the ordinary click listeners on the
    // dialog, which `stopImmediatePropagation` then keeps from running.
    this.dialog.addEventListener(
      "click",
      (event) => {
        // A press that misses the picture must not end its framing.
        if (event.target === this.dialog && this.#cropping) event.stopImmediatePropagation();
      },
      { capture: true },
    );
  }

  /** For new content, which may arrive before the element stands in the page, or after it has opened. */
  protected startAfresh({ isNewest = true } = {}): void {
    // New content ends whatever was going on with the old: a save in progress, its error and an
    // unfinished framing.
    this.#hasNewest = isNewest;
    this.isSaving = false;
    this.#error = null;
    this.#cropping = null;
    if (this.isConnected) this.draw();
    // Needs the fields in the page, hence after the draw. If the sheet isn't open yet, `open` does
    // it.
    if (this.isMeantOpen) this.#takeBack();
  }

  override open(): void {
    // Read before `super.open()`, which changes the answer. A repeated call must not take the
    // entries back again or add a second listener.
    const isFirst = !this.isMeantOpen;
    super.open();
    if (!isFirst) return;
    resetScrollOnBlur(this.dialog, this.#body);
    this.#takeBack();
    // Closing, whether after a save or a discard, drops the kept entries. They outlive the page
    // only when it ends with the sheet still open.
    this.addEventListener(this.closingEvent, () => this.#forget(), { once: true });
  }

  /** What was entered when a phone ended the page is there again. */
  #takeBack(): void {
    const fields = [...this.dialog.querySelectorAll<HTMLInputElement>(".text-field")];
    // Each field must have its turn, so this maps them all and looks at the results afterwards;
    // `some` would stop at the first that came back.
    const areBack = fields.map((field) => this.#kept.takeBackText(field, { hasNewest: this.#hasNewest }));
    if (areBack.includes(true)) this.#tellOfReturn();
    // Pictures take longer than texts, so `_save` waits for this promise. It includes the pictures
    // drawn so far, which is why drawing comes first.
    this.#broughtPictures = Promise.all([...this.#pictures].map((picture) => this.#takeBackPicture(picture)));
  }

  /**
   * No outcome means that nothing was kept. "back" means that the picture is there again; with
   * anything else it is lost and the user has to choose it anew.
   */
  async #takeBackPicture(picture: FormPicture): Promise<void> {
    const outcome = await this.#kept.takeBackPicture(picture);
    if (!outcome) return;
    if (outcome === "back") this.#tellOfReturn();
    else this.#error = `Please choose your ${picture.name.toLowerCase()} again.`;
    this.draw();
  }

  /** It may be weeks old, and goes out with whatever else is changed now. */
  #tellOfReturn(): void {
    // Nothing is told while the content may be outdated. When the newest arrives in the open
    // sheet, `startAfresh` takes the entries back again and the toast follows then.
    if (this.#hasToldOfReturn || !this.#hasNewest) return;
    this.#hasToldOfReturn = true;
    showToast("What you had entered here is back", { style: "info" });
  }

  #forget(): void {
    for (const { id } of this.dialog.querySelectorAll(".text-field")) this.#kept.forgetText(id);
    for (const picture of this.#pictures) this.#kept.forgetPicture(picture);
  }

  protected get discardQuestion() {
    const { discardTitle: title, discardMessage: message } = this.texts;
    return { title, message };
  }

  /**
   * A framing in progress counts as something to lose, even when no field has changed.
   */
  protected override isNeeded(): boolean {
    return super.isNeeded() || this.#cropping !== null;
  }

  /**
   * Cancel goes back one step: out of the cropper to the fields, and from there out of the sheet.
   */
  protected override dismiss(): void {
    if (this.#cropping) this.#crop(null);
    else super.dismiss();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      ...super.getDragOptions(),
      scrollContainer: this.#body,
      dragHandle: this.dialog.querySelector(".form-dialog-header"),
      // A touch that begins on a control belongs to it. Otherwise moving the picture in its frame
      // would drag the whole sheet down.
      ignoreTouchTarget: (touched) => touched.closest("button, input, textarea, image-cropper") !== null,
      disableWhenKeyboardOpen: true,
    };
  }

  /**
   * Looked up each time, and null until the first draw has made it.
   */
  get #body(): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(".form-dialog-body");
  }

  protected draw(): void {
    const { title } = this.texts;
    const titleId = `${this.localName}-title`;
    const isCropping = this.#cropping !== null;
    this.dialog.setAttribute("aria-labelledby", titleId);
    // The heading has `autofocus`, so opening puts the focus there and not on the first button.
    // Dismissing the file picker fires a "cancel" event that bubbles; the input stops it, or the
    // dialog's listeners could take it for their own.
    render(
      html`<header class="form-dialog-header">
          <button
            type="button"
            class="rounded-button quiet-button"
            ?disabled=${this.isSaving}
            @click=${() => this.dismiss()}
          >
            Cancel
          </button>
          <h2 id=${titleId} tabindex="-1" autofocus>${isCropping ? "Edit image" : title}</h2>
          ${isCropping ? this.#applyButtonTemplate() : this.#saveButtonTemplate()}
        </header>
        <div class="form-dialog-body" ?inert=${!this.#hasNewest}>
          ${this.#cropping ? cropperTemplate(this.#cropping) : this.fieldsTemplate()}
          <div role="alert">${this.#error && !isCropping ? html`<p class="inline-error">${this.#error}</p>` : nothing}</div>
        </div>
        <input
          type="file"
          accept="image/*"
          hidden
          @change=${(event: Event) => this._handleFileSelect(event)}
          @cancel=${(event: Event) => event.stopPropagation()}
        />`,
      this.dialog,
    );
    // Covers a sheet that was told to open before it had content or stood in the page. `showModal`
    // throws for an element outside the page, so this waits for a draw in which all of it is true.
    if (this.isMeantOpen && this.isConnected && !this.dialog.open) this.dialog.showModal();
  }

  #applyButtonTemplate(): TemplateResult {
    return html`<button type="button" class="rounded-button primary-button" @click=${() => this._applyCrop()}>
      Apply
    </button>`;
  }

  #saveButtonTemplate(): TemplateResult {
    const { isSaving } = this;
    // Outdated content blocks saving whatever the subclass says, because the entries would be
    // compared with values that may no longer hold.
    return html`<button
      type="button"
      class=${classnames("rounded-button primary-button", { saving: isSaving })}
      aria-busy=${String(isSaving)}
      ?disabled=${!this.#hasNewest || !this._canSave()}
      @click=${() => this._save()}
    >
      <span>${this.texts.saveLabel}</span>${isSaving ? html`<span class="spinner"></span>` : nothing}
    </button>`;
  }

  protected textFieldTemplate(field: TextField): TemplateResult {
    const { id, label, value, maxGraphemes, isLong = false, placeholder, onInput } = field;
    // Renewed at each draw, so that `getFailureText` measures the current values and not those of
    // the first draw.
    this.#fields.set(id, field);
    const count = graphemeCount(value);
    const isTooLong = count > maxGraphemes;
    // The order matters: the subclass stores the text first, then the draw reads it back. The
    // other way round, the counter and the Save button would lag one letter behind.
    const onInputEvent = (event: InputEvent & { target: HTMLInputElement | HTMLTextAreaElement }) => {
      const text = event.target.value;
      onInput(text);
      this.#kept.keepText(id, text);
      this.draw();
    };
    // There are two templates because lit can't bind the name of an element. Both are read-only
    // during a save and not disabled, so the focus and the selection survive.
    const control = isLong
      ? html`<textarea
          class="text-field"
          id=${id}
          rows="4"
          dir="auto"
          aria-describedby=${`${id}-count`}
          aria-invalid=${String(isTooLong)}
          ?readonly=${this.isSaving}
          .value=${value}
          @input=${onInputEvent}
        ></textarea>`
      : html`<input
          class="text-field"
          type="text"
          id=${id}
          dir="auto"
          autocomplete="off"
          placeholder=${placeholder ?? nothing}
          aria-describedby=${`${id}-count`}
          aria-invalid=${String(isTooLong)}
          ?readonly=${this.isSaving}
          .value=${value}
          @input=${onInputEvent}
        />`;
    return html`<div class="field">
      <label class="field-label" for=${id}>${label}</label>
      ${control}
      <span class=${classnames("field-counter", { overflow: isTooLong })} id=${`${id}-count`}
        >${count}/${maxGraphemes}</span
      >
    </div>`;
  }

  /** The picture is a large target for the pointer; its button is there for the keyboard. */
  protected pictureTemplate(picture: FormPicture): TemplateResult {
    // Being drawn is what enters a picture into the set that is taken back and forgotten. It is a
    // set, so later draws add nothing.
    this.#pictures.add(picture);
    const { name, shownUrl, fallbackUrl } = picture;
    const kind = name.toLowerCase();
    const showFallback = (event: Event) => {
      if (fallbackUrl) showStandIn(event, fallbackUrl);
    };
    const url = shownUrl ?? fallbackUrl;
    // The button has no listener of its own: its click, from the keyboard too, bubbles up to this
    // element. A saving form disables the button but not the area around it, so `_openImageMenu`
    // checks for that again.
    return html`<div
      class=${`form-picture form-picture-${picture.shape} form-picture-${kind}`}
      @click=${() => this._openImageMenu(picture)}
    >
      ${
        url
          ? html`<img src=${url} alt=${shownUrl ? `${name} preview` : ""} @error=${showFallback} />`
          : html`<div class="form-picture-empty"></div>`
      }
      <button
        type="button"
        class="form-picture-button"
        aria-haspopup="menu"
        aria-label=${`Change ${kind}`}
        data-picture=${kind}
        ?disabled=${this.isSaving}
      >
        ${cameraIconTemplate()}
      </button>
    </div>`;
  }

  /**
   * Relies on names that stay distinct in lower case: "Avatar" is found as
   * `data-picture="avatar"`.
   */
  #getPictureButton(picture: FormPicture): HTMLElement | null {
    return this.dialog.querySelector<HTMLElement>(`[data-picture="${picture.name.toLowerCase()}"]`);
  }

  _openImageMenu(picture: FormPicture): void {
    // Measured from the button even when the picture was pressed, so the menu opens at one place:
    // a button from x = 100 with a width of 40 puts it at 120.
    const rect = this.#getPictureButton(picture)?.getBoundingClientRect();
    if (!rect || this.isSaving) return;
    const upload = {
      icon: "image-line",
      label: "Upload from Files",
      onClick: () => this._pickImage(picture),
    };
    const remove = {
      icon: "delete-bin-line",
      label: `Remove ${picture.name}`,
      // Drops a newly framed picture along with the stored one, and keeps the removal as well, so
      // it outlives the page like any other change.
      onClick: () => {
        picture.framed = null;
        picture.isRemoved = true;
        void this.#kept.keepPicture(picture);
        this.draw();
      },
    };
    openContextMenu(
      { x: rect.left + rect.width / 2, y: rect.bottom },
      html`${menuGroupTemplate(upload)}${picture.shownUrl ? menuGroupTemplate(remove) : nothing}`,
    );
  }

  _pickImage(picture: FormPicture): void {
    // Set before the click, because the "change" event that needs it comes once the user has
    // chosen.
    this.#pictureToPick = picture;
    this.dialog.querySelector<HTMLInputElement>('input[type="file"]')?.click();
  }

  async _handleFileSelect({ target: input }: Event): Promise<void> {
    if (!(input instanceof HTMLInputElement)) return;
    const file = input.files?.[0];
    // Taken and cleared before the first await, so that a press on another picture while this file
    // is read isn't overwritten.
    const picture = this.#pictureToPick;
    this.#pictureToPick = null;
    try {
      // The input's `accept` is a hint that file pickers let users override, so the type is
      // checked here. Leaving this way still passes through `finally`.
      if (!picture || !file?.type.startsWith("image/")) return;
      this.#crop({ picture, source: await readFileAsDataUrl(file) });
    } catch (error) {
      console.error("Could not read the picture", error);
      showToast("Could not load image", { style: "error" });
    } finally {
      // Without this, picking the same file again would go unnoticed.
      input.value = "";
    }
  }

  #crop(cropping: { picture: FormPicture; source: string } | null): void {
    // Read before it is overwritten: when framing ends, the focus goes back to the button of the
    // picture that was framed.
    const picture = this.#cropping?.picture;
    this.#cropping = cropping;
    // Must come before the focus moves, since the heading's text and the picture's button are only
    // right after it.
    this.draw();
    // What had the focus is gone with the other half of the sheet.
    if (cropping) this.dialog.querySelector("h2")?.focus({ preventScroll: true });
    else if (picture) this.#getPictureButton(picture)?.focus({ preventScroll: true });
  }

  _applyCrop(): void {
    const cropper = this.dialog.querySelector("image-cropper");
    // Without a result from the cropper, the framing stays open and the picture keeps its old
    // state.
    const framed = cropper instanceof ImageCropper ? cropper.cropImage() : null;
    if (!framed || !this.#cropping) return;
    const { picture } = this.#cropping;
    picture.framed = framed;
    // A new picture takes back an earlier removal, or the two would contradict each other when
    // saved.
    picture.isRemoved = false;
    void this.#kept.keepPicture(picture);
    this.#crop(null);
  }

  async _save(): Promise<void> {
    // Checked here as well as in the button's `disabled`, as the method can be called without it.
    if (!this._canSave()) return;
    // Set before the first await, so the sheet is already locked while pictures are brought back
    // and compressed.
    this.isSaving = true;
    this.#error = null;
    this.draw();
    // A picture still on its way back from an earlier page would otherwise be missing from what is
    // handed over.
    await this.#broughtPictures;
    try {
      const event = await this.createSaveEvent({
        successCallback: () => void this.close(),
        errorCallback: (error) => this.#showFailure(this.texts.refusedLog, error),
      });
      // Returns before the opener has finished. The state stays "saving" until one of the
      // callbacks runs, so the catch below is for failures in making the event.
      this.dispatchEvent(event);
    } catch (error) {
      this.#showFailure(this.texts.brokenLog, error);
    }
  }

  #showFailure(log: string, error: unknown): void {
    console.error(log, error);
    const text = this.getFailureText(error);
    // Reset before the draw, so that the fields and the Save button can be used again and the
    // button can take the focus.
    this.isSaving = false;
    // The answer may come after the sheet has gone. A toast then carries the message, as nobody
    // would see it in the form.
    if (this.isMeantOpen && this.isConnected) {
      this.#error = text;
      this.draw();
      this.regainFocus(".form-dialog-header .primary-button");
      this.dialog.querySelector(".inline-error")?.scrollIntoView({ block: "nearest" });
      offerSignIn(error);
    } else showToast(text, { style: "error" });
  }
}

/**
 * The ratio and shape come from the picture, so a banner is framed at 3 to 1 and an avatar in a
 * circle by the same element.
 */
function cropperTemplate({ picture, source }: { picture: FormPicture; source: string }): TemplateResult {
  return html`<image-cropper
    src=${source}
    aspect-ratio=${picture.aspectRatio}
    shape=${picture.shape}
  ></image-cropper>`;
}
