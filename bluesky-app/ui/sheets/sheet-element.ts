import { closeWithAnimation, isBackdropClick, isBesideSheet } from "../../core/page/dialogHelpers.ts";
import { type DragToDismissOptions, enableDragToDismiss } from "../../core/page/dragHelpers.ts";
import { trackKeyboardInset } from "../../core/page/keyboardInset.ts";
import { type ScrollLockLease, scrollLocks } from "../../core/page/scrollLocks.ts";
import { effect } from "../../core/signals.ts";
import { Component } from "../drawing/component.ts";

/**
 * An element around one sheet: it holds the page behind still, goes away in all the usual ways and says so with
 * its closing event. Subclasses draw into `dialog`, again whenever a signal changes that they read for it.
 */
export abstract class SheetElement extends Component {
  readonly dialog = document.createElement("dialog");
  #scrollLock: ScrollLockLease | null = null;
  #isBuilt = false;
  #pressBeganInside = false;
  #stopDrawing: (() => void) | null = null;
  #stopTracking: (() => void) | null = null;

  /** Dispatched when the sheet has finished closing. */
  protected abstract readonly closingEvent: string;
  protected abstract draw(): void;
  /** Asked once the sheet is drawn and shown. */
  protected getDragOptions(): Partial<DragToDismissOptions> {
    return {};
  }

  /** What Escape, a click beside the sheet and a swipe ask for. */
  protected dismiss(): void {
    void this.close();
  }
  /** Asked when the dialog has closed; true: it has been shown again. */
  protected isReopened(): boolean {
    return false;
  }

  connectedCallback(): void {
    if (!this.isConnected) return;
    if (!this.#isBuilt) this.#build();
    this.#stopDrawing ??= effect(() => this.draw());
  }

  #build(): void {
    this.#isBuilt = true;
    this.dataset.dialogWrapper = "";
    const { dialog } = this;
    dialog.classList.add("bottom-sheet");
    dialog.addEventListener("pointerdown", (event) => {
      this.#pressBeganInside = !isBesideSheet(event, dialog);
    });
    dialog.addEventListener("click", (event) => {
      // Text marked up to beyond the edge ends in a click that looks like one beside the sheet.
      if (isBackdropClick(event) && isBesideSheet(event, dialog) && !this.#pressBeganInside) this.dismiss();
      this.#pressBeganInside = false;
    });
    dialog.addEventListener("cancel", (event) => {
      // When the platform takes no objection it closes the dialog at once; a question asked here would end up below it.
      if (event.target !== dialog || !event.cancelable) return;
      event.preventDefault();
      this.dismiss();
    });
    dialog.addEventListener("close", (event) => {
      if (event.target !== dialog || this.isReopened()) return;
      this.#letGo();
      this.dispatchEvent(new CustomEvent(this.closingEvent));
    });
    this.append(dialog);
  }

  disconnectedCallback(): void {
    if (this.isConnected) return;
    this.#letGo();
    this.#stopDrawing?.();
    this.#stopDrawing = null;
  }

  open(): void {
    const { dialog } = this;
    this.#scrollLock ??= scrollLocks.acquire({ target: this });
    if (dialog.open) return;
    dialog.showModal();
    this.#stopTracking ??= trackKeyboardInset(dialog);
    enableDragToDismiss(dialog, {
      onDismiss: () => this.dismiss(),
      ignoreTouchTarget: (touched) => touched.closest("button") !== null,
      ...this.getDragOptions(),
    });
  }

  /** Another page comes behind it. */
  stayOverNextPage(): void {
    if (!this.dialog.open) return;
    this.#scrollLock?.release();
    this.#scrollLock = scrollLocks.acquire({ target: this });
  }

  close(): Promise<void> {
    return closeWithAnimation(this.dialog);
  }

  /** A button that was disabled while its work ran has lost the focus; the keyboard goes on from there. */
  protected regainFocus(selector: string): void {
    if (this.contains(document.activeElement)) return;
    this.dialog.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  }

  #letGo(): void {
    this.#scrollLock?.release();
    this.#scrollLock = null;
    this.#stopTracking?.();
    this.#stopTracking = null;
  }
}
