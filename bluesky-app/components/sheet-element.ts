import { closeWithAnimation } from "../dialogHelpers.ts";
import { type DragToDismissOptions, enableDragToDismiss } from "../dragHelpers.ts";
import { type ScrollLockLease, scrollLocks } from "../scrollLocks.ts";
import { Component } from "./component.ts";

/**
 * An element around one sheet, used once: it holds the page behind still, goes away in all the usual ways and
 * says so with its closing event. Subclasses draw into `dialog`.
 */
export abstract class SheetElement extends Component {
  readonly dialog = document.createElement("dialog");
  #scrollLock: ScrollLockLease | null = null;
  #isBuilt = false;
  #pressBeganInside = false;

  /** Dispatched when the sheet has finished closing. */
  protected abstract readonly closingEvent: string;
  protected abstract draw(): void;
  /** Asked once the sheet is drawn and shown. */
  protected getDragOptions(): Partial<DragToDismissOptions> {
    return {};
  }

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    this.dataset.dialogWrapper = "";
    const { dialog } = this;
    dialog.classList.add("bottom-sheet");
    dialog.addEventListener("pointerdown", (event) => {
      this.#pressBeganInside = event.target !== dialog;
    });
    dialog.addEventListener("click", (event) => {
      // Text marked up to beyond the edge ends in a click that looks like one beside the sheet.
      if (event.target === dialog && !this.#pressBeganInside) void this.close();
      this.#pressBeganInside = false;
    });
    dialog.addEventListener("cancel", (event) => {
      if (event.target !== dialog) return;
      event.preventDefault();
      void this.close();
    });
    dialog.addEventListener("close", (event) => {
      if (event.target !== dialog) return;
      this.#releaseScroll();
      this.dispatchEvent(new CustomEvent(this.closingEvent));
    });
    this.append(dialog);
    this.draw();
  }

  disconnectedCallback(): void {
    if (!this.isConnected) this.#releaseScroll();
  }

  open(): void {
    const { dialog } = this;
    this.#scrollLock ??= scrollLocks.acquire({ target: this });
    if (dialog.open) return;
    dialog.showModal();
    enableDragToDismiss(dialog, {
      onDismiss: () => void this.close(),
      ignoreTouchTarget: (touched) => touched.closest("button") !== null,
      ...this.getDragOptions(),
    });
  }

  close(): Promise<void> {
    return closeWithAnimation(this.dialog);
  }

  #releaseScroll(): void {
    this.#scrollLock?.release();
    this.#scrollLock = null;
  }
}
