import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { askBeforeLeaving } from "../../core/utils.ts";
import { confirmModal } from "../modals/confirmModal.ts";
import { SheetElement } from "./sheet-element.ts";

export const DISCARD_CHANGES = {
  title: "Discard changes?",
  message: "Are you sure you want to discard your changes?",
};

/** A sheet that asks before it throws away what was entered. */
export abstract class AskingSheet extends SheetElement {
  protected abstract readonly discardQuestion: { title: string; message: string };
  /** Until its closing has been asked for and agreed to. */
  protected isMeantOpen = false;
  /** What is being saved is in its opener's hands. */
  protected isSaving = false;
  #question: Promise<boolean> | null = null;
  #isJustAnswered = false;

  /** Whether something was entered that isn't saved yet. */
  protected abstract _isDirty(): boolean;

  protected hasSomethingToLose(): boolean {
    return !this.isSaving && this._isDirty();
  }
  /** Whether it is to be shown again when the platform has closed it. */
  protected isNeeded(): boolean {
    return this.hasSomethingToLose();
  }

  override open(): void {
    const isFirst = !this.isMeantOpen;
    this.isMeantOpen = true;
    super.open();
    if (!isFirst) return;
    // The page itself can be left, too, and a session can end while something stands here.
    const letPageGo = askBeforeLeaving(() => this.isMeantOpen && this.isConnected && this._isDirty());
    this.addEventListener(this.closingEvent, letPageGo, { once: true });
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return { confirmDismiss: () => this.confirmClose(), onDismiss: () => void this.close() };
  }

  override close(): Promise<void> {
    this.isMeantOpen = false;
    return super.close();
  }

  /** One question at a time. */
  confirmClose(): Promise<boolean> {
    if (!this.hasSomethingToLose()) return Promise.resolve(true);
    const { title, message } = this.discardQuestion;
    this.#question ??= confirmModal(message, {
      title,
      confirmButtonStyle: "danger",
      confirmButtonText: "Discard",
    }).finally(() => {
      this.#question = null;
      this.#isJustAnswered = true;
      setTimeout(() => {
        this.#isJustAnswered = false;
      });
    });
    return this.#question;
  }

  protected override dismiss(): void {
    void this.#closeIfConfirmed();
  }

  async #closeIfConfirmed(): Promise<void> {
    if (await this.confirmClose()) await this.close();
  }

  /** The platform closes a dialog at a second Escape or back gesture, whatever was made of the first. */
  protected override isReopened(): boolean {
    if (!this.isMeantOpen || !this.isNeeded()) return false;
    this.dialog.showModal();
    // One Escape can close the question and the sheet below it: that is one answer, not a reason to ask again.
    if (!this.#isJustAnswered) this.dismiss();
    return true;
  }
}
