import { html, nothing, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { graphemeCount } from "../../core/utils.ts";
import { AskingSheet, DISCARD_CHANGES } from "../../ui/sheets/asking-sheet.ts";
import { sheetHeaderTemplate } from "../../ui/sheets/sheetHeader.ts";
import { counterTemplate } from "./post-composer/counter.ts";

const MAX_ALT_TEXT_GRAPHEMES = 2000;
export const MAX_VIDEO_ALT_TEXT_GRAPHEMES = 1000;

export interface AltTextSavedDetail {
  altText: string;
}

/** Asks for the words that stand for an image, a video or a GIF; used once for each edit. */
export class ImageAltTextDialog extends AskingSheet {
  imageUrl: string | null = null;
  /** In graphemes; it depends on what is described. */
  limit = MAX_ALT_TEXT_GRAPHEMES;
  protected readonly closingEvent = "alt-text-dialog-closed";
  protected readonly discardQuestion = DISCARD_CHANGES;
  #value = "";
  #valueBefore = "";
  #placeholder = "";

  get value(): string {
    return this.#value;
  }
  set value(value: string | null | undefined) {
    this.#value = value ?? "";
    if (this.isConnected) this.draw();
  }
  get placeholder(): string {
    return this.#placeholder || "Alt text";
  }
  set placeholder(placeholder: string | null | undefined) {
    this.#placeholder = placeholder ?? "";
    if (this.isConnected) this.draw();
  }

  get #field(): HTMLTextAreaElement | null {
    return this.dialog.querySelector("textarea");
  }

  override open(): void {
    const wasOpen = this.dialog.open;
    super.open();
    if (wasOpen) return;
    this.#valueBefore = this.value;
    this.#field?.focus({ preventScroll: true });
    resetScrollOnBlur(this.dialog, this.dialog.querySelector<HTMLElement>(".alt-text-body"));
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      ...super.getDragOptions(),
      ignoreTouchTarget: (touched) => touched.closest("button, textarea") !== null,
      scrollContainer: this.dialog.querySelector(".alt-text-body"),
    };
  }

  protected _isDirty(): boolean {
    return this.value !== this.#valueBefore;
  }

  save(): void {
    const detail: AltTextSavedDetail = { altText: this.value };
    this.dispatchEvent(new CustomEvent("alt-text-saved", { detail }));
    void this.close();
  }

  protected draw(): void {
    this.dialog.classList.add("bottom-sheet-stacked", "alt-text-editor");
    this.dialog.setAttribute("aria-labelledby", "alt-text-editor-title");
    const count = graphemeCount(this.value);
    render(
      html`${sheetHeaderTemplate({
        titleId: "alt-text-editor-title",
        title: "Add alt text",
        onClose: () => this.dismiss(),
      })}
        <div class="alt-text-body sheet-scroll-region">
          ${this.imageUrl ? html`<img class="alt-text-image" src=${this.imageUrl} alt="Preview" />` : nothing}
          <textarea
            class="text-field"
            dir="auto"
            rows="4"
            aria-label="Alt text"
            placeholder=${this.placeholder}
            .value=${live(this.value)}
            @input=${(event: { currentTarget: HTMLTextAreaElement }) => {
              this.value = event.currentTarget.value;
            }}
          ></textarea>
        </div>
        <footer class="alt-text-footer">
          ${counterTemplate(count, this.limit)}
          <button
            type="button"
            class="rounded-button primary-button"
            ?disabled=${count > this.limit}
            @click=${() => this.save()}
          >
            Save
          </button>
        </footer>`,
      this.dialog,
    );
  }
}
ImageAltTextDialog.register();
